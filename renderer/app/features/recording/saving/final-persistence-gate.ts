import { windowKeyOf, type TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'

interface Claim {
  isPersisted: boolean
  /** The final came once more meanwhile. */
  replay?: () => void
}

export type FinalPersistenceGate = ReturnType<typeof createFinalPersistenceGate>

/** Lets each window of a recording be saved once, however often it comes. */
export function createFinalPersistenceGate() {
  const claims = new Map<string, Claim>()
  return {
    /** A final that is deferred is replayed if it cannot be saved this time. */
    claim(window: TranscriptWindowIdentity, replay: () => void): 'claimed' | 'deferred' | 'duplicate' {
      const earlier = claims.get(windowKeyOf(window))
      if (earlier?.isPersisted) return 'duplicate'
      if (earlier) {
        earlier.replay = replay
        return 'deferred'
      }
      claims.set(windowKeyOf(window), { isPersisted: false })
      return 'claimed'
    },

    markPersisted(window: TranscriptWindowIdentity): void {
      claims.set(windowKeyOf(window), { isPersisted: true })
    },

    /** The final could not be saved. */
    release(window: TranscriptWindowIdentity): void {
      const claim = claims.get(windowKeyOf(window))
      claims.delete(windowKeyOf(window))
      claim?.replay?.()
    }
  }
}
