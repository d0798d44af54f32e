/*
 * Finds the day, week, month, quarter or year that a question names, and tests whether a moment
 * falls into it. Day words are tried first, then units such as "last week", weekdays and months;
 * the first kind that matches wins, wherever it stands in the text. Both bounds are resolved
 * against the same now.
 */
import type { DateUnit } from '#packages/list-filter/index.ts'
import { capitalised } from '../language/sentences.ts'
import { resolveRelativeDate } from '../lists/relative-dates.ts'

/** A stretch of time that a question names. */
export interface Period {
  /** As it goes into a sentence: "this month", "on Friday". */
  name: string
  startMs: number
  /** Its last millisecond. */
  endMs: number
}

const DAYS = { yesterday: -1, today: 0, tomorrow: 1 }
const OFFSETS = { last: -1, past: -1, this: 0, current: 0, next: 1, coming: 1 }
const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const MONTHS = 'january|february|march|april|may|june|july|august|september|october|november|december'.split('|')

const OFFSET_UNIT = new RegExp(`\\b(${Object.keys(OFFSETS).join('|')}) (day|week|month|quarter|year)\\b`)
const WEEKDAY = new RegExp(`\\b(last )?(${WEEKDAYS.join('|')})\\b`)
const MONTH = new RegExp(`\\b(?:in|by|of|for|during) (${MONTHS.join('|')})\\b`)

/** The first that is named, whether it is past or to come. */
export function periodIn(question: string, now = new Date()): Period | undefined {
  const text = question.toLowerCase().replace(/\btonight\b|\bthis (morning|afternoon|evening)\b/, 'today')
  const period = (name: string, unit: DateUnit, offset: number) => ({
    name,
    startMs: resolveRelativeDate({ unit, offset, boundary: 'START' }, now),
    endMs: resolveRelativeDate({ unit, offset, boundary: 'END' }, now)
  })

  const day = Object.entries(DAYS).find(([word]) => text.includes(word))
  if (day) return period(day[0], 'DAY', day[1])
  const [named = '', offset, unit] = OFFSET_UNIT.exec(text) ?? []
  if (unit) return period(named, unit.toUpperCase() as DateUnit, OFFSETS[offset as keyof typeof OFFSETS])
  const [, isPast, weekday = ''] = WEEKDAY.exec(text) ?? []
  if (weekday) {
    // Days until the weekday comes next, 0 to 6. On a Wednesday, "friday" gives 2, "monday" 5 and
    // "last friday" 2 - 7 = -5; "last wednesday" is a full week back.
    const ahead = (WEEKDAYS.indexOf(weekday) - now.getDay() + 7) % 7
    return isPast ? period(`last ${capitalised(weekday)}`, 'DAY', ahead - 7) : period(`on ${capitalised(weekday)}`, 'DAY', ahead)
  }
  const [, month = ''] = MONTH.exec(text) ?? []
  // Counts forward only: in March, "in january" gives (0 - 2 + 12) % 12 = 10 months ahead.
  if (month) return period(`in ${capitalised(month)}`, 'MONTH', (MONTHS.indexOf(month) - now.getMonth() + 12) % 12)
  return undefined
}

/**
 * Both ends count as inside. A time that cannot be parsed becomes NaN and lies in no period.
 */
export function isWithin({ startMs, endMs }: Period, time: string): boolean {
  const ms = Date.parse(time)
  return startMs <= ms && ms <= endMs
}
