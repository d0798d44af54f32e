import { wait } from '../../../base/time/wait.ts'
import { withTimeout } from '../../../base/time/with-timeout.ts'

const LIMIT_MS = 5000
const PAUSE_MS = 200

/** Lets a summary wait a moment until the meeting's note has what was typed for it before it had come. It never fails. */
export async function waitForWords(meetingId: string): Promise<void> {
  const end = Date.now() + LIMIT_MS
  try {
    for (; Date.now() < end; await wait(PAUSE_MS)) {
      const unsent = await window.desktopBridge.noteDraft.listUnsent()
      const record = unsent.find(({ draftId }) => draftId === `words-ahead-${meetingId}`)
      if (!record) return
      const { sendKeptEdits } = await import('./send-kept-edits.ts')
      if ((await withTimeout(sendKeptEdits(record), end - Date.now())) === 'refused') return
    }
  } catch (error) {
    console.warn('A summary is asked for without all notes:', error)
  }
}
