/*
 * Runs the tray's sync against a faked bridge, calendar and clock. A helper mounts it at a chosen
 * local time and returns handles to change the calendar, send a choice from the tray and read the
 * latest snapshot. The tests then move time forward and look at what was requested and what the
 * tray was given.
 */
import { act } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { MenuBarSnapshot } from '#shared/windows/menu-bar-snapshot.ts'
import { answer, signal } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { MenuBarSync } from './menu-bar-sync.tsx'

const navigate = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => navigate }))
afterEach(() => vi.useRealTimers())

/**
 * Moves the fake clock and lets promises run in between, inside `act`, so that answers have been
 * rendered when it returns.
 */
const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000))

async function openTray(now: string) {
  vi.useFakeTimers({ now: new Date(now) })
  // The object is read at each request, so a test can change it later to alter the next answer.
  // The empty title and the blank location are there to be normalised.
  const calendar = { isReachable: true, events: [{ id: 'demo', title: '', location: ' ', starts_at: '2026-12-23T10:00:00Z' }] }
  const open = signal<[{ meetingId: string | null }]>()
  const update = vi.fn<(snapshot: MenuBarSnapshot) => void>()
  const sent = fakeReplies(
    {
      _list_events_v2: () =>
        calendar.isReachable ? answer(200, { list_data: calendar.events.map((data) => ({ data })) }) : answer(0, '', true)
    },
    {
      settings: { getPermissionsStatus: async () => ({ microphone: 'granted' }) },
      menuBar: { update, onOpenEvent: open.subscribe }
    }
  )
  const view = renderSignedIn(<MenuBarSync />)
  await pass(1)
  // Looks up the last update when called, so it must be called anew after each step.
  return { calendar, open, view, snapshot: () => update.mock.lastCall![0], requests: () => sent('_list_events_v2') }
}

it('gives the tray the events, opens the one that is chosen there, and empties it at the end', async () => {
  const { snapshot, open, view } = await openTray('2026-12-21T10:00')
  const event = { id: 'demo', title: 'Untitled meeting', startsAt: '2026-12-23T10:00:00Z', endsAt: null, isAllDay: false }
  // The blank location has become null, and the empty title the fallback.
  expect(snapshot()).toEqual({ events: [{ ...event, meetingId: null, location: null, hasVideoLink: false }], canStartTranscription: true })
  open.send({ meetingId: 'm1' })
  open.send({ meetingId: null })
  expect(navigate.mock.calls).toEqual([[{ to: '/meetings/$meetingId', params: { meetingId: 'm1' } }], [{ to: '/events' }]])
  // The last update comes from unmounting, so that the tray offers nothing that no window can
  // open.
  view.unmount()
  expect(snapshot()).toEqual({ events: [], canStartTranscription: false })
})

it('follows the calendar in a window that nobody looks at', async () => {
  const { calendar, snapshot, requests } = await openTray('2026-12-21T10:00')
  calendar.events = []
  // With the first second this makes 241, and there is still one request. After 90 more, at 331,
  // the calendar has been asked again.
  await pass(4 * 60)
  expect(requests()).toHaveLength(1)
  await pass(90)
  await pass(1)
  expect(snapshot().events).toEqual([])
})

it('asks for the new day after midnight, and keeps the old answer for as long as that fails', async () => {
  const { calendar, snapshot, requests } = await openTray('2026-12-21T23:59:45')
  calendar.isReachable = false
  // The clock starts 15 seconds before midnight, and these steps cross it: 23:59:46 becomes
  // 00:00:16, then 00:00:47. The two failed attempts make three requests with the first.
  for (const seconds of [30, 1, 30, 1]) await pass(seconds)
  expect(requests()).toHaveLength(3)
  // The day begins at local midnight, which is sent as UTC.
  expect(JSON.stringify(requests()[1])).toContain(new Date('2026-12-22T00:00').toISOString())
  expect(snapshot().events).toHaveLength(1)

  // Once the calendar answers again, the kept event gives way to the new, empty list.
  Object.assign(calendar, { isReachable: true, events: [] })
  for (const seconds of [30, 1]) await pass(seconds)
  expect(snapshot().events).toEqual([])
})
