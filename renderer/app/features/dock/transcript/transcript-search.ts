import type { TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'

interface TextPart {
  text: string
  isMatch: boolean
}

/** What is looked for; empty when there is no search. */
export function normalizeQuery(query: string): string {
  return query.trim().toLocaleLowerCase()
}

/** The lines in whose speaker and text the query stands. */
export function filterTranscriptEntries(entries: TranscriptDisplayEntry[], query: string): TranscriptDisplayEntry[] {
  const wanted = normalizeQuery(query)
  if (!wanted) return entries
  return entries.filter(({ speaker, text }) => `${speaker ?? ''} ${text}`.toLocaleLowerCase().includes(wanted))
}

/** The text in pieces that match the query and pieces that don't. */
export function splitTranscriptText(text: string, query: string): TextPart[] {
  const wanted = normalizeQuery(query)
  if (!wanted || !text) return [{ text, isMatch: false }]
  const searched = text.toLocaleLowerCase()
  const parts: TextPart[] = []
  let position = 0
  for (let hit = searched.indexOf(wanted); hit >= 0; hit = searched.indexOf(wanted, position)) {
    if (hit > position) parts.push({ text: text.slice(position, hit), isMatch: false })
    position = hit + wanted.length
    parts.push({ text: text.slice(hit, position), isMatch: true })
  }
  if (position < text.length) parts.push({ text: text.slice(position), isMatch: false })
  return parts
}
