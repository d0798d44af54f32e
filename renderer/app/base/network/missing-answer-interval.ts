import type { QueryState } from '@tanstack/react-query'
import { growingDelay } from '../time/growing-delay.ts'

const REFUSALS = [403, 404]
const LONGEST_AFTER_REFUSAL_MS = 15 * 60_000

/** How long a query that still lacks its answer waits before it asks again: longer each time, and longest when it is refused. */
export function missingAnswerInterval<Data, Failure>({ error, errorUpdateCount, dataUpdateCount }: QueryState<Data, Failure>): number {
  const isRefused = error instanceof Object && 'status' in error && REFUSALS.includes(error.status as number)
  return growingDelay(Math.max(errorUpdateCount + dataUpdateCount - 1, 0), 1000, isRefused ? LONGEST_AFTER_REFUSAL_MS : undefined)
}
