import dayjs, { type ConfigType } from 'dayjs'

const UPCOMING_IMMINENT_THRESHOLD_MINUTES = 10
const UPCOMING_POST_END_GRACE_MINUTES = 15
/** From so many hours ahead, the minutes no longer matter. */
const WHOLE_HOURS_FROM = 4

export type UpcomingBannerState = { kind: 'hidden' } | { kind: 'live' | 'upcoming-imminent' | 'upcoming-far'; timeLabel: string }

interface ScheduledMeeting {
  nowMs: number
  startsAtIso?: string | null
  endsAtIso?: string | null
}

/** How near a scheduled meeting is, with the words for it. One that runs over its time still counts as live for a while. */
export function resolveUpcomingBannerState({ nowMs, startsAtIso, endsAtIso }: ScheduledMeeting): UpcomingBannerState {
  const now = dayjs(nowMs)
  const start = dayjs(startsAtIso || null)
  if (!start.isValid()) return { kind: 'hidden' }
  if (now.diff(endsAtIso || start, 'minute') > UPCOMING_POST_END_GRACE_MINUTES) return { kind: 'hidden' }
  if (!now.isBefore(start)) return { kind: 'live', timeLabel: formatLiveLabel(now, start) }
  const isImminent = start.diff(now, 'minute') <= UPCOMING_IMMINENT_THRESHOLD_MINUTES
  return { kind: isImminent ? 'upcoming-imminent' : 'upcoming-far', timeLabel: formatUpcomingLabel(now, start) }
}

function formatLiveLabel(now: ConfigType, start: ConfigType): string {
  const minutes = dayjs(now).diff(start, 'minute')
  return minutes < 1 ? 'Live now' : `Started ${minutes} min ago`
}

/** When a meeting starts: the time left on the same day, else its day. */
export function formatUpcomingLabel(now: ConfigType, startsAt: ConfigType): string {
  const start = dayjs(startsAt)
  if (!start.isSame(now, 'day')) {
    const days = start.startOf('day').diff(dayjs(now).startOf('day'), 'day')
    return start.format(days <= 6 ? 'ddd h:mm A' : 'ddd, MMM D')
  }
  const minutes = start.diff(now, 'minute')
  if (minutes < 1) return 'In <1 min'
  if (minutes < 60) return `In ${minutes} min`
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60]
  return hours >= WHOLE_HOURS_FROM || rest === 0 ? `In ${hours} h` : `In ${hours} h ${rest} min`
}
