import { wait } from '../time/wait.ts'
import { TimeoutError, withTimeout } from '../time/with-timeout.ts'
import type { DesktopSession } from './desktop-session.ts'
import { fetchSession, NetworkError, ServerError, type AttemptCounter } from './fetch-session.ts'

const SESSION_FETCH_TIMEOUT_MS = 10_000
const RETRY_WHILE_RECORDING_MS = 3000

/**
 * Loads the user's record. A failure is final, since the user is signed out for it. Only while a meeting is being recorded is a
 * backend out of reach asked on: signing out would end the recording.
 */
export async function loadSession(attempts: AttemptCounter, isWanted: () => boolean): Promise<DesktopSession> {
  for (;;) {
    try {
      return await withTimeout(fetchSession(attempts), SESSION_FETCH_TIMEOUT_MS)
    } catch (error) {
      const mayPass = error instanceof NetworkError || error instanceof ServerError || error instanceof TimeoutError
      if (!mayPass || !(await isRecording())) throw error
      await wait(RETRY_WHILE_RECORDING_MS)
      if (!isWanted()) throw error
    }
  }
}

async function isRecording(): Promise<boolean> {
  try {
    return (await window.desktopBridge.recording.getState()).isRecording
  } catch {
    return false
  }
}
