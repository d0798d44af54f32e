/*
 * Goes through the evidence in order, and the first that decides wins: a running session, a pause,
 * the bot, a recording known to be from here, and last the people named in the record.
 */
import type { ActiveLocalSession, MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { isBotMeeting } from '../../meeting-records/bot-meeting.ts'
import { isLocalRecording } from '../../meeting-records/meeting-source.ts'

type RecordingCaptureSource = 'local-owned' | 'local-other' | 'meeting-bot' | 'unknown'

/** Who records a meeting: the user's device, a colleague's, or the bot. */
export function resolveRecordingCaptureSource(
  record: MeetingEntry,
  activeLocalSession: ActiveLocalSession | null | undefined,
  isPaused: boolean,
  wasRecordedHere: boolean,
  currentUserId: string
): RecordingCaptureSource {
  const deviceOf = (userId: string) => (userId === currentUserId ? 'local-owned' : 'local-other')
  if (activeLocalSession) return deviceOf(activeLocalSession.user_id)
  if (isPaused) return 'local-owned'
  if (isBotMeeting(record)) return 'meeting-bot'
  if (wasRecordedHere) return 'local-owned'

  const { origin_platform, created_by_user_id: creator, owner_user_id: owner, attendee_user_id_list: attendees } = record.data
  // Whoever organised a meeting may not have been in it.
  if (attendees?.length && !attendees.includes(currentUserId)) return 'local-other'
  // Which of the two goes first matters when they differ. With the current user as creator and a
  // colleague as owner, a local recording gives 'local-owned', any other without an origin
  // platform 'local-other'.
  const recorder = origin_platform || isLocalRecording(record) ? (creator ?? owner) : (owner ?? creator)
  return recorder ? deviceOf(recorder) : 'unknown'
}
