/*
 * Checks which query keys a successful write invalidates, depending on where the changed record's
 * id is found. Each case runs the success handler directly, without React or a backend, and reads
 * the keys from a spy.
 */
import { QueryClient } from '@tanstack/react-query'
import { expect, it, vi } from 'vitest'
import { buildSuccessHandler } from './mutation-handlers.ts'

/**
 * Two resources, so that the expected keys have to come once for each of them, in this order.
 */
const ctx = { operation: 'o', service: 's', method: 'm', resources: ['meeting', 'share'] }

// In the second case the call's id 0 wins over the answer's 'X', because only null and undefined
// are passed over. Being falsy, 0 then adds no key for a single record. In the last case
// `resolveId` exists but finds nothing, so even the general 'detail' key is left out.
it.each([
  ['the answer', ctx, { id: 'X' }, {}, ['list', 'detail', 'detail X']],
  ['the call before the answer', ctx, { id: 'X' }, { id: 0 }, ['list', 'detail']],
  ['nowhere', ctx, null, undefined, ['list', 'detail']],
  ['nowhere, though the operation knows where', { ...ctx, resolveId: () => undefined }, { id: 'X' }, {}, ['list']]
])('finds the changed record in %s', (_, context, data, variables, expected) => {
  const queryClient = new QueryClient()
  // The spy still calls through, but the cache is empty, so nothing is fetched.
  const invalidate = vi.spyOn(queryClient, 'invalidateQueries')
  buildSuccessHandler({ ctx: context, queryClient, displayToast: vi.fn(), options: {} })(data, variables, undefined, undefined)
  // Joins a key into one string: `['meeting', 'detail', 'X']` reads 'meeting detail X'.
  const keys = invalidate.mock.calls.map(([filters]) => filters?.queryKey?.join(' '))
  expect(keys).toEqual(['meeting', 'share'].flatMap((resource) => expected.map((rest) => `${resource} ${rest}`)))
})
