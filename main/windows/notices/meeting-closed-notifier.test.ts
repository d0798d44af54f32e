/*
 * Sends requests over the page channel, as the main page would, and watches what reaches the
 * notification manager while a fake clock runs. The data folder, the main window and the handlers
 * are set up once, before the first request. The notifier is shared by the tests, so its pending
 * timers are cleared after each of them.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import type { Page } from '#native/shell/page.ts'
import { preferencesService } from '../../core/preferences/preferences-service.ts'
import { setCurrentMainWindow } from '../../core/main-window/current-main-window.ts'
import { notificationManager } from './notification-manager.ts'
import { meetingClosedNotifier, registerNotificationHandlers } from './meeting-closed-notifier.ts'

app.setPath('userData', mkdtempSync(join(tmpdir(), 'closed-')))
const page = {} as Page
setCurrentMainWindow({ page } as AppWindow)
registerNotificationHandlers()
const schedule = (payload: object) => pageChannels.invoke({ page }, 'notification:schedule-meeting-closed', [payload])

const demo = { meetingId: 'm1', meetingTitle: 'Demo', delayMs: 1000 }
const notify = vi.spyOn(notificationManager, 'notify').mockReturnValue()
beforeEach(() => {
  vi.useFakeTimers()
  notify.mockClear()
})
afterEach(() => {
  meetingClosedNotifier.cleanup()
  vi.useRealTimers()
})

it('tells once for each meeting, counted from the last request', async () => {
  expect(await schedule(demo)).toEqual({ success: true })
  vi.advanceTimersByTime(999)
  await schedule({ ...demo, reason: 'session_expired' })
  // By now 1998 ms have passed since the first request but only 999 since the second. Had the
  // first timer survived, it would have fired at 1000.
  vi.advanceTimersByTime(999)
  expect(notify).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(notify.mock.calls).toMatchObject([
    [
      {
        title: 'Recording stopped while offline',
        entityId: 'm1',
        actions: [{ target: '/meetings/m1', params: { variant: 'meeting_closed' } }]
      }
    ]
  ])
  await schedule(demo)
  // Drops the notice that was just scheduled, so the count stays at one when its second has
  // passed.
  meetingClosedNotifier.cleanup()
  vi.advanceTimersByTime(1000)
  expect(notify).toHaveBeenCalledOnce()
})

it('leaves out what the user does not want to hear of', async () => {
  preferencesService.setNotificationPreferences({ autoStopNotification: false })
  // A missing reason becomes 'meeting_closed' in the schema, so it is silenced like the first
  // three.
  for (const reason of ['meeting_closed', 'silence', 'calendar_end', 'max_duration', 'session_expired', undefined])
    await schedule({ ...demo, meetingId: `after ${reason}`, delayMs: 0, reason })
  // Even a delay of 0 goes through setTimeout, so nothing is told until the clock is run.
  vi.advanceTimersByTime(0)
  expect(notify.mock.calls.map(([{ entityId }]) => entityId)).toEqual(['after max_duration', 'after session_expired'])
})

// Each entry breaks one rule of the schema: a millisecond over ten minutes, a fraction, an empty
// id, a title one character over 500, and an unknown reason.
it.each([{ delayMs: 600_001 }, { delayMs: 0.5 }, { meetingId: '' }, { meetingTitle: 'x'.repeat(501) }, { reason: 'boredom' }])(
  'refuses a request with %j',
  async (wrong) => {
    expect(await schedule({ ...demo, ...wrong })).toEqual({ success: false, error: expect.stringMatching(/./) as string })
    vi.advanceTimersByTime(600_001)
    expect(notify).not.toHaveBeenCalled()
  }
)
