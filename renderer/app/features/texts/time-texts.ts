import dayjs from 'dayjs'
import localizedFormat from 'dayjs/plugin/localizedFormat.js'
import relativeTime from 'dayjs/plugin/relativeTime.js'

dayjs.extend(localizedFormat)
dayjs.extend(relativeTime)

/** "5 minutes ago". A time from a clock that is ahead of ours reads as now. */
export function timeAgo(time: string, now = Date.now()): string {
  return dayjs(Math.min(Date.parse(time), now)).from(now)
}

export function fullTime(time: string): string {
  return dayjs(time).format('LLL')
}

export function connectionCheckedText(lastCheckedAt: string, now = Date.now()): string {
  return `checked ${timeAgo(lastCheckedAt, now)}`
}
