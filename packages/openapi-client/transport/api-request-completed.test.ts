/*
 * Checks what is reported for four answers, from a plain success to none at all. Durations show
 * the rounding and both limits: 1.6 becomes 2, -5 and NaN become 0, and 25 hours are cut to 24,
 * which is 86,400,000 ms.
 */
import { expect, it } from 'vitest'
import { buildApiRequestCompletedProps } from './api-request-completed.ts'

const url = '/api/v1/users/_list'

it.each([
  [{ status: 204 }, 'patch', 1.6, { outcome: 'success', status_code: 204, method: 'PATCH', duration_ms: 2 }],
  [{ status: 404 }, 'PURGE', -5, { outcome: 'http_error', status_code: 404, method: 'OTHER', duration_ms: 0 }],
  [{ status: 700 }, undefined, NaN, { outcome: 'network_error', status_code: 0, method: 'GET', duration_ms: 0 }],
  [undefined, 'GET', 25 * 3_600_000, { outcome: 'network_error', status_code: 0, method: 'GET', duration_ms: 86_400_000 }]
])('describes the answer %j to a request', (response, method, durationMs, props) => {
  expect(buildApiRequestCompletedProps({ url, method, response, durationMs })).toEqual({ ...props, service_area: 'users' })
})
