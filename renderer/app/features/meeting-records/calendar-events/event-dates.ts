import dayjs, { type Dayjs } from 'dayjs'

/** When an event begins. Of an all-day event only the date counts, which is read as local midnight. */
export function getEventDateForSorting(startsAt: string, isAllDay?: boolean | null): Dayjs {
  return dayjs(isAllDay ? startsAt.split('T')[0] : startsAt)
}

/** An event's start and end as people speak of them: an all-day event ends on its last day, not on the one after. */
export function processEventDates(startsAt: string, endsAt: string, isAllDay?: boolean | null): { startTime: Dayjs; endTime: Dayjs } {
  const end = getEventDateForSorting(endsAt, isAllDay)
  return { startTime: getEventDateForSorting(startsAt, isAllDay), endTime: isAllDay ? end.subtract(1, 'day') : end }
}
