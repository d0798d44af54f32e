/*
 * Sends recording events through a plain emitter to one shared adapter and checks which notices it
 * raises and which ids it takes back. `notify` and `dismissById` are mocks, and the ids expected
 * in `dismissById` are read from the notices that `notify` received. The adapter is stopped and
 * started again before each case, so listeners do not pile up. Cases that depend on time use fake
 * timers and return to real ones before they compare.
 */
import { EventEmitter } from 'node:events'
import { beforeEach, expect, it, vi } from 'vitest'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { MeetingClosedNotifierImpl } from './meeting-closed-notifier.ts'
import { NotificationGate } from './notification-gate.ts'
import { RecordingEventsAdapter, type RecordingEventsAdapterParts } from './recording-events-adapter.ts'

const call = { windowId: 'w1', meetingId: 'm1', meetingTitle: 'Demo' }
const unplugged = { ...call, lacked: 'microphone' }
const recording = new EventEmitter()
const notify = vi.fn<(notice: NotificationRecord) => void>()
const dismissById = vi.fn()
const warnings = new RecordingEventsAdapter({
  recording: recording as unknown as RecordingEventsAdapterParts['recording'],
  notify,
  // Calls of `dismiss` are not recorded, so no case here can check them.
  dismiss: () => {},
  dismissById,
  meetingClosed: new MeetingClosedNotifierImpl({ notify, dismissById, recordings: { heard: undefined } })
})

beforeEach(() => {
  // Stopping comes before the mocks are cleared, so that calls it may cause do not count in the
  // next case. It also runs before the very first start, so `stop` has to cope with an adapter
  // that is not running.
  warnings.stop()
  vi.clearAllMocks()
  warnings.start()
})

it('tells of the limit and of interruptions, and no kind hides another', () => {
  vi.useFakeTimers()
  recording.emit('recording:max-duration-warning', call)
  recording.emit('recording:reconnect-failed', unplugged)
  // Five events follow one another but four notices are expected: the stop for silence raises none
  // here.
  recording.emit('recording:auto-stopped', { ...call, reason: 'silence' })
  recording.emit('recording:auto-stopped', { ...call, reason: 'max_duration' })
  // The user has taken the meeting up again, and it breaks off once more.
  vi.advanceTimersByTime(60_000)
  recording.emit('recording:reconnect-failed', unplugged)
  vi.useRealTimers()
  const notices = notify.mock.calls.map(([notice]) => notice)
  expect(notices).toMatchObject([
    { analyticsKind: 'max_limit_warning', actions: [] },
    { analyticsKind: 'recording_interrupted', actions: [{ target: '/meetings/m1', params: { meetingId: 'm1', meetingTitle: 'Demo' } }] },
    { analyticsKind: 'max_limit', actions: [{ id: 'view_meeting' }] },
    { analyticsKind: 'recording_interrupted', isOnPage: true }
  ])
  // Both interruptions concern the same meeting, yet their keys must differ, or the gate could
  // take the second for a repeat.
  expect(new Set(notices.map(({ dedupKey }) => dedupKey)).size).toBe(4)
})

it('says until the next one begins why a recording has ended by itself that could not be written down yet, if its microphone was open', () => {
  vi.useFakeTimers()
  const end = { meetingId: 'm1', meetingTitle: 'Demo', reason: 'silence', wasHeard: true }
  // Four ends, two notices: a stop by the user and an end whose microphone was not open are passed
  // over.
  for (const change of [{}, { reason: 'max_duration' }, { reason: 'stop' }, { wasHeard: false }])
    recording.emit('recording:unwanted', { ...end, ...change })
  // The notice about silence is expected second although its event came first: it is raised from a
  // deferred callback, which this lets run.
  vi.advanceTimersByTime(0)
  vi.useRealTimers()
  expect(notify.mock.calls).toMatchObject([
    [{ title: 'Recording interrupted', body: "You've reached the four-hour recording limit" }],
    [{ title: 'No audio for 15 minutes', body: expect.stringMatching('What was said is kept') as string }]
  ])
  // One that is over is only written down.
  recording.emit('recording:started', { windowId: 'w2', isOver: true })
  expect(dismissById).not.toHaveBeenCalled()
  recording.emit('recording-service:heard')
  // Just the notice about silence is taken back; the one about the limit stays.
  expect(dismissById.mock.calls).toEqual([[notify.mock.lastCall![0].id]])
})

it.each(['recording:ending', 'recording:unwanted'])('warns of the limit only as long as there is a recording, until %s', (end) => {
  recording.emit('recording:max-duration-warning', call)
  // The reason "stop" keeps "recording:unwanted" from raising a notice of its own, so the last
  // call is still the warning.
  recording.emit(end, { ...call, reason: 'stop' })
  expect(dismissById.mock.calls).toEqual([[notify.mock.lastCall![0].id]])
})

it('has no meeting to show where there is none', () => {
  recording.emit('recording:auto-stopped', { windowId: 'w1', meetingId: null, meetingTitle: null, reason: 'max_duration' })
  const [notice] = notify.mock.lastCall!
  expect(notice).toMatchObject({ id: expect.stringMatching(/^recording-auto-stopped-unknown-\d+$/) as string, actions: [] })
  // The key itself has to be absent; one that holds undefined would fail here.
  expect(notice).not.toHaveProperty('entityId')
})

it('takes the warning of silence back once somebody speaks', () => {
  // Sound without an earlier warning must take nothing back.
  recording.emit('recording:quiet-changed', { windowId: 'w1', isQuiet: false })
  recording.emit('recording:quiet-changed', { windowId: 'w1', isQuiet: true })
  recording.emit('recording:quiet-warning', call)
  expect(notify.mock.lastCall![0]).toMatchObject({ isOnPage: true })
  expect(dismissById).not.toHaveBeenCalled()
  recording.emit('recording:quiet-changed', { windowId: 'w1', isQuiet: false })
  // A repeated report of sound must not dismiss the same notice again, which the exact list of
  // calls below proves.
  recording.emit('recording:quiet-changed', { windowId: 'w1', isQuiet: false })
  expect(dismissById.mock.calls).toEqual([[notify.mock.lastCall![0].id]])
})

it('tells only once in a while of a connection that comes and goes, and each time of a microphone that is out', () => {
  const told: string[] = []
  const gate = new NotificationGate(({ title }) => told.push(title))
  vi.useFakeTimers()
  // The events are a minute apart. The connection is told at 0 and held back by the gate two
  // minutes later; the microphone is told at one minute and again at three.
  for (const lacked of ['connection', 'microphone', 'connection', 'microphone']) {
    recording.emit('recording:reconnect-failed', { ...call, lacked })
    gate.admit(notify.mock.lastCall![0])
    vi.advanceTimersByTime(60_000)
  }
  vi.useRealTimers()
  expect(told).toEqual(['Recording offline', 'Recording interrupted', 'Recording interrupted'])
})

it('takes the word of an interruption back when the user has stopped what was to go on', () => {
  recording.emit('recording:reconnect-failed', unplugged)
  // An end that names a window leaves the notice standing; the one with null takes it back.
  recording.emit('recording:ended', { windowId: 'w1' })
  expect(dismissById).not.toHaveBeenCalled()
  recording.emit('recording:ended', { windowId: null })
  expect(dismissById.mock.calls).toEqual([[notify.mock.lastCall![0].id]])
})

it('takes the word of an interruption back when it records again, or another recording does', () => {
  recording.emit('recording:reconnect-failed', { ...call, lacked: 'connection' })
  recording.emit('recording:reconnect-failed', { ...call, lacked: 'sign-in' })
  recording.emit('recording:ended', { windowId: 'w1' })
  recording.emit('recording:started', { windowId: 'w2' })
  // Compares the whole lists, so each of the two notices must be taken back once, in the order of
  // their raising.
  expect(dismissById.mock.calls).toEqual(notify.mock.calls.map(([{ id }]) => [id]))
})

it.each(['reconnected', 'ending'])('says that a recording has no connection until %s', (event) => {
  recording.emit('recording:reconnect-failed', { ...call, lacked: 'connection' })
  const [notice] = notify.mock.lastCall!
  expect(notice.title).toBe('Recording offline')
  recording.emit(`recording:${event}`, call)
  expect(dismissById.mock.calls).toEqual([[notice.id]])
})

it('says that words are missing, but leaves a failed start to the page', () => {
  // This kind of error raises no notice, unlike the one below, whose message becomes the body.
  recording.emit('recording:error', { type: 'recording-start-failed', message: 'No microphone' })
  expect(notify).not.toHaveBeenCalled()
  recording.emit('recording:error', { type: 'gateway-finalize-failed', message: 'Some is missing.', windowId: 'w1' })
  expect(notify.mock.lastCall![0]).toMatchObject({ body: 'Some is missing.', isOnPage: true })
})

it('hears nothing once it is stopped', () => {
  warnings.stop()
  // The emitter lists each event that still has a listener, so a single forgotten one would show
  // up here by name.
  expect(recording.eventNames()).toEqual([])
})
