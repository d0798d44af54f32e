import dayjs from 'dayjs'
import type { DateRange } from 'react-day-picker'

export type RangeDecision =
  /** Wait for the other end. */
  | { pending: DateRange }
  /** Tell the owner. Without days the range is cleared. */
  | { committed: [start: Date, end: Date] | [] }

/** What a click in a range calendar means, from the range that the calendar makes of it and the one that its owner holds. */
export function decideRange(reported: DateRange | undefined, current: DateRange): RangeDecision {
  const { from, to } = reported ?? {}
  if (!from && !to) return { committed: [] }
  if (!from || !to) return { pending: { from, to } }
  if (!dayjs(from).isSame(to, 'day')) return { committed: [from, to] }

  const { from: start, to: end } = current
  const isWholeRange = start && end && !dayjs(start).isSame(end, 'day')
  const isStartAgain = isWholeRange && dayjs(from).isSame(start, 'day')
  return isStartAgain ? { committed: [] } : { pending: { from, to: undefined } }
}
