/*
 * Turns a meeting's times into one line of text, preferring the actual times to the scheduled
 * ones.
 */
import dayjs from 'dayjs'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { isVoiceOrPhoneMeeting } from '../../../meeting-records/meeting-source.ts'

/** Such as "Jan 5, 9:00 AM to 9:30 AM", or for a call "Today, 9:05 AM (4min)". */
export function formatTimeRange(meeting: MeetingEntry): string {
  const { starts_at, ends_at, started_at, ended_at } = meeting.data
  if (!starts_at || !ends_at) return ''
  // Each end falls back by itself: scheduled 9:00 to 9:30, started 9:05 and without an actual end
  // gives 9:05 to 9:30.
  const [start, end] = [dayjs(started_at ?? starts_at), dayjs(ended_at ?? ends_at)]
  const day = start.isSame(dayjs(), 'day') ? translate('desktop:home.today', 'Today') : start.format('MMM D')
  const from = `${day}, ${start.format('h:mm A')}`
  // The difference is cut to whole minutes, so 4 minutes 40 seconds reads 4min, and 0 becomes <1.
  return isVoiceOrPhoneMeeting(meeting)
    ? translate('desktop:home.callTime', '{{from}} ({{minutes}}min)', { from, minutes: end.diff(start, 'minute') || '<1' })
    : translate('desktop:home.timeRange', '{{from}} to {{to}}', { from, to: end.format('h:mm A') })
}
