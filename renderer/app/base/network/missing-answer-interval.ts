import type { QueryState } from '@tanstack/react-query'
import { growingDelay } from '../time/growing-delay.ts'

const REFUSALS = [403, 404]
/** What was made seconds ago may not be known everywhere yet, so the first refusals are not believed. */
const ASKED_BEFORE_BELIEVING = 4

/** How long a query that still lacks its answer waits before it asks again: longer each time, and for ever once it is refused. */
export function missingAnswerInterval<Data, Failure>({
  error,
  errorUpdateCount,
  dataUpdateCount
}: QueryState<Data, Failure>): number | false {
  const timesAsked = errorUpdateCount + dataUpdateCount
  const isRefused = error instanceof Object && 'status' in error && REFUSALS.includes(error.status as number)
  if (isRefused && timesAsked >= ASKED_BEFORE_BELIEVING) return false
  return growingDelay(Math.max(timesAsked - 1, 0))
}
