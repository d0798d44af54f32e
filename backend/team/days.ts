/** The same time on another day. */
export function addDays(day: Date, count: number): Date {
  const other = new Date(day)
  other.setDate(day.getDate() + count)
  return other
}

/** A day of this machine's calendar, such as "2026-03-09". */
export function dateText(day: Date): string {
  return [day.getFullYear(), day.getMonth() + 1, day.getDate()].map((part) => String(part).padStart(2, '0')).join('-')
}

/** A time of this machine's clock, such as "09:30", on a day. */
export function timeOn(day: Date, time = '00:00'): Date {
  return new Date(`${dateText(day)}T${time}`)
}
