/*
 * Reads one meeting through the list endpoint, and asks again with pauses between until a fresh
 * meeting is ready or about a minute has passed.
 */
import { answerOf, MeetingService } from '#packages/openapi-client/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { GrowingDelay } from '../../base/time/growing-delay.ts'
import { wait } from '../../base/time/wait.ts'
import { FRESH_MEETING_POLL_INTERVAL_MS, isFreshMeetingReady } from './fresh-meeting.ts'
import { MEETING_NOTE_RELATIONSHIP_FIELDS } from './meeting-relationship-fields.ts'

const LISTED_WITHIN_MS = 60_000
const LONGEST_PAUSE_MS = 5000

/** A meeting with its note. For a while after it was made the backend may not list it, or without that. */
export async function readMeeting(meetingId: string): Promise<MeetingEntry | undefined> {
  const end = Date.now() + LISTED_WITHIN_MS
  // The pause stands in the loop's last clause, so the first request goes out at once.
  for (const pause = new GrowingDelay(FRESH_MEETING_POLL_INTERVAL_MS, LONGEST_PAUSE_MS); ; await wait(pause.next())) {
    const meeting = await MeetingService.listMeetingsV2ApiV1MeetingsListPost({
      body: { use_corvath_db: true, record_id: meetingId, ordered_object_fields: MEETING_NOTE_RELATIONSHIP_FIELDS }
    })
    const { data, response } = meeting
    // Among failures only a 404 is worth another try; any other ends the loop.
    const isAwaited = data ? !isFreshMeetingReady(data.list_data[0]) : response?.status === 404
    // The time is checked after an answer, so the last request may start a little past the minute,
    // and its answer counts, ready or not.
    if (!isAwaited || Date.now() > end) return answerOf(meeting).list_data[0]
  }
}
