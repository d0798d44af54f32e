/*
 * Runs hand-made events and breadcrumbs through the hooks that the report client is given, without
 * starting that client.
 */
import type { ErrorEvent } from '@sentry/browser'
import type { PostHog } from 'posthog-js'
import { expect, it } from 'vitest'
import { setAnalyticsClient } from '#packages/openapi-client/index.ts'
import { withTimeout } from '../time/with-timeout.ts'
import { filterReport, withoutAddresses } from './error-reporting.ts'

const failure = (type: string, value: string): ErrorEvent => ({ type: undefined, exception: { values: [{ type, value }] } })

it('drops passing network failures and joins the rest to the analytics session', () => {
  expect(filterReport(failure('TypeError', 'fetch failed '))).toBeNull()
  expect(filterReport(failure('TypeError', 'Failed to fetch'))).toEqual(failure('TypeError', 'Failed to fetch'))
  // Set only now, because the event above must come back unchanged, which holds while there is no
  // session id.
  setAnalyticsClient({ get_session_id: () => 's1' } as unknown as PostHog)
  expect(filterReport({ ...failure('Error', 'no'), tags: { a: 1 }, contexts: { react: {} } })).toMatchObject({
    tags: { a: 1, posthog_session_id: 's1' },
    contexts: { react: {}, posthog: { sessionId: 's1' } }
  })
})

it('reports a main process that does not answer', async () => {
  // The promise never settles, so the 1 ms limit decides; its error must not be taken for a
  // passing network failure, which would give null.
  const { name, message } = await withTimeout(new Promise<never>(() => {}), 1).catch((error: Error) => error)
  expect(filterReport(failure(name, message))).toMatchObject(failure('Error', 'Operation timed out after 1ms'))
})

it('keeps no signed address in the trail of requests', () => {
  const data = { method: 'GET', url: 'https://files.test/call.mp4?signature=1', from: '/#/meetings/1', status_code: 200 }
  // The relative "from" is resolved against the page's address, which gives the page's own origin.
  expect(withoutAddresses({ category: 'fetch', data })).toEqual({
    category: 'fetch',
    data: { method: 'GET', url: 'https://files.test', from: location.origin, status_code: 200 }
  })
})
