import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { preferencesService } from '../../core/preferences/preferences-service.ts'
import { clearStoredSession, storeSession } from '../../core/session/stored-session.ts'
import { CalendarEventsApiError, fetchCalendarEventsApi } from '../../meetings/calendar/calendar-events-api.ts'
import type { Recording } from '../../recording/recording.ts'
import { MeetingPollerAdapter } from './meeting-poller-adapter.ts'

vi.mock('../../meetings/calendar/calendar-events-api.ts', { spy: true })
app.setPath('userData', mkdtempSync(join(tmpdir(), 'poller-')))

const MINUTE = 60_000
/** In the time zone of the user. */
const TEN = new Date(2026, 2, 2, 10).getTime()
const zoom = { kind: 'provider', provider: 'zoom' } as const

const notify = vi.fn<(notice: NotificationRecord) => void>()
const dismiss = vi.fn()
const onAuthenticationFailure = vi.fn()
const activeCall = { isInCallFor: vi.fn(() => false), yieldPromptTo: vi.fn() }
let recordedId: string | undefined
let poller: MeetingPollerAdapter

interface PlannedEvent {
  id?: string
  start?: number
  allDay?: boolean
  status?: 'active' | 'canceled'
  meetingId?: string | null
}

/** From now on the calendar holds these, each half an hour long; the start is given in minutes after ten. */
function plan(...events: PlannedEvent[]): void {
  const list_data = events.map(({ id = 'e1', start = 0, allDay = false, status = 'active', meetingId = 'm1' }) => ({
    data: {
      id,
      meeting_id: meetingId,
      title: 'Demo',
      starts_at: new Date(TEN + start * MINUTE).toISOString(),
      ends_at: new Date(TEN + (start + 30) * MINUTE).toISOString(),
      is_all_day_event: allDay,
      conferencing_provider: 'Zoom'
    },
    related_records: {
      user_calendar_event__to__meeting: [
        { data: { id: 'm1', meeting_url: 'https://zoom.us/j/1', has_active_bot: null, meeting_status: status } }
      ]
    }
  }))
  vi.mocked(fetchCalendarEventsApi).mockResolvedValue({ list_data })
}

/** Starts at this time, given in minutes after ten. */
async function startAt(minutes: number): Promise<void> {
  vi.setSystemTime(TEN + minutes * MINUTE)
  poller.start()
  await vi.advanceTimersByTimeAsync(0)
}
const pass = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * MINUTE)
const lastNotice = () => notify.mock.lastCall?.[0]
const minutesNow = () => (Date.now() - TEN) / MINUTE

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  activeCall.isInCallFor.mockReturnValue(false)
  storeSession({ token: 't1', userId: 'ann', orgId: 'acme', userEmail: '' })
  preferencesService.setNotificationPreferences({ scheduledMeetings: true, meetingDetection: true })
  recordedId = undefined
  const recordings = { heard: { isOf: (meetingId: string) => meetingId === recordedId } as Recording, findLast: () => undefined }
  poller = new MeetingPollerAdapter({ notify, dismiss, onAuthenticationFailure, activeCall, recordings })
  plan({})
})
afterEach(() => {
  poller.stop()
  vi.useRealTimers()
})

it('reminds once, 118 seconds before the start, and takes the reminder away after the end', async () => {
  plan({}, {}, { id: 'e2', allDay: true }, { id: 'e3', status: 'canceled' }, { id: 'e4', meetingId: null })
  await startAt(-10)
  expect(notify).not.toHaveBeenCalled()
  await pass(8)
  expect(notify).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(2000)
  expect(notify).toHaveBeenCalledOnce()
  expect(lastNotice()).toMatchObject({
    title: 'Demo',
    body: '10:00 AM – 10:30 AM',
    entityId: 'm1',
    autoDismissMs: 5 * MINUTE + 118_000,
    actions: [
      {
        id: 'join_and_record',
        target: '/meetings/m1',
        params: { meetingId: 'm1', eventId: 'e1', meetingUrl: 'https://zoom.us/j/1', hasMeetingUrl: 'true', hasActiveBot: 'false' }
      }
    ]
  })
  plan()
  await pass(31)
  expect(dismiss).not.toHaveBeenCalled()
  await pass(1)
  expect(dismiss.mock.calls).toEqual([['m1', 'meeting_poller']])
  expect(notify).toHaveBeenCalledOnce()
})

it.each([
  [-1.5, 6.5],
  [4, 1],
  [4.9, 0.5]
])('reminds at once when it starts %d minutes after the meeting, for %d minutes', async (start, visible) => {
  await startAt(start)
  expect(lastNotice()?.autoDismissMs).toBe(visible * MINUTE)
})

it('does not remind of what began more than five minutes ago', async () => {
  await startAt(5.1)
  await pass(10)
  expect(notify).not.toHaveBeenCalled()
})

it('follows the calendar: a moved meeting moves its reminder, a deleted one takes it along', async () => {
  await startAt(-9)
  plan({ start: 3 }, { id: 'e2', start: 5, meetingId: 'm2' })
  await pass(9)
  expect(notify).not.toHaveBeenCalled()
  plan({ start: 3 })
  await pass(5)
  expect(notify).toHaveBeenCalledOnce()
  expect(minutesNow()).toBe(5)
})

it('reminds nobody who records the meeting already, or who has switched reminders off', async () => {
  recordedId = 'm1'
  await startAt(-1)
  recordedId = undefined
  await pass(2)
  poller.stop()

  await startAt(-9)
  preferencesService.setNotificationPreferences({ scheduledMeetings: false })
  await pass(10)
  expect(notify).not.toHaveBeenCalled()
  // Calls still find their meeting.
  expect(poller.findLikelyMeeting(Date.now(), zoom)?.meetingId).toBe('m1')
})

it('finds the next meeting for a call, and not the last one, though that began nearer to now', async () => {
  plan({ id: 'e1', meetingId: 'm1', start: 2 }, { id: 'e2', meetingId: 'm2', start: 5 })
  poller.start()
  expect(poller.isAwaited()).toBe(true)
  await startAt(2)
  expect(poller.isAwaited()).toBe(false)
  expect(poller.findLikelyMeeting(Date.now(), zoom)?.meetingId).toBe('m1')
  expect(poller.findLikelyMeeting(Date.now(), zoom, 'm1')?.meetingId).toBe('m2')
})

it('takes the place of the call’s notice, without sending the user there again', async () => {
  activeCall.isInCallFor.mockReturnValue(true)
  await startAt(-1)
  expect(activeCall.yieldPromptTo).toHaveBeenCalledWith('m1')
  const params = lastNotice()?.actions[0]?.params
  expect(params).toMatchObject({ hasMeetingUrl: 'false' })
  expect(params).not.toHaveProperty('meetingUrl')
})

it('goes on after a failed poll with what it knows, for two minutes', async () => {
  await startAt(-4)
  vi.mocked(fetchCalendarEventsApi).mockRejectedValue(new CalendarEventsApiError(500))
  await pass(2)
  expect(poller.findLikelyMeeting(Date.now(), zoom)?.meetingId).toBe('m1')
  await pass(1)
  expect(poller.findLikelyMeeting(Date.now(), zoom)).toBeUndefined()
  expect(notify).toHaveBeenCalledOnce()
  expect(onAuthenticationFailure).not.toHaveBeenCalled()
})

it('ends the session that the backend refuses, though not that of the next user', async () => {
  const refusals: ((error: Error) => void)[] = []
  vi.mocked(fetchCalendarEventsApi).mockImplementation(() => new Promise((_resolve, reject) => refusals.push(reject)))
  await startAt(-9)
  poller.stop()
  poller.start()
  refusals[0]!(new CalendarEventsApiError(401))
  await pass(0)
  expect(poller.isRunning()).toBe(true)
  refusals[1]!(new CalendarEventsApiError(401))
  await pass(0)
  expect(onAuthenticationFailure).toHaveBeenCalledOnce()
})

it('asks nothing for nobody', async () => {
  clearStoredSession()
  await startAt(-1)
  expect(fetchCalendarEventsApi).not.toHaveBeenCalled()
})
