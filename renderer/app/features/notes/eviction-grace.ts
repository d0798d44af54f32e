/** How long a note stays in memory after its page was left, so that coming back costs nothing. */
export const COLLABORATIVE_DOCUMENT_EVICTION_GRACE_MS = 20_000
