/*
 * Checks what askRoom makes of a room that refuses a cookie: after a 401 it renews the cookie and
 * asks again, while another status ends as 'unknown'.
 */
import { expect, test } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies } from '../../../base/testing/signed-in-page.tsx'
import { askRoom, getAuthToken } from './room-access.ts'

test.each([
  [401, 'streaming'],
  [503, 'unknown']
])('a room that answers the old cookie with %i is %s', async (status, expected) => {
  // With a cookie already cached, the first asking goes out with 'old'.
  queryClient.setQueryData(['realtime-session'], 'old')
  fakeReplies({ '/realtime-session': () => answer(200, { success: true, realtimeSessionCookie: 'new' }) })
  const room = await askRoom(async () => {
    if (getAuthToken() === 'old') throw Object.assign(new Error('Status check failed'), { status })
    return 'streaming'
  })
  expect(room).toBe(expected)
})
