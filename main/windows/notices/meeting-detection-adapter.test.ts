import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { getToken } from '../../core/session/stored-session.ts'
import type { DetectedMeetingApp, EligibleEventSnapshot } from '../../meetings/calendar/likely-meeting.ts'
import { meetingDetectionService } from '../../meetings/detection/meeting-detection-service.ts'
import { Recording, type RecordingFacts } from '../../recording/recording.ts'
import type { SoundLog } from '../../transcription/sound-log.ts'
import { MeetingDetectionAdapter } from './meeting-detection-adapter.ts'
import { resolveMeetingPromptStrategy } from './meeting-prompt-strategy.ts'

vi.mock('../../core/session/stored-session.ts')
vi.mock('./meeting-prompt-strategy.ts')

const demo: EligibleEventSnapshot = { eventId: 'e1', meetingId: 'm1', title: ' Demo for Acme ', startsAtMs: 0 }
const MINUTE = 60_000

const notify = vi.fn<(notice: NotificationRecord) => void>()
const dismiss = vi.fn()
const findLikelyMeeting = vi.fn<(atMs: number, app: DetectedMeetingApp, otherThan?: string | null) => EligibleEventSnapshot | undefined>()
/** Recorded from now on. */
const recordingOf = (meetingId: string) => new Recording({ meetingId } as RecordingFacts, {} as SoundLog)
const findDemo = (_atMs: number, _app: unknown, otherThan?: string | null) => (otherThan === 'm1' ? undefined : demo)
let isEnabled: boolean
let hasMicrophone: boolean
let isCalendarAwaited: boolean
let recordings: Record<'heard' | 'written', Recording | undefined>
let prompts: MeetingDetectionAdapter

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(meetingDetectionService, 'start').mockReturnValue()
  vi.spyOn(meetingDetectionService, 'stop').mockReturnValue()
  vi.mocked(getToken).mockReturnValue('t1')
  vi.mocked(resolveMeetingPromptStrategy).mockReturnValue({ delayMs: 0, detectedCompetitors: [] })
  for (const collaborator of [notify, dismiss, findLikelyMeeting]) collaborator.mockReset()
  isEnabled = hasMicrophone = true
  isCalendarAwaited = false
  recordings = { heard: undefined, written: undefined }
  prompts = new MeetingDetectionAdapter({
    notify,
    dismiss,
    findLikelyMeeting,
    isEnabled: () => isEnabled,
    hasMicrophone: async () => hasMicrophone,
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

it('offers to take notes once for each call, which a single poll without it does not end', () => {
  for (const holder of [['us.zoom.xos'], [], ['com.google.Chrome.helper'], []]) poll(...holder)
  expect(notify).toHaveBeenCalledOnce()
  expect(notify.mock.lastCall![0]).toMatchObject({
    title: 'Meeting detected',
    body: 'Zoom',
    actions: [{ target: '/', params: { action: 'start_adhoc_recording', conferencingProvider: 'Zoom', variant: 'meeting_detected' } }]
  })
  expect(dismiss).not.toHaveBeenCalled()
  poll()
  expect(dismiss.mock.calls).toEqual([['active-meeting-app']])
  poll('com.tinyspeck.slackmacgap')
  expect(notify.mock.lastCall![0]).toMatchObject({ title: 'Huddle detected', body: 'Slack' })
})

it('offers the next call of its own while the last one is still recorded, but not the same one when its headset is back', async () => {
  findLikelyMeeting.mockImplementation(findDemo)
  poll('us.zoom.xos')
  recordings.heard = recordingOf('m1')
  const pollAll = async (...polls: string[][]) => {
    for (const holders of polls) {
      poll(...holders)
      await vi.advanceTimersByTimeAsync(1000)
    }
  }
  await pollAll([], ['us.zoom.xos'])
  expect(notify).toHaveBeenCalledOnce()
  await pollAll([], [], ['us.zoom.xos'])
  expect(notify.mock.calls.map(([{ title }]) => title)).toEqual(['Demo for Acme', 'Meeting detected'])

  hasMicrophone = false
  await pollAll([], [], [], ['us.zoom.xos'], [], [])
  expect(notify).toHaveBeenCalledTimes(2)
  // The call is over, and so is its recording, but for the last words.
  await pollAll([], [], [])
  Object.assign(recordings, { heard: undefined, written: recordings.heard })
  await pollAll(['us.zoom.xos'])
  expect(notify).toHaveBeenCalledTimes(3)
})

it('offers nothing for the call of a recording that began before it, also after the next sign-in, but the call after that', () => {
  findLikelyMeeting.mockImplementation(findDemo)
  recordings.heard = recordingOf('m1')
  poll('us.zoom.xos')
  // Its reminder would offer the same.
  expect(dismiss.mock.calls).toEqual([['m1', 'meeting_poller']])
  prompts.stop()
  prompts.start()
  poll('us.zoom.xos')
  expect(notify).not.toHaveBeenCalled()
  for (const holders of [[], [], ['us.zoom.xos']]) poll(...holders)
  expect(notify.mock.calls.map(([{ title }]) => title)).toEqual(['Meeting detected'])
  expect([prompts.isInCallFor(demo), prompts.isInCallFor({ ...demo, meetingId: 'm2' })]).toEqual([false, false])
})

it.each<[what: string, recorded: string, prepare: () => void, offers: number]>([
  ['offers a call during a long recording of something else', 'no show', () => {}, 1],
  ['offers no call whose meeting is recorded, however late it begins', 'm1', () => {}, 0],
  [
    'offers no call that may be the recorded one, since its user signs in again in it',
    'no show',
    () => (prompts.stop(), prompts.start()),
    0
  ],
  [
    'offers no call that may be the recorded one, since offers are switched on again in it',
    'no show',
    () => [(isEnabled = false), poll('us.zoom.xos'), (isEnabled = true)],
    0
  ]
])('%s', (_what, recorded, prepare, offers) => {
  findLikelyMeeting.mockReturnValue(demo)
  recordings.heard = recordingOf(recorded)
  vi.advanceTimersByTime(10 * MINUTE)
  prepare()
  poll('us.zoom.xos')
  expect(notify).toHaveBeenCalledTimes(offers)
})

it('offers to record the calendar’s meeting, in place of its reminder', () => {
  findLikelyMeeting.mockReturnValue(demo)
  poll('org.mozilla.firefoxdeveloperedition')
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
  vi.advanceTimersByTime(answersAfterMs - 50)
  expect(notify).not.toHaveBeenCalled()
  isCalendarAwaited = answersAfterMs === 2000
  findLikelyMeeting.mockReturnValue(demo)
  vi.advanceTimersByTime(50)
  expect(notify.mock.calls.map(([{ title }]) => title)).toEqual(['Demo for Acme'])
})

it.each<[what: string, change: () => void]>([
  ['the call is over', () => [1, 2].forEach(() => poll())],
  ['the user signs out', () => vi.mocked(getToken).mockReturnValue(undefined)],
  ['the user wants no prompts', () => [(isEnabled = false), poll('us.zoom.xos')]],
  ['the sources are stopped', () => prompts.stop()],
  ['a reminder takes its place', () => prompts.yieldPromptTo('m1')]
])('keeps a prompt that waits for another app’s to itself when %s', (_what, change) => {
  vi.mocked(resolveMeetingPromptStrategy).mockReturnValue({ delayMs: 650, detectedCompetitors: ['Zoom'] })
  poll('us.zoom.xos')
  vi.advanceTimersByTime(649)
  change()
  vi.advanceTimersByTime(MINUTE)
  expect(notify).not.toHaveBeenCalled()
})

it('says nothing of a call that began while nobody was signed in, and takes no notice of a monitor that cannot tell', () => {
  vi.mocked(getToken).mockReturnValue(undefined)
  poll('us.zoom.xos')
  vi.mocked(getToken).mockReturnValue('t1')
  for (const _ of [1, 2, 3])
    meetingDetectionService.emit('update', { pollAt: 0, processes: [], activeInputCount: 0, isApiSupported: false })
  poll('us.zoom.xos')
  expect(notify).not.toHaveBeenCalled()
})

it('stays quiet for the call into which the user went from its reminder', () => {
  prompts.suppressNextPrompt('m1')
  vi.advanceTimersByTime(2 * MINUTE)
  poll('us.zoom.xos')
  expect(notify).not.toHaveBeenCalled()
  for (const _ of [1, 2]) poll()

  // This one begins later, so only the calendar tells which it is.
  findLikelyMeeting.mockReturnValue(demo)
  prompts.suppressNextPrompt('m1')
  vi.advanceTimersByTime(3 * MINUTE)
  poll('us.zoom.xos')
  expect(notify).not.toHaveBeenCalled()
  for (const _ of [1, 2]) poll()
  poll('us.zoom.xos')
  expect(notify).toHaveBeenCalledOnce()
})

it('knows whose call it is', () => {
  findLikelyMeeting.mockImplementation((atMs) => (atMs === callStart ? demo : undefined))
  expect(prompts.isInCallFor(demo)).toBe(false)
  const callStart = Date.now()
  poll('us.zoom.xos')
  vi.advanceTimersByTime(MINUTE)
  expect([prompts.isInCallFor(demo), prompts.isInCallFor({ ...demo, meetingId: 'm2' })]).toEqual([true, false])
})
