import { useEffect, useState } from 'react'
import type { LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../../base/session/session-provider.tsx'
import { GrowingDelay } from '../../../../base/time/growing-delay.ts'
import { wait } from '../../../../base/time/wait.ts'

const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 30_000

/** What is known of the notes, by their drafts' ids, until their user signs out. */
interface Deliveries {
  underWay: Set<string>
  isForNextSignIn: Set<string>
}

/** Sends the notes and edits that only this device has, at the start, and whenever a page was left. It goes on for as long as there are any. */
export function useNoteDelivery(path: string): void {
  const { id: userId, organization_id: orgId } = useCurrentUser()
  // Each sign-in draws the window anew.
  const [deliveries] = useState<Deliveries>(() => ({ underWay: new Set(), isForNextSignIn: new Set() }))
  useEffect(() => {
    const leaving = new AbortController()
    detach(sendNotes(deliveries, leaving.signal), 'send the notes of this device')
    return () => leaving.abort()
  }, [userId, orgId, path, deliveries])
}

async function sendNotes({ underWay, isForNextSignIn }: Deliveries, signal: AbortSignal): Promise<void> {
  const isForNextPage = new Set<string>()
  for (const pause = new GrowingDelay(FIRST_PAUSE_MS, LONGEST_PAUSE_MS); ;) {
    await wait(pause.next())
    if (signal.aborted) return
    const unsent = await window.desktopBridge.noteDraft.listUnsent()
    const notes = unsent.filter(({ draftId }) => !isForNextPage.has(draftId) && !isForNextSignIn.has(draftId))
    if (notes.length === 0) return
    // Few need it, and the notes are much to load.
    const { sendNote } = await import('./send-note.ts')
    if (signal.aborted) return

    const send = async (note: LocalNoteDraftRecord) => {
      underWay.add(note.draftId)
      const nextTry = await sendNote(note).finally(() => underWay.delete(note.draftId))
      if (nextTry === 'on the next page') isForNextPage.add(note.draftId)
      if (nextTry === 'after the next sign-in') isForNextSignIn.add(note.draftId)
    }
    for (const note of notes) if (!underWay.has(note.draftId)) detach(send(note), 'send a note')
  }
}
