/** A day of the calendar, in no time zone. A time of day after it is ignored. */
const CIVIL_DATE_VALUE = /^(\d{4})-(\d\d)-(\d\d)(?:T[\d:.]+)?$/

export function isCivilDateValue(text: string): boolean {
  return CIVIL_DATE_VALUE.test(text)
}

/** The local midnight of a civil date, invalid where there is no such day. Any other text is read as an instant. */
export function parseCivilDate(text: string): Date {
  if (!isCivilDateValue(text)) return new Date(text)
  const [year = 0, month = 0, day = 0] = text.split(/[-T]/).map(Number)
  const date = new Date(year, month - 1, day)
  const exists = date.getFullYear() === year && date.getMonth() === month - 1 && date.getDate() === day
  return exists ? date : new Date(Number.NaN)
}

export function isDateLikeString(value: unknown): value is string {
  return typeof value === 'string' && /^\d{4}-\d\d-\d\d(T|$)/.test(value) && !Number.isNaN(Date.parse(value))
}
