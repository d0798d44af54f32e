/*
 * Drives the real tray service through the channel that the page uses and reads back the title,
 * tooltip and menu. The service is one shared instance, so each test starts it with `init` and
 * ends with `clear` and `cleanup`. Clock, time zone and platform are fixed, because the expected
 * lines depend on all three.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import type { Page } from '#native/shell/page.ts'
import { setCurrentMainWindow } from '../../core/main-window/current-main-window.ts'
import { menuBarService, registerMenuBarHandlers } from './menu-bar-service.ts'

/**
 * An object and not a plain string, so that a test can switch the system while the mock reads it
 * on each call.
 */
const host = vi.hoisted(() => ({ platform: 'darwin' }))
vi.mock('#native/host/host-platform.ts', () => ({ hostPlatform: () => host.platform }))
vi.stubEnv('TZ', 'America/New_York').stubEnv('DBUS_SESSION_BUS_ADDRESS', 'disabled:')

const MINUTE = 60_000
const page = {} as Page
app.setPath('userData', mkdtempSync(join(tmpdir(), 'tray-')))
setCurrentMainWindow({ page } as AppWindow)
registerMenuBarHandlers()

const at = (minutes: number): string => new Date(Date.now() + minutes * MINUTE).toISOString()
/**
 * `more` is spread last and so can replace the times worked out before it.
 */
const event = (title: string, from: number, to: number | null, more = {}) => ({
  ...{ id: title, title, startsAt: at(from), endsAt: to === null ? null : at(to) },
  ...{ isAllDay: false, meetingId: null, location: null, hasVideoLink: true, ...more }
})
const send = (events: unknown[], from = page) =>
  pageChannels.post({ page: from }, 'menu-bar:update', [{ events, canStartTranscription: true }])
const content = () => menuBarService.tray!.content
/** Down to the fixed entries. */
const eventLines = () =>
  content()
    .menu.slice(0, -9)
    .map(({ label = '-' }) => label)

beforeEach(() => {
  // Fake timers come before `init`, so that its refresh interval runs on the fake clock. At eight
  // in the evening, the coming 24 hours reach into the next day.
  vi.useFakeTimers({ now: new Date('2026-01-07T20:00:00-05:00') })
  host.platform = 'darwin'
  menuBarService.init()
})
afterEach(() => {
  // `cleanup` keeps the snapshot, so without `clear` the next test would start with these events.
  menuBarService.clear()
  menuBarService.cleanup()
})

// "Too late" starts a minute past the 24 hours, "Last" just within them. "Over" ends at this very
// moment and is gone.
it('lists the coming day by days, and keeps its times true', () => {
  send([
    event('Too late', 1441, 1500),
    event('Last', 1440, null),
    event('Begun, without an end', -1, null),
    event('Over', -30, 0),
    event('Soon', 45, 60),
    event('Running', -10, 20)
  ])
  expect(eventLines()).toEqual(['Ends in 20m', 'Running', '-', 'Today', 'Soon', '-', 'Tomorrow', 'Last'])
  expect(content()).toMatchObject({ title: ' Running · now', toolTip: 'Running · now' })
  expect(content().menu.filter(({ icon }) => icon)).toMatchObject([{ label: 'Running' }])
  // "Running" ends exactly now, and "Soon" is 45 - 20 = 25 minutes away. No new snapshot is sent:
  // the interval alone redraws the menu.
  vi.advanceTimersByTime(20 * MINUTE)
  expect(eventLines().slice(0, 2)).toEqual(['Starts in 25m', 'Soon'])
  menuBarService.clear()
  expect(eventLines()).toEqual(['No upcoming meetings'])
  expect(content()).toMatchObject({ title: '', toolTip: app.name })
})

it('takes an all-day event by the local day, and leaves the title to the next meeting', () => {
  // Midnight UTC is 19:00 on the 7th in New York, yet the fair counts from local midnight of the
  // 8th, four hours ahead.
  const fair = event('Fair', 0, 0, { isAllDay: true, startsAt: '2026-01-08T00:00:00Z', endsAt: '2026-01-09' })
  // At 24 and a half hours the call is outside the menu at first; a day later it is 30 minutes
  // away.
  send([fair, event('Call', 1470, 1500)])
  expect(eventLines()).toEqual(['Starts in 4h', 'Fair'])
  vi.advanceTimersByTime(1440 * MINUTE)
  expect(eventLines()).toEqual(['Happening now', 'Fair', '-', 'Today', 'Call'])
  expect(content().title).toBe(' Call · in 30m')
})

it('reads twenty events and shows ten, and keeps them when a snapshot is bad or from another page', () => {
  // The malformed entry stands after the twentieth, so it does not spoil the snapshot. Titles of
  // 250 characters come out with 200.
  send([...Array.from({ length: 21 }, (_, index) => event(`${index}`.padEnd(250, 'x'), index + 1, 100)), 'malformed'])
  const shown = eventLines()
  expect(shown.filter((label) => label.length === 200)).toHaveLength(10)
  send([event('No end said', 1, 2, { endsAt: undefined })])
  send([event('No time', 1, 2, { startsAt: 'soon' })])
  send([], {} as Page)
  expect(eventLines()).toEqual(shown)
})

it('can be hidden on macOS only', () => {
  host.platform = 'win32'
  menuBarService.setVisible(false)
  expect(menuBarService.tray).toBeDefined()
  host.platform = 'darwin'
  menuBarService.setVisible(false)
  expect(menuBarService.tray).toBeUndefined()
})
