/*
 * Lists screens under Wayland with an unusable session bus, and expects a single entry marked as
 * lacking its portal.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { listCaptureSources } from './capture-sources.ts'

afterEach(() => vi.unstubAllEnvs())

// A failed portal query is not cached, so the second case asks anew.
it.each(['disabled:', 'unix:path=/nowhere'])('says so where nobody on Wayland can be asked for the screen (%s)', async (address) => {
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-0')
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address)
  const sources = await listCaptureSources('screen', { thumbnailSize: { width: 320, height: 180 }, fetchWindowIcons: true })
  expect(sources).toEqual([{ id: 'screen:desktop:0', name: 'Entire screen', portal: 'missing' }])
})
