import { MAX_VOCABULARY_ENTRIES } from '#packages/transcription-protocol/index.ts'

const DEFAULT_KEYTERMS = ['Kiroa', 'Kiroa AI']

/** The names and phrases that the transcription of one meeting should know. */
export interface KeytermResolution {
  /** The names and phrases that have arrived by now. */
  snapshot(): string[]
}

interface KeytermFetchers {
  meetingWords: (meetingId: string) => Promise<unknown>
  orgCustomWords: () => Promise<unknown>
  trackerPhrases: () => Promise<unknown>
}

/** Asks all sources at once. A recording waits for none of them: one that is late or fails is left out. */
export function startTranscriptionKeytermResolution({
  meetingId,
  fetchers
}: {
  meetingId: string
  fetchers: KeytermFetchers
}): KeytermResolution {
  // The most specific first: there is a limit.
  const sources = [() => fetchers.meetingWords(meetingId), fetchers.orgCustomWords, fetchers.trackerPhrases].map(track)
  return { snapshot: () => mergeTranscriptionKeyterms(sources.flatMap(({ current }) => current)) }
}

/** Each term once, in its first spelling. */
function mergeTranscriptionKeyterms(terms: string[]): string[] {
  const spellings = new Map<string, string>()
  for (const entry of [...DEFAULT_KEYTERMS, ...terms]) {
    const term = entry.trim()
    if (term && !spellings.has(term.toLowerCase())) spellings.set(term.toLowerCase(), term)
  }
  return [...spellings.values()].slice(0, MAX_VOCABULARY_ENTRIES)
}

function track(fetchTerms: () => Promise<unknown>): { current: string[] } {
  const holder = { current: [] as string[] }
  const fill = async () => {
    const terms = await fetchTerms()
    if (Array.isArray(terms)) holder.current = terms.filter((term) => typeof term === 'string')
  }
  fill().catch(() => undefined)
  return holder
}
