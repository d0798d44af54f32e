/*
 * Drives the page with a fake recorder that plays the main process and the backend, and checks
 * what the user and the stores are left with. A test opens the page, sends events as the main
 * process would, lets time pass and then reads the recording store, the notices on screen or the
 * list of saved work. Unmounting and opening again plays a reload or a change of user. The
 * module-level stores outlive an unmount, so tests that need an empty recording store reset it
 * themselves.
 */
import { fireEvent, screen } from '@testing-library/react'
import { toast } from 'sonner'
import { beforeEach, expect, it, vi } from 'vitest'
import { NO_RECORDING } from '#shared/recording/recording-state.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { runFinalizationFlow } from '../ending/run-finalization-flow.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { useOwnRecordingsStore } from '../state/own-recordings-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { useIsBeingStopped } from '../state/recording-work-store.ts'
import { FakeRecorder, pass } from '../testing/fake-recorder.tsx'

/**
 * Made anew before each test. The void keeps the hook from returning it, as vitest takes a
 * returned function for a clean-up.
 */
let app: FakeRecorder
beforeEach(() => void (app = new FakeRecorder()))

/**
 * Reads the state at the moment of the call, so a result kept from before an event would be stale.
 */
const store = useRecordingStore.getState
/**
 * Titles of alerts and toasts in document order. Sonner keeps a dismissed toast in the page while
 * it fades out, so those marked as removed are left out.
 */
const notices = () =>
  [...document.querySelectorAll('[data-slot="alert-title"], [data-sonner-toast]:not([data-removed="true"]) [data-title]')].map(
    ({ textContent }) => textContent
  )

// The first getState rejects, so the page must not report ready until a later try has succeeded,
// here within 600 ms. Watermarks, quietness and the lost connection have to come from the restored
// state, since no event tells of them again.
it('takes over a running recording after a reload, though the first question fails, and hears of its errors', async () => {
  const sessionId = app.record()
  app.state = { ...app.state, epochWatermarks: { 's|0': 2 }, isTranscriptQuiet: true, isReconnecting: true }
  app.main.getState.mockRejectedValueOnce(new Error('Not now'))
  await app.openPage()
  expect(app.signalReady).not.toHaveBeenCalled()
  await pass(600)
  expect(store()).toMatchObject({ status: 'synced', meetingId: 'm1', sessionId, highestEpochSeen: { 's|0': 2 }, isTranscriptQuiet: true })
  expect([store().isReconnecting, notices()]).toEqual([true, ['Transcription has no connection']])
  expect(app.main.noteLocalSessionId.mock.calls).toEqual([[sessionId]])
  expect(app.signalReady).toHaveBeenCalledOnce()

  // An error that names another window is dropped before it touches the state. The same path with
  // the current window makes the recording fail.
  app.send('onError', { type: 'gateway-finalize-failed', message: 'Of an earlier one', windowId: 'earlier' })
  expect(store().status).toBe('synced')
  app.send('onError', { type: 'gateway-stream-failed', message: 'It broke', windowId: app.state.currentWindowId })
  await pass(1)
  expect(store().status).toBe('failed')
  expect(screen.queryByText('It broke')).not.toBeNull()
})

// With isOver set, the meeting is restored as processing and not as synced, so no page says that
// it still records.
it('takes what is written down of an earlier recording for no running one after a reload', async () => {
  app.record()
  app.state = { ...app.state, isOver: true }
  await app.openPage()
  expect(store()).toMatchObject({ status: 'processing', meetingId: 'm1' })
})

// The answer takes 8 seconds and holds the state from before the recording. The page reports ready
// at 5 seconds without it, the recording begins, and at 9 seconds the late answer has come and
// must have changed nothing.
it('listens after five seconds without an answer, and lets a late one wipe no recording', async () => {
  const before = app.state
  app.main.getState.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 8000, before)))
  await app.openPage()
  await pass(5000)
  expect(app.signalReady).toHaveBeenCalledOnce()
  app.record()
  await pass(4000)
  expect(store().status).toBe('synced')
})

// The store is set directly, without the start event that prepares a capture, so the one-second
// poll has to return early on its five ticks. The mock is cleared first because opening the page
// asks once by itself.
it('asks for no diagnostics of a recording that has not begun, though the page shows it already', async () => {
  const getDiagnostics = vi.spyOn(app.main, 'getDiagnostics')
  await app.openPage()
  getDiagnostics.mockClear()
  store().setRecordingStarted('expected', Date.now(), 'm1', 'calendar_event')
  await pass(5000)
  expect(getDiagnostics).not.toHaveBeenCalled()
})

// The recording store is reset but the own recordings are not, so m1 still counts as under way.
// The ending event has to mark it by its endedMeetingId, as the page no longer holds any recording
// with that window.
it('hears after a reload that a recording has ended meanwhile, and takes it for broken off no more', async () => {
  const { unmount } = await app.openPage()
  app.record()
  unmount()
  useRecordingStore.getState().reset()
  app.state = NO_RECORDING
  await app.openPage()
  expect(useOwnRecordingsStore.getState().byMeetingId.m1).toMatchObject({ hasEnded: false })
  app.send('onRecordingEnding', { windowId: 'w', endedMeetingId: 'm1' })
  expect(useOwnRecordingsStore.getState().byMeetingId.m1).toMatchObject({ hasEnded: true })
})

// The start event brings no session id, so the listener looks for an open session of this user.
// Once found, it must ask the saver again, or what was said before would stay unsaved.
it('finds the session of a recording that began without one, and saves what was said meanwhile', async () => {
  await app.openPage()
  app.openSession = { session_id: 'open', user_id: 'ann' }
  app.begin('m1', null)
  app.say('Early')
  await pass(1)
  expect(app.attached).toMatchObject([{ reference_id: 'open', text: 'Early' }])
  expect(app.main.noteLocalSessionId).toHaveBeenLastCalledWith('open')
})

// No open session can be found here. The error is set but the status stays at recording, since the
// capture itself goes on. After the end a session is started first, then the words are saved, then
// it is ended.
it('says when a recording has no session at all, and saves it after its end', async () => {
  await app.openPage()
  app.begin('m1', null)
  app.say('Early')
  await pass(10)
  expect(store()).toMatchObject({ status: 'recording', error: { type: 'session_sync' } })
  expect(screen.queryByText('The transcript is not being saved yet')).not.toBeNull()
  app.end('onRecordingEnded')
  await pass(1)
  expect(app.done).toEqual(['start', 'save Early', 'end'])
})

// The gap notice must still be there after a minute. An interruption with waitsFor null is one
// given up: it is kept out of the store's interruptions and shown as a notice, while
// pausedMeetingId keeps the meeting to resume. The end must also clear isReconnecting, which the
// second loss had set.
it('tells of a gap in the transcript and of an end that nobody asked for, and leads to where it is resumed', async () => {
  const { router } = await app.openPage()
  app.record()
  app.send('onRecordingReconnecting', { attempt: 1, maxAttempts: 3 })
  await pass(60_000)
  expect(screen.queryByText('Transcription has no connection')).not.toBeNull()
  app.send('onRecordingReconnected', { isWhole: true })
  await pass(1000)
  expect(notices()).toEqual(['Transcription is connected again'])
  app.send('onRecordingReconnecting', { attempt: 1, maxAttempts: 3 })
  app.end('onRecordingEnded')
  app.send('onInterruption', [{ meetingId: 'm1', waitsFor: null, recorded: 'text' }])
  await pass(60_000)
  expect(notices()).toEqual(['Recording interrupted'])
  expect(store()).toMatchObject({ status: 'idle', isReconnecting: false, pausedMeetingId: 'm1' })
  fireEvent.click(screen.getByRole('button', { name: 'View meeting' }))
  await pass(1)
  expect(router.state.location.pathname).toBe('/meetings/m1')
})

// An ending for another window counts as over at once, so the hook stays false. For the current
// window it stays true until the end event arrives, however long the last words take.
it('shows no recording that was stopped elsewhere, while its last words are still awaited', async () => {
  const { hook } = await app.openPage(() => useIsBeingStopped('m1'))
  app.record()
  app.send('onRecordingEnding', { windowId: 'earlier' })
  await pass(1)
  expect(hook.current).toBe(false)
  app.send('onRecordingEnding', { windowId: app.state.currentWindowId })
  await pass(60_000)
  expect(hook.current).toBe(true)
  app.send('onError', { type: 'gateway-finalize-failed', message: 'Some is missing.', windowId: app.state.currentWindowId })
  app.end('onRecordingEnded')
  await pass(60_000)
  expect(hook.current).toBe(false)
  expect(notices()).toEqual(['Failing to get transcript'])
})

// After the reload the page knows the recording just from the interruption. The empty list that
// follows the Stop sets off the end of the session left open. The first try to end it fails, so
// after 10 ms only the save is done, and the end follows within the next second.
it('ends the session of an interrupted recording that its user stops, as soon as the backend can be reached, also after a reload', async () => {
  const { unmount } = await app.openPage()
  app.record()
  app.say('Before')
  await pass(1000)
  app.end('onRecordingEnded')
  unmount()
  useRecordingStore.getState().reset()
  await app.openPage()
  app.send('onInterruption', [{ meetingId: 'm1', waitsFor: 'sign-in', recorded: 'text' }])
  await pass(1000)
  app.backend.end.mockReturnValueOnce(answer(0, {}, true))
  fireEvent.click(screen.getByRole('button', { name: 'Stop' }))
  app.send('onInterruption', [])
  await pass(10)
  expect([app.main.stopRecording.mock.calls, app.done]).toEqual([[['m1']], ['save Before']])
  await pass(1000)
  expect(app.done).toEqual(['save Before', 'end'])
})

// The connection was all that was lacking, so the words in between are kept and resuming must not
// warn of missing ones. The listener settles this as the resumption arrives, before the empty list
// of interruptions wipes the reason.
it('resumes an interrupted recording when the main process asks, tells of no failure, and saves each sentence once', async () => {
  await app.openPage()
  app.record()
  app.say('Before')
  app.end('onRecordingEnded')
  app.send('onInterruption', [{ meetingId: 'm1', waitsFor: 'connection', recorded: 'text' }])
  await pass(1000)
  expect(screen.queryByText('What is said is kept, and written down once the connection is back.')).not.toBeNull()
  dispatchEvent(new Event('online'))
  expect(app.reportOnline).toHaveBeenCalledOnce()

  // The refused first try starts a session and ends it again, which gives the second end in the
  // list. The two calls in a row lead to a single further start, so three requests make two
  // starts.
  const resume = () => app.send('onResume', { meetingId: 'm1', meetingTitle: 'Demo', mode: 'adhoc' })
  app.main.startRecording.mockResolvedValueOnce({ success: false, error: 'Not yet' })
  resume()
  await pass(1000)
  expect(notices()).toEqual(['Recording interrupted'])
  resume()
  resume()
  app.send('onInterruption', [])
  await pass(1000)
  app.say('After')
  await pass(1000)
  expect(app.done).toEqual(['save Before', 'end', 'start', 'end', 'start', 'save After'])
  expect(store()).toMatchObject({ status: 'synced', meetingId: 'm1', meetingTitle: 'Demo', interruptions: [] })
  expect(notices()).toEqual([])
  app.end('onRecordingEnded')
  await pass(1000)
  expect(notices()).toEqual([])
})

// Both ways have to reach the main process, hence the second call. Flow and time run side by side,
// since awaiting the flow first would hold back the time it may need.
it('gives an interrupted recording up when its user stops it or finishes the meeting', async () => {
  await app.openPage()
  app.record()
  app.end('onRecordingEnded')
  app.send('onInterruption', [{ meetingId: 'm1', waitsFor: 'microphone' }])
  await pass(1000)
  fireEvent.click(screen.getByRole('button', { name: 'Stop' }))
  await pass(1000)
  expect(app.main.stopRecording).toHaveBeenCalledOnce()
  await Promise.all([runFinalizationFlow({ meetingId: 'm1', meeting: null, activeSessionId: null }), pass(1000)])
  expect(app.main.stopRecording).toHaveBeenCalledTimes(2)
})

// The words are kept but their recording is over, so this entry is not followed as a recording
// under way.
it('says that the words for a new note wait for its user when no meeting comes of it', async () => {
  await app.openPage()
  app.send('onInterruption', [{ meetingId: 'new-note-1', recorded: 'nothing', waitsFor: 'meeting', isOver: true }])
  await pass(3000)
  expect(screen.queryByText('It is written down once you start a meeting from its note.')).not.toBeNull()
})

// The interruption is in the store throughout, and only the notice is held back. Leaving the page
// has to bring it up without a new event.
it('leaves it to the page of a new note to say that it is not recorded, while that is open', async () => {
  const { router } = await app.openPage()
  const note = { meetingId: 'new-note-1', waitsFor: 'connection', recorded: 'nothing' }
  await router.navigate({ to: '/meetings/$meetingId', params: { meetingId: note.meetingId } })
  app.send('onInterruption', [note])
  await pass(1000)
  expect([store().interruptions, notices()]).toEqual([[note], []])
  await router.navigate({ to: '/' })
  await pass(1000)
  expect(notices()).toEqual(['The recording has no connection yet'])
})

// The end comes while no page listens, so the paused meeting has to be found from what was kept.
// Opened as another user, the page must show neither the meeting nor its words.
it('keeps a paused meeting for its user’s return, and shows the next user nothing of it', async () => {
  const first = await app.openPage()
  app.record()
  app.say('Confidential')
  first.unmount()
  app.end('onRecordingEnded')
  app.outbox = []
  const again = await app.openPage()
  expect(store()).toMatchObject({ status: 'idle', pausedMeetingId: 'm1' })
  again.unmount()
  await app.openPage(undefined, 'ben')
  expect(store()).toMatchObject({ pausedMeetingId: null, transcriptSegments: [] })
})

// The notice needs a start under way for a meeting other than the ended one, here m2 against m1.
// The event has no title, so it comes from the recording still held. After the unmount sonner's
// own list is read, as the page is gone by then.
it('names a recording that the next one has ended, but not to the next user', async () => {
  const page = await app.openPage()
  app.record('Prices')
  useActiveRecordingStore.getState().setStarting({ meetingId: 'm2', startedAt: 0, action: 'start' })
  app.send('onRecordingEnding', { windowId: 'w', endedMeetingId: 'm1' })
  await pass(1)
  expect(notices()).toEqual(['Recording ended: Prices'])
  page.unmount()
  expect(toast.getToasts()).toEqual([])
})
