import type { ShapedApiError } from '#packages/openapi-client/index.ts'
import { withTimeout } from '../../../base/time/with-timeout.ts'
import { endLocalSession, isRefusedForGood, startLocalSession } from '../local-sessions.ts'
import { DEFAULT_DRAIN_STALL_MS } from '../saving/final-persistence-drain.ts'
import { drainFinalPersistence } from '../saving/unsaved-speech.ts'

/** Opens the session for a new recording of a meeting. One that an earlier recording left open gets its last words and is ended. */
export async function openFreshSession(meetingId: string, staleSessionId: string | null): Promise<string> {
  if (staleSessionId) {
    // The meeting is going on: what is not saved by then has to wait.
    await withTimeout(drainFinalPersistence(meetingId), DEFAULT_DRAIN_STALL_MS).catch(() => undefined)
    // While it may still be open, the backend refuses another.
    await endLocalSession(staleSessionId).catch((error: unknown) => {
      if (!isRefusedForGood((error as Partial<ShapedApiError>).status)) throw error
    })
  }
  return await startLocalSession(meetingId)
}
