export const MAX_VOCABULARY_ENTRIES = 100
export const MAX_VOCABULARY_ENTRY_LENGTH = 64

/** Names and words that the transcription should know, cut to what the gateway takes. */
export function boundVocabulary(terms: readonly string[]): string[] {
  return terms
    .map((term) => term.trim().slice(0, MAX_VOCABULARY_ENTRY_LENGTH))
    .filter((term) => term !== '')
    .slice(0, MAX_VOCABULARY_ENTRIES)
}
