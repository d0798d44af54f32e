import type { DateUnit, RelativeDateSpec } from '#packages/list-filter/index.ts'

/** The instant that a relative date means now, in this machine's time zone. Weeks begin on Monday; an end is the last millisecond. */
export function resolveRelativeDate({ unit, offset, boundary }: RelativeDateSpec, now: Date): number {
  return boundary === 'START' ? startOf(unit, offset, now) : startOf(unit, offset + 1, now) - 1
}

function startOf(unit: DateUnit, offset: number, now: Date): number {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()]
  switch (unit) {
    case 'DAY':
      return new Date(year, month, day + offset).getTime()
    case 'WEEK':
      return new Date(year, month, day - ((now.getDay() + 6) % 7) + offset * 7).getTime()
    case 'MONTH':
      return new Date(year, month + offset).getTime()
    case 'QUARTER':
      return new Date(year, month - (month % 3) + offset * 3).getTime()
    case 'YEAR':
      return new Date(year + offset, 0).getTime()
  }
}
