import { type ApiFailure, MeetingService, NoteService, queryClient, shapeApiError } from '#packages/openapi-client/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import type { LocalNoteDraftKey } from '#shared/notes/local-note-draft-record.ts'
import { realtimeSessionQuery } from '../../../../base/realtime/realtime-session.ts'
import { GrowingDelay } from '../../../../base/time/growing-delay.ts'
import { wait } from '../../../../base/time/wait.ts'
import {
  FRESH_MEETING_POLL_INTERVAL_MS,
  isFreshMeetingReady,
  isMeetingPropagationNotFound
} from '../../../meeting-records/fresh-meeting.ts'
import { refreshMeetingLists } from '../../../meeting-records/meeting-caches.ts'
import { MEETING_NOTE_RELATIONSHIP_FIELDS, noteIdOf } from '../../../meeting-records/meeting-relationship-fields.ts'
import { scheduleLocalNoteDraftEviction } from '../../../notes/drafts/draft-registry.ts'
import { hasWords } from '../../../notes/drafts/draft-preview.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { getOrRestoreLocalNoteDraft } from '../../../notes/drafts/open-draft.ts'
import { isRelayed, relayDraft } from '../../../notes/drafts/relay-draft.ts'
import { chooseNoteView } from '../../../notes/room/use-note-view-choice.ts'
import { isRecordingWanted } from '../../../recording/ending/end-left-session.ts'
import { isRefusedForGood } from '../../../recording/local-sessions.ts'
import { useOwnRecordingsStore } from '../../../recording/state/own-recordings-store.ts'
import { countAsHeld, provisionDraft } from './provision-draft.ts'
import { pushTitleQuietly } from './use-draft-title.ts'

const LISTED_WITHIN_MS = 60_000
const LONGEST_PAUSE_MS = 5000

const underWay = new Set<string>()
/** The next start of the app asks for them again. */
const refused = new Set<string>()

/**
 * Gives a note that began on this device its meeting, and sends what was written in it, unless its open page does. What fails for want of a
 * connection is for the next call: answers whether that would be in vain.
 */
export async function sendNote({ orgId, ownerId, draftId }: LocalNoteDraftKey): Promise<boolean> {
  if (refused.has(draftId)) return true
  if (underWay.has(draftId)) return false
  underWay.add(draftId)
  const draft = getOrRestoreLocalNoteDraft(orgId, ownerId, draftId)
  try {
    await draft.hydrate()
    const { hydrationFailed, noteId } = draft.getSnapshot()
    // What was deleted from a note is sent, too. In an open one the first word may still come.
    if (hydrationFailed || (!noteId && !hasWords(draft))) return draft.holdCount === 0
    // Where only the recording was refused, there is a meeting for the words.
    await provisionDraft(draft).catch((error: unknown) => {
      if (!draft.getSnapshot().meetingId) throw error
    })
    const { meetingId } = draft.getSnapshot()
    await refreshUnsynced(draft)
    if (meetingId) await sendWords(draft, meetingId)
  } catch (error) {
    console.warn('A note was not sent:', error)
    const isInVain = isRefusedForGood(error)
    // What the backend does not find, it may list by the next change of page.
    if (isInVain && !isMeetingPropagationNotFound(error as ApiFailure)) refused.add(draftId)
    return isInVain
  } finally {
    underWay.delete(draftId)
    if (draft.holdCount === 0) scheduleLocalNoteDraftEviction(orgId, ownerId, draftId)
  }
  return false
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
  const views = await NoteService.listNoteViewsApiV1NotesNoteIdViewsListPost({ path: { note_id: noteId }, body: { render_content: false } })
  const view = chooseNoteView(answerOf(views), draft.getSnapshot().viewId)
  const sessionCookie = await queryClient.fetchQuery(realtimeSessionQuery)
  if (!view || draft.isReleased || isSentByPage()) return
  relayDraft(draft, noteId, view.id, sessionCookie)?.finish()
  await refreshUnsynced(draft)
}

/** For a while after it was made the backend may not list it, or without its note. */
async function readMeeting(meetingId: string): Promise<MeetingEntry | undefined> {
  const end = Date.now() + LISTED_WITHIN_MS
  for (const pause = new GrowingDelay(FRESH_MEETING_POLL_INTERVAL_MS, LONGEST_PAUSE_MS); ; await wait(pause.next())) {
    const meeting = await MeetingService.listMeetingsV2ApiV1MeetingsListPost({
      body: { use_corvath_db: true, record_id: meetingId, ordered_object_fields: MEETING_NOTE_RELATIONSHIP_FIELDS }
    })
    const { data, response } = meeting
    const isAwaited = data ? !isFreshMeetingReady(data.list_data[0]) : response?.status === 404
    if (!isAwaited || Date.now() > end) return answerOf(meeting).list_data[0]
  }
}

/** Home lists what the device has of the notes. */
async function refreshUnsynced(draft: LocalNoteDraft): Promise<void> {
  await draft.flushPendingSave()
  await queryClient.invalidateQueries({ queryKey: ['note-drafts', 'unsynced'] })
}

function answerOf<T>({ data, error, response }: { data?: T; error?: unknown; response?: Response }): T {
  if (data) return data
  throw response ? shapeApiError(error, response) : error
}
