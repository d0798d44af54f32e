import { windowKeyOf, type TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'
import { FinalRanges, type FinalRange } from '#shared/recording/final-ranges.ts'

interface Claim extends FinalRange {
  isPersisted: boolean
  /** The copies that would take its place, by window key. */
  waiters: Map<string, () => void>
}

export type FinalPersistenceGate = ReturnType<typeof createFinalPersistenceGate>

/** Lets each window of a recording, and each stretch of a track, be saved once, however many streams bring it. */
export function createFinalPersistenceGate() {
  const claims = new Map<string, Claim>()
  const ranges = new FinalRanges<Claim>()
  return {
    /** A final that is deferred behind a copy is replayed if that copy cannot be saved. */
    claim(window: TranscriptWindowIdentity, range: FinalRange, replay: () => void): 'claimed' | 'deferred' | 'duplicate' {
      const key = windowKeyOf(window)
      const earlier = claims.get(key) ?? ranges.findCrossStreamDuplicate(range)
      if (earlier?.isPersisted) return 'duplicate'
      if (earlier) {
        earlier.waiters.set(key, replay)
        return 'deferred'
      }
      const claim = { ...range, isPersisted: false, waiters: new Map() }
      claims.set(key, claim)
      ranges.add(claim)
      return 'claimed'
    },

    /** The copies that waited claim once more, and so learn that they are not needed. */
    markPersisted(window: TranscriptWindowIdentity): void {
      const claim = claims.get(windowKeyOf(window))
      if (!claim) return
      claim.isPersisted = true
      replayWaiters(claim)
    },

    /** The final could not be saved: the first copy that waited takes over. */
    release(window: TranscriptWindowIdentity): void {
      const claim = claims.get(windowKeyOf(window))
      if (!claim) return
      claims.delete(windowKeyOf(window))
      ranges.delete(claim)
      replayWaiters(claim)
    }
  }
}

function replayWaiters({ waiters }: Claim): void {
  const replays = [...waiters.values()]
  waiters.clear()
  for (const replay of replays) replay()
}
