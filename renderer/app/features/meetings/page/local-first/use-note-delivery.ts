import { useEffect } from 'react'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../../base/session/session-provider.tsx'
import { GrowingDelay } from '../../../../base/time/growing-delay.ts'
import { wait } from '../../../../base/time/wait.ts'

const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 30_000

/** Sends the notes and edits that only this device has, at the start, and whenever a page was left. It goes on for as long as there are any. */
export function useNoteDelivery(path: string): void {
  const { id: userId, organization_id: orgId } = useCurrentUser()
  useEffect(() => {
    const leaving = new AbortController()
    detach(sendNotes(leaving.signal), 'send the notes of this device')
    return () => leaving.abort()
  }, [userId, orgId, path])
}

async function sendNotes(signal: AbortSignal): Promise<void> {
  const settled = new Set<string>()
  for (const pause = new GrowingDelay(FIRST_PAUSE_MS, LONGEST_PAUSE_MS); ;) {
    await wait(pause.next())
    if (signal.aborted) return
    const unsent = await window.desktopBridge.noteDraft.listUnsent()
    const notes = unsent.filter(({ draftId }) => !settled.has(draftId))
    if (notes.length === 0) return
    // Few need it, and the notes are much to load.
    const { sendNote } = await import('./send-note.ts')
    if (signal.aborted) return
    for (const note of notes) {
      const sending = sendNote(note).then((isSettled) => isSettled && settled.add(note.draftId))
      detach(sending, 'send a note')
    }
  }
}
