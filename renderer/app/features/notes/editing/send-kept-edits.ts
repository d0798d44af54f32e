import { openUnseenNote } from '#packages/editor/index.ts'
import { queryClient } from '#packages/openapi-client/index.ts'
import type { LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { realtimeSessionQuery } from '../../../base/realtime/realtime-session.ts'
import { TimeoutError } from '../../../base/time/with-timeout.ts'
import { wait } from '../../../base/time/wait.ts'
import { makeMeetingOfEvent } from '../../meeting-records/calendar-events/make-meeting-of-event.ts'
import { noteIdOf } from '../../meeting-records/meeting-relationship-fields.ts'
import { readMeeting } from '../../meeting-records/read-meeting.ts'
import type { CollaborativeDocumentSession } from '../documents/collaborative-document-session.ts'
import { scheduleCollaborativeDocumentEvictionForNote } from '../documents/document-sessions.ts'
import type { NoteViewKey } from '../documents/note-view-key.ts'
import { getOrCreateCollaborativeDocumentSession } from '../documents/open-document-session.ts'
import { readNoteView } from '../room/read-note-view.ts'
import { isOnPage, nameOpened, putWordsInto } from './type-ahead.ts'
import { eventOfWords, loadWordsOnDevice } from './words-on-device.ts'

const LIMIT_MS = 60_000
const CHECK_MS = 50

/** Whether the note's room has what was sent, refuses it, or has yet to get it with a later call. */
export type Delivery = 'taken' | 'refused' | 'postponed'

/**
 * Sends what the device has kept for a note that the backend had before: edits that its room has not taken, or words that were typed before
 * it had come. An open page does so itself.
 */
export async function sendKeptEdits(record: LocalNoteDraftRecord): Promise<Delivery> {
  const { orgId, ownerId, noteId, viewId } = record
  if (noteId && viewId) return await sendThrough({ orgId, ownerId, noteId, viewId }, record)
  if (!noteId || isOnPage(noteId)) return 'postponed'
  // Such words know only their meeting, or the event of which it is to be made.
  const eventId = eventOfWords(record)
  const meetingId = eventId ? await makeMeetingOfEvent(eventId) : noteId
  if (eventId) nameOpened(eventId, meetingId)
  const id = noteIdOf(await readMeeting(meetingId))
  const view = id && (await readNoteView(id))
  if (!view) return 'postponed'
  return await sendThrough({ orgId, ownerId, noteId: id, viewId: view.id }, record, async (session) => {
    const words = await loadWordsOnDevice(record)
    const { yjsDoc } = session.getSnapshot()
    if (!words || !yjsDoc || isOnPage(meetingId)) return 'postponed'
    const note = openUnseenNote(yjsDoc)
    // They show when it is opened.
    if (!note) return 'refused'
    putWordsInto(meetingId, note, words)
    note.destroy()
    // The device gets them as edits before it forgets the words.
    session.saveUnsentEdits()
    await window.desktopBridge.noteDraft.delete(record)
    return 'taken'
  })
}

/** Opens the note's room until that has all edits. `write` can add some, and answers whether the document has taken them. */
async function sendThrough(
  view: NoteViewKey,
  record: LocalNoteDraftRecord,
  write?: (session: CollaborativeDocumentSession) => Promise<Delivery>
): Promise<Delivery> {
  const sessionCookie = await queryClient.fetchQuery(realtimeSessionQuery)
  // Nothing may be sent in the name of the next user, who has no such record.
  if (!(await window.desktopBridge.noteDraft.load(record))) return 'postponed'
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
    if (!(await isReached(() => session.getSnapshot().hasSyncedOnce))) return 'refused'
    const written = await write?.(session)
    if (written && written !== 'taken') return written
    return (await isReached(() => session.getSnapshot().unsentEdits === 'none')) ? 'taken' : 'refused'
  } finally {
    session.release()
    scheduleCollaborativeDocumentEvictionForNote(view.noteId)
  }
}
