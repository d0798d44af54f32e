import dayjs from 'dayjs'
import type { ComboboxOption } from '../combobox/combobox-option.ts'
import { formatDateTime, timeOfDayFormat } from './date-time.ts'

export interface TimeRange {
  startRange: string | Date | number
  /** Not offered itself. */
  endRange: string | Date | number
  /** Minutes from one time to the next. */
  interval: number
  minDateTime?: string | Date | number
  /** Offers the times before `minDateTime` as those of the next day. */
  overflow: boolean
  timezone?: string
}

/** The times that a picker offers, each as a moment. */
export function buildTimeOptions({ startRange, endRange, interval, minDateTime, overflow, timezone }: TimeRange): ComboboxOption[] {
  // A smaller step, or none, would never arrive at the end.
  const step = interval >= 1 ? interval : 1
  const end = dayjs(endRange)
  const earliest = minDateTime === undefined ? undefined : dayjs(minDateTime)
  const start = dayjs(startRange)
  // By the clock that is shown: in some zones its hours begin when it is half past here.
  const past = Number(formatDateTime(start.toDate(), 'm', timezone)) % step

  const sameDay: dayjs.Dayjs[] = []
  const nextDay: dayjs.Dayjs[] = []
  for (let time = past === 0 ? start : start.add(step - past, 'minute'); time.isBefore(end); time = time.add(step, 'minute')) {
    if (!earliest || !time.isBefore(earliest)) sameDay.push(time)
    else if (overflow) nextDay.push(time.add(1, 'day'))
  }
  const clock = timeOfDayFormat(timezone)
  return [...sameDay, ...nextDay].map((time) => ({ value: time.toISOString(), label: clock.format(time.valueOf()) }))
}
