import type { TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'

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
