import { withTimeout } from '../../../base/time/with-timeout.ts'
import { endLocalSession, findOwnLocalSession, isRefusedForGood, startLocalSession } from '../local-sessions.ts'
import { DEFAULT_DRAIN_STALL_MS } from '../saving/final-persistence-drain.ts'
import { drainFinalPersistence } from '../saving/unsaved-speech.ts'

/** The last opening for each meeting. The start that asked for it may have given way to another recording. */
const openings = new Map<string, Promise<unknown>>()

/**
 * Opens the session for a new recording of a meeting, unless the one to go on with is still open. Any other that an earlier recording left
 * open gets its last words and is ended.
 */
export function openFreshSession(meetingId: string, userId: string, toGoOnWith?: string): Promise<string> {
  const last = openings.get(meetingId) ?? Promise.resolve()
  const opening = last.then(() => open(meetingId, userId, toGoOnWith))
  openings.set(meetingId, Promise.allSettled([opening]))
  return opening
}

async function open(meetingId: string, userId: string, toGoOnWith: string | undefined): Promise<string> {
  const staleSessionId = await findOwnLocalSession(meetingId, userId)
  if (staleSessionId) {
    if (staleSessionId === toGoOnWith) return staleSessionId
    // The meeting is going on: what is not saved by then has to wait.
    await withTimeout(drainFinalPersistence(meetingId), DEFAULT_DRAIN_STALL_MS).catch(() => undefined)
    // While it may still be open, the backend refuses another.
    await endLocalSession(staleSessionId).catch((error: unknown) => {
      if (!isRefusedForGood(error)) throw error
    })
  }
  return await startLocalSession(meetingId)
}
