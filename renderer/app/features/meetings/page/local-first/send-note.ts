import { type ApiFailure, queryClient } from '#packages/openapi-client/index.ts'
import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { realtimeSessionQuery } from '../../../../base/realtime/realtime-session.ts'
import { isMeetingPropagationNotFound } from '../../../meeting-records/fresh-meeting.ts'
import { refreshMeetingLists } from '../../../meeting-records/meeting-caches.ts'
import { noteIdOf } from '../../../meeting-records/meeting-relationship-fields.ts'
import { readMeeting } from '../../../meeting-records/read-meeting.ts'
import { scheduleLocalNoteDraftEviction } from '../../../notes/drafts/draft-registry.ts'
import { hasWords } from '../../../notes/drafts/draft-preview.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { getOrRestoreLocalNoteDraft } from '../../../notes/drafts/open-draft.ts'
import { isRelayed, relayDraft } from '../../../notes/drafts/relay-draft.ts'
import { sendKeptEdits } from '../../../notes/editing/send-kept-edits.ts'
import { readNoteView } from '../../../notes/room/read-note-view.ts'
import { isRecordingWanted } from '../../../recording/ending/end-left-session.ts'
import { isRefusedForGood } from '../../../recording/local-sessions.ts'
import { useOwnRecordingsStore } from '../../../recording/state/own-recordings-store.ts'
import { countAsHeld, provisionDraft } from './provision-draft.ts'
import { pushTitleQuietly } from './use-draft-title.ts'

/** When to try once more to send what is still on the device then. */
export type NextTry = 'soon' | 'on the next page' | 'after the next sign-in'

/** Sends what the device has kept of a note: one that began here, or edits to one that the backend had before. */
export async function sendNote(record: LocalNoteDraftRecord): Promise<NextTry> {
  const { noteId, viewId, meetingId } = record
  try {
    if (!noteId || meetingId) return await sendDraft(record)
    const delivery = await sendKeptEdits(record)
    // A document that its room has had once sends its edits itself. Words for a note that has not come can be typed anew.
    const isSettled = delivery === 'refused' || (delivery === 'taken' && viewId)
    return isSettled ? 'after the next sign-in' : 'soon'
  } catch (error) {
    console.warn('A note was not sent:', error)
    if (!isRefusedForGood(error)) return 'soon'
    // What the backend does not find, it may list by the next change of page.
    return isMeetingPropagationNotFound(error as ApiFailure) ? 'on the next page' : 'after the next sign-in'
  }
}

/** Gives a note that began on this device its meeting, and sends what was written in it, unless its open page does. */
async function sendDraft({ orgId, ownerId, draftId }: LocalNoteDraftKey): Promise<NextTry> {
  const draft = getOrRestoreLocalNoteDraft(orgId, ownerId, draftId)
  try {
    await draft.hydrate()
    const { hydrationFailed, noteId } = draft.getSnapshot()
    // What was deleted from a note is sent, too. In an open one the first word may still come.
    if (hydrationFailed || (!noteId && !hasWords(draft))) return draft.holdCount === 0 ? 'on the next page' : 'soon'
    // Where only the recording was refused, there is a meeting for the words.
    await provisionDraft(draft).catch((error: unknown) => {
      if (!draft.getSnapshot().meetingId) throw error
    })
    const { meetingId } = draft.getSnapshot()
    await refreshUnsynced(draft)
    if (meetingId) await sendWords(draft, meetingId)
    return 'soon'
  } finally {
    if (draft.holdCount === 0) scheduleLocalNoteDraftEviction(orgId, ownerId, draftId)
  }
}

async function sendWords(draft: LocalNoteDraft, meetingId: string): Promise<void> {
  const isSentByPage = () => draft.holdCount > 0 || isRelayed(draft)
  // Nothing may be sent in the name of the next user. Where nobody has recorded, a page leaves it to this to have the meeting listed.
  const isOthersConcern = () => draft.isReleased || (isSentByPage() && draft.getSnapshot().sessionCreateAttempted)
  if (isOthersConcern()) return
  pushTitleQuietly(draft)
  const record = await readMeeting(meetingId)
  const noteId = noteIdOf(record)
  if (!record || !noteId || isOthersConcern()) return
  // The app may have crashed before the session of an earlier call had its end.
  const isLeftOpen = draft.getSnapshot().sessionCreateAttempted && !useOwnRecordingsStore.getState().byMeetingId[meetingId]
  if ((isLeftOpen || !record.data.is_recorded) && !isRecordingWanted(meetingId)) {
    await countAsHeld(draft, meetingId)
    await refreshMeetingLists()
  }
  if (isSentByPage()) return
  const view = await readNoteView(noteId, draft.getSnapshot().viewId)
  const sessionCookie = await queryClient.fetchQuery(realtimeSessionQuery)
  if (!view || draft.isReleased || isSentByPage()) return
  relayDraft(draft, noteId, view.id, sessionCookie)?.finish()
  await refreshUnsynced(draft)
}

/** Home lists what the device has of the notes. */
async function refreshUnsynced(draft: LocalNoteDraft): Promise<void> {
  await draft.flushPendingSave()
  await queryClient.invalidateQueries({ queryKey: ['note-drafts', 'unsynced'] })
}
