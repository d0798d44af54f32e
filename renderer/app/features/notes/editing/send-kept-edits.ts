import { openUnseenNote } from '#packages/editor/index.ts'
import { queryClient } from '#packages/openapi-client/index.ts'
import type { LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { realtimeSessionQuery } from '../../../base/realtime/realtime-session.ts'
import { TimeoutError } from '../../../base/time/with-timeout.ts'
import { wait } from '../../../base/time/wait.ts'
import { noteIdOf } from '../../meeting-records/meeting-relationship-fields.ts'
import { readMeeting } from '../../meeting-records/read-meeting.ts'
import type { CollaborativeDocumentSession } from '../documents/collaborative-document-session.ts'
import { scheduleCollaborativeDocumentEvictionForNote } from '../documents/document-sessions.ts'
import type { NoteViewKey } from '../documents/note-view-key.ts'
import { getOrCreateCollaborativeDocumentSession } from '../documents/open-document-session.ts'
import { readNoteView } from '../room/read-note-view.ts'
import { isOnPage, putWordsInto } from './type-ahead.ts'
import { loadWordsOnDevice } from './words-on-device.ts'

const LIMIT_MS = 60_000
const CHECK_MS = 50

/**
 * Sends what the device has kept for a note that the backend had before: edits that its room has not taken, or words that were typed before
 * it had come. An open page does so itself. Answers whether they need nobody else before the next start of the app.
 */
export async function sendKeptEdits(record: LocalNoteDraftRecord): Promise<boolean> {
  const { orgId, ownerId, noteId, viewId } = record
  if (noteId && viewId) {
    await sendThrough({ orgId, ownerId, noteId, viewId }, record)
    // Whatever its room says, the document sends its own edits from here on.
    return true
  }
  // Such words know only their meeting.
  const meetingId = noteId
  if (!meetingId || isOnPage(meetingId)) return false
  const id = noteIdOf(await readMeeting(meetingId))
  const view = id && (await readNoteView(id))
  if (!view) return false
  return await sendThrough({ orgId, ownerId, noteId: id, viewId: view.id }, record, async (session) => {
    const words = await loadWordsOnDevice(record)
    const { yjsDoc } = session.getSnapshot()
    if (!words || !yjsDoc || isOnPage(meetingId)) return
    const note = openUnseenNote(yjsDoc)
    putWordsInto(meetingId, note, words)
    note.destroy()
    // The device gets them as edits before it forgets the words.
    session.saveUnsentEdits()
    await window.desktopBridge.noteDraft.delete(record)
  })
}

/** Answers whether the room refuses the edits for good. */
async function sendThrough(
  view: NoteViewKey,
  record: LocalNoteDraftRecord,
  write?: (session: CollaborativeDocumentSession) => Promise<void>
): Promise<boolean> {
  const sessionCookie = await queryClient.fetchQuery(realtimeSessionQuery)
  // Nothing may be sent in the name of the next user, who has no such record.
  if (!(await window.desktopBridge.noteDraft.load(record))) return false
  const session = getOrCreateCollaborativeDocumentSession(view)
  const end = Date.now() + LIMIT_MS
  const isReached = async (isDone: () => boolean) => {
    while (!isDone() && session.getSnapshot().isRetryable) {
      if (Date.now() > end) throw new TimeoutError('The notes room did not answer')
      await wait(CHECK_MS)
    }
    return isDone()
  }
  session.acquire()
  try {
    session.connect(sessionCookie)
    if (!(await isReached(() => session.getSnapshot().hasSyncedOnce))) return true
    await write?.(session)
    return !(await isReached(() => session.getSnapshot().unsentEdits === 'none'))
  } finally {
    session.release()
    scheduleCollaborativeDocumentEvictionForNote(view.noteId)
  }
}
