/*
 * Drives the ending of a recording against a fake recorder, both through automatic stops and by
 * calling runFinalizationFlow directly. The fake logs what reaches it in app.done, so the tests
 * judge the order of saving, ending, summary request and renaming by comparing that list. Failures
 * are staged by swapping the fake's answers before the flow starts, and pass then lets the retries
 * and time limits run. The stores are read between those steps, since several rules concern what
 * holds while the flow is still under way.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { sendKeptEdits } from '../../notes/editing/send-kept-edits.ts'
import { useFinalizationStore } from '../state/finalization-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { isSummaryStale, useStaleSummaryStore } from '../summaries/stale-summary-store.ts'
import { isSummaryGenerationRequested, useSummaryGenerationStore } from '../summaries/summary-generation-store.ts'
import { FakeRecorder, noAnswer, pass } from '../testing/fake-recorder.tsx'
import { finishRecording } from './finish-recording.ts'
import { runFinalizationFlow } from './run-finalization-flow.ts'

vi.mock('../../notes/editing/send-kept-edits.ts', () => ({ sendKeptEdits: vi.fn() }))

/**
 * Has to equal DEFAULT_LOCAL_NOTE_TITLE: the flow renames a meeting only while it bears that
 * title, and sends it along as expected_current_title.
 */
const meetingTitle = 'Untitled meeting'
/**
 * The title 'Named' keeps the rename step out of these runs. The session id here counts only when
 * the recording store holds none for m1.
 */
const byHand = { meetingId: 'm1', meeting: { origin_platform: 'DESKTOP', title: 'Named' }, activeSessionId: 'from a stale answer' }

let app: FakeRecorder

beforeEach(async () => {
  app = new FakeRecorder()
  await app.openPage()
  app.record(meetingTitle)
})

const store = useRecordingStore.getState
const isRequested = () => isSummaryGenerationRequested(useSummaryGenerationStore.getState(), 'm1')

// An expired session has nothing left to end, so neither 'end' nor 'complete' is expected, yet the
// words are still saved and the meeting still gets its name.
it.each([
  ['silence', ['end', 'complete'], 'm1', 1, true],
  ['max_duration', ['end', 'complete'], null, 0, true],
  ['session_expired', [], 'm1', 1, false]
])('finishes the meeting after an automatic stop for %s', async (reason, steps, pausedMeetingId, noticeCount, isSummaryRequested) => {
  // The first attempt to save fails, so 'save Last words' at the head of the list shows that the
  // session waited for a later attempt.
  app.backend.attach.mockReturnValueOnce(answer(503, {}))
  app.say('Last words')
  app.end('onAutoStopped', { reason, meetingTitle })
  expect(useFinalizationStore.getState().finalizingMeetingIds).toEqual({ m1: true })
  await pass(2100)
  expect(app.done).toEqual(['save Last words', ...steps, 'rename Pricing'])
  expect(app.backend.rename).toHaveBeenCalledWith({ title: 'Pricing', expected_current_title: meetingTitle })
  expect(store()).toMatchObject({ status: 'idle', pausedMeetingId, quickSummary: 'About the price.', transcriptSegments: [] })
  expect(app.scheduleMeetingClosed).toHaveBeenCalledTimes(noticeCount)
  expect(isRequested()).toBe(isSummaryRequested)
  expect(useFinalizationStore.getState().finalizingMeetingIds).toEqual({})
})

// The rows hold functions because app doesn't exist yet when the table is built; beforeEach
// assigns it later.
it.each([
  ['nothing was said', () => {}, false],
  ['the backend refuses', () => app.backend.complete.mockReturnValue(answer(200, { success: false })), true],
  ['the backend never answers', () => app.backend.complete.mockImplementation(noAnswer), true]
])('waits for no summary when %s', async (_, arrange, isSpoken) => {
  arrange()
  if (isSpoken) app.say('Words')
  app.end('onAutoStopped', { reason: 'silence', meetingTitle })
  expect(isRequested()).toBe(true)
  await pass(60_100)
  expect(isRequested()).toBe(false)
  expect(useFinalizationStore.getState().finalizingMeetingIds).toEqual({})
})

it('asks for the summary once the note has what was typed before it had come, or after a moment', async () => {
  const record = { orgId: 'acme', ownerId: 'ann', draftId: 'words-ahead-m1', noteId: 'm1' }
  const listUnsent = vi.fn(async () => [record])
  Object.assign(window.desktopBridge, { noteDraft: { listUnsent } })
  // Once the words are taken, the next listing is empty. Later listings hold the record again,
  // which the second half of the test relies on.
  vi.mocked(sendKeptEdits).mockImplementationOnce(async () => {
    app.done.push('send words')
    listUnsent.mockResolvedValueOnce([])
    return 'taken'
  })
  const flow = runFinalizationFlow(byHand)
  await pass(1000)
  expect(app.done.slice(0, 3)).toEqual(['send words', 'end', 'complete'])
  await flow

  // Sending now never settles, so only a time limit can let the flow go on: nothing has happened
  // after 4 seconds, and the summary is asked for by 6.
  vi.mocked(sendKeptEdits).mockReturnValue(new Promise(() => {}))
  app.done.length = 0
  void runFinalizationFlow(byHand)
  await pass(4000)
  expect(app.done).toEqual([])
  await pass(2000)
  expect(app.done).toContain('complete')
})

it('stops a running recording, ends its own session, and leaves the next recording its transcript', async () => {
  // Quick intel takes a second, which leaves room for a new recording to start before the flow
  // clears the transcript. The changed activationSequence then protects 'More'.
  app.backend.quickIntel.mockReturnValue(new Promise((resolve) => setTimeout(resolve, 1000, answer(500, {}))))
  app.say('Words')
  const flow = runFinalizationFlow(byHand)
  await pass(10)
  app.record()
  app.say('More')
  await pass(1000)
  expect(await flow).toEqual({ hasTranscript: true })
  expect(app.done).toEqual(['save Words', 'end', 'complete', 'save More'])
  expect(store()).toMatchObject({
    status: 'synced',
    transcriptSegments: [{ text: 'More' }],
    quickSummary: expect.stringContaining('really short')
  })
})

it('calls a summary stale that was asked for without all that was said, until one has it all', async () => {
  const isStale = () => isSummaryStale(useStaleSummaryStore.getState(), 'm1', 'whenever it was written')
  // Saving fails for the whole 20 seconds, so the drain doesn't report 'drained' and the summary
  // is marked stale before it is requested.
  await app.backend.attach.withImplementation(
    () => answer(503, {}),
    async () => {
      app.say('Words')
      void runFinalizationFlow(byHand)
      await pass(20_000)
    }
  )
  expect(app.done).toEqual(['end', 'complete'])
  expect(isStale()).toBe(true)
  // What comes later is no part of it either.
  await pass(60_000)
  expect(app.done).toContain('save Words')
  expect(isStale()).toBe(true)
  // All speech is saved by now, but the refused request throws before expectWhole is reached, so
  // the mark stays. Only the next, accepted request removes it.
  app.backend.complete.mockReturnValueOnce(answer(503, {}))
  void runFinalizationFlow(byHand).catch(() => undefined)
  await pass(1)
  expect(isStale()).toBe(true)
  void runFinalizationFlow(byHand)
  await pass(1)
  expect(isStale()).toBe(false)
})

it('ends nothing while the microphone runs, nor in strict mode while speech is unsaved', async () => {
  app.main.stopRecording.mockResolvedValueOnce({ success: false, error: 'Not now' })
  await expect(runFinalizationFlow(byHand)).rejects.toThrow('Not now')
  app.backend.attach.mockReturnValue(answer(503, {}))
  app.say('Words')
  // Both run together because the flow rejects only as time passes; awaiting the expectation first
  // would leave nobody to move the time on.
  await Promise.all([
    expect(runFinalizationFlow({ ...byHand, requireCleanupSuccess: true })).rejects.toThrow('Recording is still saving. Please try again.'),
    pass(20_000)
  ])
  expect(app.done).toEqual([])
})

// Signing out merely saves and ends a running recording. Where finishing is already under way,
// 'finished' must also come after 'complete'.
it.each([
  ['a running recording', () => {}, []],
  ['a meeting that is being finished', () => app.end('onAutoStopped', { reason: 'silence', meetingTitle: 'Named' }), ['complete']]
])('lets a sign-out wait for %s', async (_, arrange, steps) => {
  app.backend.attach.mockReturnValueOnce(answer(503, {}))
  app.say('Words')
  arrange()
  void finishRecording().then(() => app.done.push('finished'))
  await pass(2100)
  expect(app.done).toEqual(['save Words', 'end', ...steps, 'finished'])
  expect(app.state.isRecording).toBe(false)
})
