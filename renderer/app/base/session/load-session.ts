import { wait } from '../time/wait.ts'
import { TimeoutError, withTimeout } from '../time/with-timeout.ts'
import type { DesktopSession } from './desktop-session.ts'
import { fetchSession, NetworkError, ServerError, UnauthorizedError, type AttemptCounter } from './fetch-session.ts'

export const SESSION_FETCH_TIMEOUT_MS = 10_000
const RETRY_WHILE_RECORDING_MS = 3000

/**
 * Loads the user's record. A failure is final, since the user is signed out for it. Only while a meeting is being recorded is a
 * backend out of reach asked on, and one that refuses the user: signing out would end the recording. After a real refusal the main
 * process ends it.
 */
export async function loadSession(attempts: AttemptCounter, isWanted: () => boolean): Promise<DesktopSession> {
  for (;;) {
    try {
      return await withTimeout(fetchSession(attempts), SESSION_FETCH_TIMEOUT_MS)
    } catch (error) {
      const mayPass = [NetworkError, ServerError, UnauthorizedError, TimeoutError].some((kind) => error instanceof kind)
      if (!mayPass || !(await isRecordingWanted())) throw error
      await wait(RETRY_WHILE_RECORDING_MS)
      if (!isWanted()) throw error
    }
  }
}

/** It may have broken off for the same trouble. */
async function isRecordingWanted(): Promise<boolean> {
  try {
    const { isRecording, isInterrupted, isHoldingSpeech } = await window.desktopBridge.recording.getState()
    return isRecording || isInterrupted || isHoldingSpeech
  } catch {
    return false
  }
}
