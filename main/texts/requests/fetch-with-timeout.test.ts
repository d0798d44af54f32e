/*
 * Runs fetchWithTimeout against a script of outcomes, one for each attempt: a Response is
 * resolved, anything else is thrown. It checks both the final result and the number of attempts.
 */
import { expect, it, vi } from 'vitest'
import { fetchWithTimeout } from './fetch-with-timeout.ts'

const timeOut = new DOMException('Too late', 'TimeoutError')
const refusal = new Response(null, { status: 503 })

it.each([
  { retries: 1, outcomes: [timeOut, refusal], result: refusal },
  { retries: 1, outcomes: [refusal], result: refusal },
  { retries: 1, outcomes: [new TypeError('fetch failed')], result: 'TypeError: fetch failed' },
  { retries: 1, outcomes: [timeOut, timeOut], result: 'ImessageRequestTimeoutError: get_sync_policy timed out after 15s' },
  { retries: 0, outcomes: [timeOut], result: 'ImessageRequestTimeoutError: get_sync_policy timed out after 15s' }
])('tries again only after a time-out, $retries times: case %#', async ({ retries, outcomes, result }) => {
  const left = [...outcomes]
  const request = vi.fn(() => {
    const outcome = left.shift()
    return outcome instanceof Response ? Promise.resolve(outcome) : Promise.reject(outcome)
  })
  // A rejection becomes its "name: message" text, so one column can hold either kind of result.
  expect(await fetchWithTimeout({ operation: 'get_sync_policy', timeoutMs: 15_000, retries, request }).catch(String)).toBe(result)
  // An equal count shows that no attempt followed a final outcome, such as the 503.
  expect(request).toHaveBeenCalledTimes(outcomes.length)
})
