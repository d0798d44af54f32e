/*
 * Feeds made-up microphone polls through the real call tracking into the adapter and checks which
 * offers it makes or withdraws. Sign-in and prompt timing are mocked, and the clock is fake, so
 * delays and call lengths are set by advancing it. The switches for the user's wish, the
 * microphone and the calendar are variables read through closures, so a test can change them in
 * mid-call. Recordings are changed inside one shared object, which the adapter keeps from its
 * construction.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { getToken } from '../../core/session/stored-session.ts'
import type { DetectedMeetingApp, EligibleEventSnapshot } from '../../meetings/calendar/likely-meeting.ts'
import { Calls } from '../../meetings/call/calls.ts'
import { RecordedCall } from '../../meetings/call/recorded-call.ts'
import { meetingDetectionService } from '../../meetings/detection/meeting-detection-service.ts'
import { Recording, type RecordingFacts } from '../../recording/recording.ts'
import type { SoundLog } from '../../transcription/sound-log.ts'
import { MeetingDetectionAdapter } from './meeting-detection-adapter.ts'
import { resolveMeetingPromptStrategy } from './meeting-prompt-strategy.ts'

vi.mock('../../core/session/stored-session.ts')
vi.mock('./meeting-prompt-strategy.ts')

/**
 * The blanks around the title are there to show that the notice trims it.
 */
const demo: EligibleEventSnapshot = { eventId: 'e1', meetingId: 'm1', title: ' Demo for Acme ', startsAtMs: 0 }
const MINUTE = 60_000

const notify = vi.fn<(notice: NotificationRecord) => void>()
const dismiss = vi.fn()
const findLikelyMeeting = vi.fn<(atMs: number, app: DetectedMeetingApp, otherThan?: string | null) => EligibleEventSnapshot | undefined>()
/** Recorded from now on. */
const recordingOf = (meetingId: string) => new Recording({ meetingId, mode: 'calendar_event' } as RecordingFacts, {} as SoundLog)
/**
 * Plays a calendar with a single meeting: asked for one other than m1, it has nothing to give.
 */
const findDemo = (_atMs: number, _app: unknown, otherThan?: string | null) => (otherThan === 'm1' ? undefined : demo)
let isEnabled: boolean
let hasMicrophone: boolean
let isCalendarAwaited: boolean
let recordings: Record<'heard' | 'left', Recording | undefined>
let calls: Calls
let prompts: MeetingDetectionAdapter

beforeEach(() => {
  vi.useFakeTimers()
  // The real monitor stays off, so the only updates are those that poll emits.
  vi.spyOn(meetingDetectionService, 'start').mockReturnValue()
  vi.spyOn(meetingDetectionService, 'stop').mockReturnValue()
  vi.mocked(getToken).mockReturnValue('t1')
  // With no delay and no calendar to wait for, an offer is made within the poll itself, so tests
  // can check it without running the clock.
  vi.mocked(resolveMeetingPromptStrategy).mockReturnValue({ delayMs: 0, detectedCompetitors: [] })
  // Takes away return values set by an earlier test as well as its calls; the calendar then knows
  // of no meeting until a test says otherwise.
  for (const collaborator of [notify, dismiss, findLikelyMeeting]) collaborator.mockReset()
  isEnabled = hasMicrophone = true
  isCalendarAwaited = false
  recordings = { heard: undefined, left: undefined }
  calls = new Calls(meetingDetectionService, async () => hasMicrophone)
  prompts = new MeetingDetectionAdapter({
    notify,
    dismiss,
    findLikelyMeeting,
    isEnabled: () => isEnabled,
    calls,
    recordings,
    isCalendarAwaited: () => isCalendarAwaited
  })
  prompts.start()
})
afterEach(() => {
  prompts.stop()
  vi.useRealTimers()
})

/** One poll: these hold the microphone now. */
function poll(...bundleIds: string[]): void {
  const processes = bundleIds.map((bundleId) => ({ bundleId, pid: 0, deviceUID: '', deviceName: '' }))
  meetingDetectionService.emit('update', { pollAt: Date.now(), processes, activeInputCount: processes.length, isApiSupported: true })
}

/** A poll each second. */
async function pollAll(...polls: string[][]): Promise<void> {
  for (const holders of polls) {
    poll(...holders)
    await vi.advanceTimersByTimeAsync(1000)
  }
}
/**
 * Six seconds of silence, more than enough to end a call as long as the microphone is still there.
 */
const NOBODY: string[][] = Array.from({ length: 6 }, () => [])

it('offers to take notes once for each call, which a single poll without it does not end', async () => {
  // The second poll is empty and the third shows another process of the same app; neither makes it
  // a new call. The last one is empty again, but on its own.
  await pollAll(['us.zoom.xos'], [], ['us.zoom.ZoomHybridConf'], [])
  expect(notify).toHaveBeenCalledOnce()
  expect(notify.mock.lastCall![0]).toMatchObject({
    title: 'Meeting detected',
    body: 'Zoom',
    actions: [{ target: '/', params: { action: 'start_adhoc_recording', conferencingProvider: 'Zoom', variant: 'meeting_detected' } }]
  })
  expect(dismiss).not.toHaveBeenCalled()
  // The second empty poll in a row ends the call, and its offer is withdrawn by the shared entity
  // id.
  await pollAll([])
  expect(dismiss.mock.calls).toEqual([['active-meeting-app']])
  await pollAll(['com.tinyspeck.slackmacgap'])
  expect(notify.mock.lastCall![0]).toMatchObject({ title: 'Huddle detected', body: 'Slack' })
})

it('offers the next call of its own while the last words of the last one are awaited, but not the same one when its headset is back', async () => {
  findLikelyMeeting.mockImplementation(findDemo)
  await pollAll(['us.zoom.xos'])
  // With the microphone gone, the empty polls do not end the call. When Zoom is back it is the
  // same call, already known, and is not offered again.
  hasMicrophone = false
  await pollAll(...NOBODY, ['us.zoom.xos'])
  expect(notify.mock.calls.map(([{ title }]) => title)).toEqual(['Demo for Acme'])
  hasMicrophone = true
  // Now the call does end. As m1 was recorded and left, and the calendar has no other meeting, the
  // next call is offered without a meeting's name.
  recordings.left = recordingOf('m1')
  await pollAll(...NOBODY, ['us.zoom.xos'])
  expect(notify.mock.calls.map(([{ title }]) => title)).toEqual(['Demo for Acme', 'Meeting detected'])
})

it('offers nothing for the call of a recording that began before it, also after the next sign-in, but the call after that', async () => {
  findLikelyMeeting.mockImplementation(findDemo)
  recordings.heard = recordingOf('m1')
  poll('us.zoom.xos')
  // Its reminder would offer the same.
  expect(dismiss.mock.calls).toEqual([['m1', 'meeting_poller']])
  // Stopping forgets which calls are known, so the next poll judges this one afresh. It stays
  // quiet because the running recording is of the meeting the calendar names.
  prompts.stop()
  prompts.start()
  poll('us.zoom.xos')
  expect(notify).not.toHaveBeenCalled()
  await pollAll(...NOBODY)
  // The object is changed in place, because the adapter holds this very one and would not see a
  // replacement.
  recordings = Object.assign(recordings, { heard: undefined, left: recordings.heard })
  poll('us.zoom.xos')
  expect(notify.mock.calls.map(([{ title }]) => title)).toEqual(['Meeting detected'])
  // The call goes on, but m1 has been left, so it counts as belonging to neither meeting.
  expect([prompts.isInCallFor(demo), prompts.isInCallFor({ ...demo, meetingId: 'm2' })]).toEqual([false, false])
})

it.each<[what: string, recorded: string, offers: number]>([
  ['offers a call during a long recording of something else', 'no show', 1],
  ['offers no call whose meeting is recorded, however late it begins', 'm1', 0]
])('%s', (_what, recorded, offers) => {
  findLikelyMeeting.mockReturnValue(demo)
  recordings.heard = recordingOf(recorded)
  // The recording is ten minutes old when the call begins. Its age does not matter if its meeting
  // is the call's; otherwise the call is taken for something new.
  vi.advanceTimersByTime(10 * MINUTE)
  poll('us.zoom.xos')
  expect(notify).toHaveBeenCalledTimes(offers)
})

it.each<[what: string, happen: () => unknown]>([
  ['its user signs in again', () => [prompts.stop(), prompts.start()]],
  ['offers are switched on again', () => [(isEnabled = false), poll('us.zoom.xos'), (isEnabled = true)]]
])('offers no call that has been recorded for long when %s in it', (_what, happen) => {
  findLikelyMeeting.mockReturnValue(demo)
  const recorded = new RecordedCall(calls)
  recordings.heard = Object.assign(recordingOf('no show'), { watch: { call: recorded } })
  // The adapter asked to follow the calls last, so the recording's own look at a poll is meant to
  // come before the adapter's, although it is registered later.
  onTestFinished(calls.follow(() => recorded.look()))
  poll('us.zoom.xos')
  // The call has to be both marked as recorded and old enough; then it is taken for the recorded
  // one even though the calendar names m1 and the recording is of 'no show'.
  vi.advanceTimersByTime(10 * MINUTE)
  poll('us.zoom.xos')
  // Either way the known calls are forgotten, so the next poll treats the call as if it had just
  // begun. Switching offers off takes a poll to have that effect, since the setting is read only
  // when the calls are looked at.
  happen()
  poll('us.zoom.xos')
  expect(notify).not.toHaveBeenCalled()
})

it('offers to record the calendar’s meeting, in place of its reminder', () => {
  findLikelyMeeting.mockReturnValue(demo)
  poll('org.mozilla.firefoxdeveloperedition')
  // The last argument is undefined because the first search excludes no meeting.
  expect(findLikelyMeeting).toHaveBeenCalledWith(Date.now(), { kind: 'browser' }, undefined)
  expect(dismiss.mock.calls).toEqual([['m1', 'meeting_poller']])
  expect(notify.mock.lastCall![0]).toMatchObject({
    title: 'Demo for Acme',
    body: 'Firefox',
    actions: [
      { target: '/meetings/m1', params: { action: 'start_recording', meetingId: 'm1', eventId: 'e1', meetingTitle: 'Demo for Acme' } }
    ]
  })
})

it.each([
  ['gives the calendar two seconds at most to answer when the app is started in mid-call', 2000],
  ['offers the calendar’s meeting as soon as that has answered', 200]
])('%s', (_what, answersAfterMs) => {
  isCalendarAwaited = true
  poll('us.zoom.xos')
  // The adapter looks every 100 ms. With 200, the looks up to 150 ms find the calendar still
  // awaited and the one at 200 does not. With 2000, the calendar is awaited to the end and the
  // offer is made because the limit is reached.
  vi.advanceTimersByTime(answersAfterMs - 50)
  expect(notify).not.toHaveBeenCalled()
  isCalendarAwaited = answersAfterMs === 2000
  findLikelyMeeting.mockReturnValue(demo)
  vi.advanceTimersByTime(50)
  expect(notify.mock.calls.map(([{ title }]) => title)).toEqual(['Demo for Acme'])
})

it.each<[what: string, change: () => unknown]>([
  ['the call is over', () => pollAll(...NOBODY)],
  ['the user signs out', () => vi.mocked(getToken).mockReturnValue(undefined)],
  ['the user wants no prompts', () => [(isEnabled = false), poll('us.zoom.xos')]],
  ['the sources are stopped', () => prompts.stop()],
  ['a reminder takes its place', () => prompts.yieldPromptTo('m1')]
])('keeps a prompt that waits for another app’s to itself when %s', async (_what, change) => {
  // A delay of nine seconds leaves the offer pending while each change happens.
  vi.mocked(resolveMeetingPromptStrategy).mockReturnValue({ delayMs: 9000, detectedCompetitors: ['Zoom'] })
  poll('us.zoom.xos')
  vi.advanceTimersByTime(649)
  await change()
  // A minute is well past the nine seconds. On signing out the timer still fires, but the session
  // is checked again before offering; the other changes clear the timer.
  vi.advanceTimersByTime(MINUTE)
  expect(notify).not.toHaveBeenCalled()
})

it('says nothing of a call that began while nobody was signed in, and takes no notice of a monitor that cannot tell', () => {
  // The call is marked as known before the session is checked, so signing in during it brings no
  // late offer.
  vi.mocked(getToken).mockReturnValue(undefined)
  poll('us.zoom.xos')
  vi.mocked(getToken).mockReturnValue('t1')
  // Three empty polls would end the call if they counted, and Zoom would then be offered as a new
  // one.
  for (const _ of [1, 2, 3])
    meetingDetectionService.emit('update', { pollAt: 0, processes: [], activeInputCount: 0, isApiSupported: false })
  poll('us.zoom.xos')
  expect(notify).not.toHaveBeenCalled()
})

it('stays quiet for the call into which the user went from its reminder', async () => {
  prompts.suppressNextPrompt('m1')
  // Exactly two minutes is still within the time allowed for joining. The calendar names no
  // meeting here, so the time alone keeps the offer back.
  vi.advanceTimersByTime(2 * MINUTE)
  poll('us.zoom.xos')
  expect(notify).not.toHaveBeenCalled()
  await pollAll(...NOBODY)

  // This one begins later, so only the calendar tells which it is.
  findLikelyMeeting.mockReturnValue(demo)
  prompts.suppressNextPrompt('m1')
  // Past the two minutes the time no longer helps; the offer is held back because the calendar
  // names the meeting that was joined.
  vi.advanceTimersByTime(3 * MINUTE)
  poll('us.zoom.xos')
  expect(notify).not.toHaveBeenCalled()
  await pollAll(...NOBODY)
  // The joined meeting was forgotten once it had silenced a call, so the next call is offered
  // although the calendar still names m1.
  poll('us.zoom.xos')
  expect(notify).toHaveBeenCalledOnce()
})

it('knows whose call it is', () => {
  findLikelyMeeting.mockImplementation((atMs) => (atMs === callStart ? demo : undefined))
  // Without a call the calendar is not asked, so the function above does not yet read callStart,
  // which would throw before its declaration.
  expect(prompts.isInCallFor(demo)).toBe(false)
  const callStart = Date.now()
  poll('us.zoom.xos')
  // The calendar is asked about the time the call began, not the present, so the answer still
  // holds a minute later.
  vi.advanceTimersByTime(MINUTE)
  expect([prompts.isInCallFor(demo), prompts.isInCallFor({ ...demo, meetingId: 'm2' })]).toEqual([true, false])
})
