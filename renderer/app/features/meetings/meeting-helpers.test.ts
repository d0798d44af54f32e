/*
 * Pins down the rules by which meetings are sorted, labelled and matched to a recording: the
 * source of a meeting, its day group, whether a quota blocks its analysis, and whether the
 * recorder is at work on it. The first three are checked on small made-up entries, the last on the
 * shared recording store.
 */
import { describe, expect, it } from 'vitest'
import type { Meeting, MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { isNativeCaptureActiveFor } from '../recording/state/native-capture.ts'
import { useRecordingStore, type RecordingStoreState } from '../recording/state/recording-store.ts'
import { groupMeetingsByDate } from '../meeting-records/group-meetings-by-date.ts'
import { getQuotaBlockingMessages, isMeetingAnalysisBlocked } from '../meeting-records/meeting-analysis-block.ts'
import { getMeetingSourceDetails } from '../meeting-records/meeting-source.ts'

/**
 * Holds just the fields a case names, plus the id "m", which a case can override.
 */
const entry = (data: Partial<Meeting>): MeetingEntry => ({ data: { id: 'm', ...data } })

// The order of precedence shows here: the voice platform wins over a recording, a picture address
// makes a recorded meeting a "meeting", and only then does the origin platform decide, with
// "recording" as the last resort.
it.each<[Partial<Meeting>, string]>([
  [{ meeting_platform: 'voice', is_recorded: true }, 'phone'],
  [{}, 'meeting'],
  [{ is_recorded: true, pre_signed_sprite_url: 'https://pictures.test/1' }, 'meeting'],
  [{ is_recorded: true, pre_signed_sprite_url: '', origin_platform: 'MOBILE' }, 'mobile'],
  [{ is_recorded: true, origin_platform: 'DESKTOP' }, 'desktop'],
  [{ is_recorded: true }, 'recording']
])('takes %j for a %s', (data, source) => {
  expect(getMeetingSourceDetails(entry(data)).source).toBe(source)
})

describe('grouping by day', () => {
  const at = (id: string, starts_at: string | null, started_at: string | null = null) => entry({ id, starts_at, started_at })
  // Meeting "a" stands before "c" though it starts two hours later, which shows that a day's
  // meetings are not sorted. "d" has no planned start and is grouped by its actual one.
  const meetings = [
    at('a', '2025-03-07T10:00:00'),
    at('b', '2025-03-09T09:00:00'),
    at('c', '2025-03-07T08:00:00'),
    at('d', null, '2025-03-08T08:00:00')
  ]
  const grouped = (order?: 'asc') =>
    groupMeetingsByDate(meetings, order).map(([day, ofDay]) => [day, ofDay.map(({ data }) => data.id).join()])

  it('begins with the latest day, or the earliest, and leaves each day as it is', () => {
    const days = [
      ['2025-03-09', 'b'],
      ['2025-03-08', 'd'],
      ['2025-03-07', 'a,c']
    ]
    expect(grouped()).toEqual(days)
    // reverse() changes the array in place, so this comparison has to come after the one above.
    expect(grouped('asc')).toEqual(days.reverse())
  })
})

it('knows a meeting whose analysis the quota blocks, and says why', () => {
  const processing_status = 'ANALYSIS_SKIPPED_QUOTA_EXCEEDED_AI_CREDITS'
  const blocked = entry({ is_recorded: true, processing_status })
  // An entry and its bare data are both accepted. The status alone or the recording alone is not
  // enough.
  expect([blocked, blocked.data, entry({ processing_status }), entry({ is_recorded: true })].map(isMeetingAnalysisBlocked)).toEqual([
    true,
    true,
    false,
    false
  ])
  // An unknown status gets the general message.
  expect([processing_status, 'OTHER'].map((status) => getQuotaBlockingMessages(status).subStatus)).toEqual([
    'Waiting for AI credits',
    'Quota limit reached'
  ])
})

it.each<[Partial<RecordingStoreState>, boolean]>([
  [{ status: 'recording' }, true],
  [{ status: 'synced' }, true],
  [{ status: 'idle', isReconnecting: true }, true],
  [{ status: 'processing' }, false],
  [{ status: 'recording', meetingId: 'other' }, false],
  [{ isReconnecting: true, meetingId: 'other' }, false]
])('%j: records the meeting itself is %s', (state, expected) => {
  // The store outlives each case, so the base values are set again before the case's own are laid
  // over them.
  useRecordingStore.setState({ status: 'idle', meetingId: 'm', isReconnecting: false, ...state })
  expect(isNativeCaptureActiveFor('m')).toBe(expected)
})
