import dayjs from 'dayjs'
import { dayBoundaryOf, type DateBoundary } from '#packages/list-filter/index.ts'
import { parseCivilDate } from '../../model/civil-dates.ts'

// The user's time zone is the computer's, so local dates are the user's days.

/** A day of the calendar as a value: its first or last moment, or just its date for a civil field. */
export function toBound(day: Date, edge: 'start' | 'end', isCivil: boolean): string {
  if (isCivil) return dayjs(day).format('YYYY-MM-DD')
  return (edge === 'start' ? dayjs(day).startOf('day') : dayjs(day).endOf('day')).toISOString()
}

/** The day of the calendar in which a stored value lies, if it is a date at all. */
export function toTimezoneAwareCalendarDate(value: unknown, isCivil: boolean): Date | undefined {
  if (!(value instanceof Date) && typeof value !== 'string') return undefined
  const moment = dayjs(isCivil && typeof value === 'string' ? parseCivilDate(value) : new Date(value))
  return moment.isValid() ? moment.startOf('day').toDate() : undefined
}

/** The backend takes "Today" only where it asks for before or after. */
export function supportsRelativeDate(operator: string): boolean {
  return dayBoundaryOf(operator) !== undefined
}

export function getRelativeDateBoundary(operator: string): DateBoundary {
  return dayBoundaryOf(operator) ?? 'START'
}
