/*
 * These tests press the page's real recording hooks while a fake recorder stands in for the main
 * process and the backend. Most checks compare the recorder's log of saves, session starts and
 * session ends, because the order of these is what a start or stop must get right. The stores and
 * the visible notices are then checked for what the user would see. Time moves through the pass
 * helper, so a test can act while a start is still under way.
 */
import { screen } from '@testing-library/react'
import { beforeEach, expect, it } from 'vitest'
import { START_WITHDRAWN_MESSAGE } from '#shared/recording/recording-state.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { finishRecording } from '../ending/finish-recording.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { FakeRecorder, noAnswer, pass } from '../testing/fake-recorder.tsx'
import { useIsRecordingBusy } from '../use-is-recording-busy.ts'
import { useAdhocRecordingState } from './use-adhoc-recording-state.ts'
import { useCreateAdhocMeeting } from './use-create-adhoc-meeting.ts'
import { useStartCalendarEventRecording } from './use-start-calendar-event-recording.ts'

/**
 * One component holds all the hooks, so that they share a page as in the app. Resume, stop and the
 * state are bound to m1.
 */
const useControls = () => ({
  ...useStartCalendarEventRecording(),
  ...useAdhocRecordingState('m1'),
  ...useCreateAdhocMeeting(),
  isBusy: useIsRecordingBusy()
})

let app: FakeRecorder
let controls: { current: ReturnType<typeof useControls> }

beforeEach(async () => {
  app = new FakeRecorder()
  controls = (await app.openPage(useControls)).hook
})

/**
 * The meeting id matters only for "start". The action is not awaited: after 10 ms it may still be
 * running, which lets a test press again in the midst of it.
 */
async function press(button: 'start' | 'resume' | 'stop', meetingId = 'm1') {
  const { startRecordingAndNavigate, startRecording, stopRecording } = controls.current
  void { start: () => startRecordingAndNavigate(meetingId, 'Demo', 'dock'), resume: startRecording, stop: stopRecording }[button]()
  await pass(10)
}

const store = useRecordingStore.getState
/**
 * Toasts marked as removed can still be in the document, so they are left out. Title and
 * description run together in the text, as in "Failed to start recordingNo microphone".
 */
const notices = () =>
  [...document.querySelectorAll('[data-slot="alert"], [data-sonner-toast]:not([data-removed="true"])')].map(
    ({ textContent }) => textContent
  )

it.each(['start', 'resume'] as const)(
  '%s ends a stale session after its last words; stop ends the new one after its own',
  async (button) => {
    app.record()
    // The first attempt to save "Old" fails, so the sentence is still unsaved when its recording
    // ends and the next start has to save it before it ends the old session.
    app.backend.attach.mockReturnValueOnce(answer(503, {}))
    app.say('Old')
    app.end('onRecordingEnded')
    await press(button)
    expect(controls.current.isBusy).toBe(true)
    await pass(2000)
    expect(store()).toMatchObject({ status: 'synced', meetingId: 'm1', sessionId: app.openSession?.session_id })
    expect(useActiveRecordingStore.getState().status).toBe('recording')
    expect(controls.current.state).toBe('recording')

    app.backend.attach.mockReturnValueOnce(answer(503, {}))
    app.say('New')
    await press('stop')
    await pass(2000)
    // The first "end" belongs to the stale session and must come before "start", as the backend
    // refuses a second open session. Each save precedes the end of its own session.
    expect(app.done).toEqual(['save Old', 'end', 'start', 'save New', 'end'])
    expect(store()).toMatchObject({ status: 'idle', pausedMeetingId: 'm1' })
    expect(controls.current).toMatchObject({ state: 'off', isBusy: false })
    expect(notices()).toEqual([])
  }
)

it.each(['start', 'resume'] as const)('a refused %s leaves no session and nothing to resume', async (button) => {
  // The session is opened before the main process is asked to record, so this refusal leaves an
  // open session that the start has to end.
  app.main.startRecording.mockResolvedValueOnce({ success: false, error: 'No microphone' })
  await press(button)
  expect(app.done).toEqual(['start', 'end'])
  expect(store()).toMatchObject({ status: 'idle', pausedMeetingId: null })
  expect(useActiveRecordingStore.getState().status).toBe('none')
  // The press has the meeting heard once, and withdrawing it calls that off once.
  expect([app.main.hearAhead.mock.calls, app.main.stopRecording.mock.calls]).toEqual([
    [[expect.objectContaining({ meetingId: 'm1' })]],
    [['m1']]
  ])
  expect(notices()).toEqual(['Failed to start recordingNo microphone'])
})

it('leaves a silent backend to the main process, and names a conflict', async () => {
  // The first start gets no answer, the resume gets the conflict, and the last start falls back to
  // the fake's usual answer.
  app.backend.start.mockImplementationOnce(noAnswer).mockReturnValueOnce(answer(409, { body: { error_response_type: 'CONFLICT' } }))
  await press('start')
  // Long enough for the start to give up on the silent request and count it as a connection
  // failure, which is left to the main process without a notice.
  await pass(31_000)
  expect(app.main.startLater).toHaveBeenCalledWith({ meetingId: 'm1', lacked: 'connection' })
  expect(notices()).toEqual([])
  await press('resume')
  expect(screen.queryByText('Active session exists')).not.toBeNull()
  await press('start')
  expect(store().status).toBe('synced')
})

it('ends a start without a word when the user stops it', async () => {
  // The answer takes 15 ms. The stop is pressed after 10 ms, so it arrives while the main process
  // is still starting.
  app.main.startRecording.mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(resolve, 15, { success: false, error: START_WITHDRAWN_MESSAGE }))
  )
  await press('start')
  await press('stop')
  expect(app.done).toEqual(['start', 'end'])
  expect(store()).toMatchObject({ status: 'idle', pausedMeetingId: null })
  expect(controls.current.isBusy).toBe(false)
  expect(notices()).toEqual([])
})

it('keeps the recording and its session when the stop is refused', async () => {
  await press('resume')
  app.main.stopRecording.mockResolvedValueOnce({ success: false, error: 'Not now' })
  await press('stop')
  // No "end" may appear: the recording goes on and still needs its session.
  expect(app.done).toEqual(['start'])
  expect(controls.current.state).toBe('recording')
  expect(notices()).toEqual(['Failed to stop recordingNot now'])
})

it('makes another meeting wait, also during a reconnect, and leaves the running one alone', async () => {
  // Both starts are for m1. The second joins the one under way, so that the log shows a single
  // "start" at the end.
  await Promise.all([controls.current.startRecording(), press('start')])
  app.send('onRecordingReconnecting', { attempt: 2, maxAttempts: 3 })
  await press('start')
  expect(useRecordingReplacementStore.getState().pending).toBeNull()
  await press('start', 'm2')
  await press('start', 'm3')
  // Only one start can wait, and the newest wish wins: m3 has taken the place of m2.
  expect(useRecordingReplacementStore.getState().pending).toMatchObject({ targetMeetingId: 'm3', activeMeetingId: 'm1' })
  expect(app.done).toEqual(['start'])
})

it('makes a start wait for the end of another meeting’s start', async () => {
  // The start of m1 never gets its session, so m2 finds a start in its way rather than a
  // recording.
  app.backend.start.mockImplementationOnce(noAnswer)
  await press('resume')
  await press('start', 'm2')
  expect(useRecordingReplacementStore.getState().pending).toMatchObject({ targetMeetingId: 'm2', activeMeetingId: 'm1' })
  expect(app.backend.start).toHaveBeenCalledOnce()
})

it('lets a slow start overwrite no recording that began meanwhile', async () => {
  // The usual implementation is fetched before it is overridden, so that the late answer is still
  // a normal one.
  const open = app.backend.start.getMockImplementation()!
  app.backend.start.mockImplementationOnce(() => new Promise((resolve) => setTimeout(() => resolve(open()), 1000)))
  await press('start', 'm2')
  app.begin('m1', 'running')
  // With the 10 ms of the press this makes 1010 ms, just past the delayed answer for m2.
  await pass(1000)
  expect(store()).toMatchObject({ status: 'synced', meetingId: 'm1', sessionId: 'running' })
  // Both entries are of m2: its session opened too late to be used and is ended, while m1 keeps
  // "running".
  expect(app.done).toEqual(['start', 'end'])
})

it('leaves no session behind a sign-out that came in the midst of a start', async () => {
  app.main.startRecording.mockResolvedValueOnce({ success: false, error: START_WITHDRAWN_MESSAGE })
  const open = app.backend.start.getMockImplementation()!
  app.backend.start.mockImplementationOnce(() => new Promise((resolve) => setTimeout(() => resolve(open()), 1000)))
  await press('resume')
  // Not awaited, since it can only settle once time passes. Its entry in the log shows that it
  // waits until the late session has been ended.
  void finishRecording().then(() => app.done.push('finished'))
  await pass(1000)
  expect(app.done).toEqual(['start', 'end', 'finished'])
})

it('a new note gets what was typed for one that did not come, and says so', async () => {
  app.record()
  const pressNewNote = () => controls.current.createAndNavigate()
  await pressNewNote()
  // Kept to check later that the same field, with its text, serves the next note.
  const field = document.activeElement as HTMLTextAreaElement
  field.value = 'Prices'
  // Dropping the waiting start means that the first note never comes, while its text stays in the
  // field.
  useRecordingReplacementStore.getState().cancel()
  field.blur()
  expect(notices()).toEqual([])
  await pressNewNote()
  expect(document.activeElement).toBe(field)
  // The recording is still being switched.
  field.blur()
  await pressNewNote()
  expect(document.activeElement).toBe(field)
  await pass()
  // The notice appears only once the note has come, and once in spite of the repeated presses.
  expect(notices()).toEqual([expect.stringContaining('What you typed before comes into this note')])
})
