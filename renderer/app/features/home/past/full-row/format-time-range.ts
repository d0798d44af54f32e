import dayjs from 'dayjs'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { isVoiceOrPhoneMeeting } from '../../../meeting-records/meeting-source.ts'

/** Such as "Jan 5, 9:00 AM to 9:30 AM", as it was planned, or for a call "Today, 9:05 AM (4min)", with the time that it took. */
export function formatTimeRange(meeting: MeetingEntry): string {
  const { starts_at, ends_at, started_at, ended_at } = meeting.data
  if (!starts_at || !ends_at) return ''
  const start = dayjs(starts_at)
  const day = start.isSame(dayjs(), 'day') ? translate('desktop:home.today', 'Today') : start.format('MMM D')
  const from = `${day}, ${start.format('h:mm A')}`
  const minutes = dayjs(ended_at ?? ends_at).diff(started_at ?? starts_at, 'minute') || '<1'
  return isVoiceOrPhoneMeeting(meeting)
    ? translate('desktop:home.callTime', '{{from}} ({{minutes}}min)', { from, minutes })
    : translate('desktop:home.timeRange', '{{from}} to {{to}}', { from, to: dayjs(ends_at).format('h:mm A') })
}
