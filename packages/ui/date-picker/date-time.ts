import dayjs from 'dayjs'
import timezone from 'dayjs/plugin/timezone.js'
import utc from 'dayjs/plugin/utc.js'

dayjs.extend(utc)
dayjs.extend(timezone)

const DEFAULT_TIMESTAMP_HOUR = 9
const DEFAULT_TIMESTAMP_MINUTE = 0
const twoDigits = (number: number) => String(number).padStart(2, '0')

/** The time of day that a picker without a value starts from. */
export const DEFAULT_TIME = `${twoDigits(DEFAULT_TIMESTAMP_HOUR)}:${twoDigits(DEFAULT_TIMESTAMP_MINUTE)}`

export const DATE_FORMAT = 'MMM D, YYYY'
export const DATE_TIME_FORMAT = 'MMM D, YYYY h:mm A'

/** Whether a text is a time of day as "09:00". */
export function isValidTimeString(time: string): boolean {
  return /^([01]\d|2[0-3]):[0-5]\d$/.test(time)
}

export function isValidDateTimeValue<Moment extends string | Date>(value: Moment | undefined): value is Moment {
  return Boolean(value) && dayjs(value).isValid()
}

/** The moment, as ISO text, at which a clock in a time zone shows a time on a calendar day. Empty if there is none. */
export function convertLocalDateTimeToUTC({ date, time, userTimezone }: { date: Date; time: string; userTimezone: string }): string {
  const day = dayjs(date)
  if (!day.isValid() || !isValidTimeString(time)) return ''
  try {
    const moment = dayjs.tz(`${day.format('YYYY-MM-DD')} ${time}`, userTimezone)
    return moment.isValid() ? moment.toISOString() : ''
  } catch {
    // The time zone is unknown.
    return ''
  }
}

/** What a clock in a time zone shows at a moment, as "14:05". */
export function extractTimeFromISO(instant: string, zone: string): string {
  return inZone(instant, zone).format('HH:mm')
}

/** The calendar day of a moment in a time zone, as a local date, which is what a calendar shows. */
export function parseISOToLocalDate(instant: string, zone?: string): Date {
  const moment = inZone(instant, zone)
  return new Date(moment.year(), moment.month(), moment.date())
}

/** Writes a moment as a clock or calendar in a time zone shows it; without a zone, in that of the computer. */
export function formatDateTime(instant: string | Date, format: string, zone?: string): string {
  return inZone(instant, zone).format(format)
}

function inZone(instant: string | Date, zone: string | undefined): dayjs.Dayjs {
  const moment = dayjs(instant)
  try {
    // Sweden writes "2025-03-09 02:30:00". Read as UTC it stands as it is, also in the hour that the computer's own clock skips in spring.
    return zone ? dayjs.utc(moment.toDate().toLocaleString('sv-SE', { timeZone: zone })) : moment
  } catch {
    // The time zone is unknown, and a time of the computer's own says more than none.
    return moment
  }
}

/** Writes times of day as "09:05 AM". For a long list it is far quicker than `formatDateTime`, which looks up the zone each time. */
export function timeOfDayFormat(timeZone: string | undefined): Intl.DateTimeFormat {
  const look = { hour: '2-digit', minute: '2-digit', hour12: true } as const
  try {
    return new Intl.DateTimeFormat('en-US', { ...look, timeZone })
  } catch {
    return new Intl.DateTimeFormat('en-US', look)
  }
}
