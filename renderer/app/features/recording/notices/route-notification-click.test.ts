/*
 * Runs notice actions through the router and compares the calls they cause, in order, with the
 * expected list. Navigation, recording, the browser bridge and cache invalidation are all replaced
 * by steps that write to one log.
 */
import { expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import type { NotificationAction } from '#shared/windows/notification-record.ts'
import { routeNotificationClick } from './route-notification-click.ts'

const toMeeting = ['navigate', { to: '/meetings/$meetingId', params: { meetingId: 'm' }, search: { processing: true } }]

// The "view_meeting" row without a meeting id expects no navigation, although it has a target.
it.each<[Partial<NotificationAction>, unknown[]]>([
  [{ target: '/events', params: { action: 'start_adhoc_recording' } }, [['create']]],
  [
    { target: '/events', params: { action: 'start_recording', meetingId: 'm', meetingTitle: 'Demo' } },
    [['start', 'm', 'Demo', 'notification']]
  ],
  [{ target: '/events', params: { action: 'start_recording' } }, [['navigate', { to: '/events', search: { action: 'start_recording' } }]]],
  [{ params: { action: 'view_meeting', meetingId: 'm' } }, [['invalidate'], toMeeting]],
  [{ id: 'view_meeting', target: '/events' }, [['invalidate']]],
  [{ type: 'open_external', target: 'https://acme.test' }, [['open', 'https://acme.test']]],
  [{ type: 'recording_extend', target: '/events' }, []]
])('carries out %j', async (action, expected) => {
  const done: unknown[] = []
  const step =
    (name: string) =>
    async (...values: unknown[]) =>
      void done.push([name, ...values])
  vi.stubGlobal('desktopBridge', { openExternal: step('open') })
  // The arguments are left out of the log, so a row says only that caches were invalidated, not
  // which.
  vi.spyOn(queryClient, 'invalidateQueries').mockImplementation(() => step('invalidate')())
  const operations = { navigate: step('navigate'), createAndNavigate: step('create'), startRecordingAndNavigate: step('start') }
  // The row is spread last, so it overrides these defaults; a row without a type counts as
  // "navigate".
  await routeNotificationClick({ id: 'a', label: '', type: 'navigate', ...action }, operations)
  expect(done).toEqual(expected)
})
