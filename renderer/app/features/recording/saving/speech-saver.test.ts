/*
 * Runs the saving of speech from end to end against a fake recorder, backend and main process,
 * with time moved on by hand. A test says sentences, lets requests fail or hang, moves the clock
 * past the retry delay of 2 s, the request limit of 10 s or the asking again after 60 s, and then
 * looks at three things: what the backend got, what is still in the outbox and what the user is
 * told. The exact waits depend on those constants, so changing one of them there means
 * recalculating the times here.
 */
import { act, screen, within } from '@testing-library/react'
import { beforeEach, expect, it } from 'vitest'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { wait } from '../../../base/time/wait.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { transcriptionDiagnostics } from '../telemetry/transcription-diagnostics.ts'
import { FakeRecorder, noAnswer, pass } from '../testing/fake-recorder.tsx'
import { useIsRecordingBusy } from '../use-is-recording-busy.ts'
import { runAdhocStopFlow } from '../ending/run-adhoc-stop-flow.ts'
import { discardUnsavedSpeech, drainFinalPersistence } from './unsaved-speech.ts'

const NOT_SAVED_YET = 'Part of the transcript is not saved yet'

let app: FakeRecorder
beforeEach(() => void (app = new FakeRecorder()))

/**
 * Lists saves in the order of their arrival, each with its number, so a late sentence shows up as
 * "2 Two" before "1 One".
 */
const saved = () => app.attached.map(({ text, live_metadata }) => `${live_metadata.seq} ${text}`)
/**
 * Queues one-off answers, which are used up in order before the usual one applies. Calls can be
 * combined to give successive requests different failures.
 */
function failNext(count: number, status = 503) {
  for (let each = 0; each < count; each++) app.backend.attach.mockReturnValueOnce(answer(status, {}))
}

it('saves finals in their order, through a failure and a request that never answers, and acknowledges them', async () => {
  await app.openPage()
  const session = app.record()
  // A proxy's page is no yes.
  app.backend.attach.mockReturnValueOnce(answer(200, '<html>Sign in to the network</html>'))
  app.backend.attach.mockImplementationOnce(noAnswer)
  app.say('One')
  app.say('Two')
  // The proxy's page costs a wait of 2 s, the silent request 10 s until its limit and another 2 s:
  // One gets through at 14 s. Two waits behind it in the queue, so nothing is saved at 13.9 s and
  // both are at 14.1 s.
  await pass(13_900)
  expect(saved()).toEqual([])
  await pass(200)
  expect(saved()).toEqual(['1 One', '2 Two'])
  // The segment id keeps the raw times, while start and end are rounded to whole milliseconds:
  // 1500.6 becomes 1501.
  expect(app.attached[0]).toEqual({
    reference_id: session,
    reference_id_type: 'local',
    text: 'One',
    speaker: 'Speaker 2',
    language: 'en',
    live_metadata: { segment_id: '1:1000.4:1500.6', speaker_role: 'customer', start_ms: 1000, end_ms: 1501, seq: 1 }
  })
  expect(app.main.notifyTranscriptPersisted.mock.calls.map(([{ endMs }]) => endMs)).toEqual([1501, 2501])
})

it.each([
  ['after a minute', () => pass(60_000)],
  ['when it comes online', () => dispatchEvent(new Event('online'))],
  ['before a session ends', () => void drainFinalPersistence('m1')]
])('asks %s for what it gave up, which keeps its number', async (_, occasion) => {
  await app.openPage()
  app.record()
  // The first try and three retries use up the four failures. With 2 s before each retry, One is
  // dropped after 6 s, and then Two has its turn.
  failNext(4)
  app.say('One')
  app.say('Two')
  await pass(6100)
  expect(saved()).toEqual(['2 Two'])
  expect(screen.queryByText(NOT_SAVED_YET)).not.toBeNull()

  await occasion()
  await pass(1)
  expect(saved()).toEqual(['2 Two', '1 One'])
  expect(app.outbox).toEqual([])
  expect(useRecordingStore.getState().transcriptSegments).toHaveLength(2)
  // Saves are counted by window key, so One, though asked for twice, counts once.
  expect(transcriptionDiagnostics.telemetrySafeSummary()).toMatchObject({ enqueued: 2, attached: 2, backlog: 0 })
})

it('has neither live sentences nor a stop wait for those that the backend never takes', async () => {
  await app.openPage()
  const attach = app.backend.attach.getMockImplementation()!
  app.backend.attach.mockImplementation((body) => (body.text.startsWith('Bad') ? answer(500, {}) : attach(body)))
  const left = { windowId: 'earlier', meetingId: 'm1', sessionId: 'crashed', isAbandoned: true }
  // These belong to another window and so have a queue of their own. That is why One is saved
  // within 100 ms while they are still failing.
  for (let count = 0; count < 15; count++) app.say(`Bad ${count}`, left)
  const sessionId = app.record()
  app.say('One')
  await pass(100)
  expect(saved()).toEqual(['1 One'])

  // In its own recording such a sentence holds up the next ones only while it is new.
  app.say('Bad, too')
  await pass(6100)
  // Each round asks for "Bad, too" again, but as it has failed before it gets a single try without
  // waiting. "More" is therefore through within 100 ms, not after 6 s.
  for (let minute = 0; minute < 3; minute++) {
    app.say('More')
    await pass(100)
    expect(saved()).toHaveLength(minute + 2)
    await pass(59_900)
  }
  void runAdhocStopFlow({ meetingId: 'm1', sessionId, onStopped: () => app.done.push('stopped') })
  await pass(100)
  expect(app.done.slice(-2)).toEqual(['end', 'stopped'])
  // The 15 from the crash and "Bad, too" were never acknowledged, so the main process still has
  // them.
  expect(app.outbox).toHaveLength(16)
})

it('leaves it to the notice of an interrupted recording to say that the connection is down', async () => {
  await app.openPage()
  app.record()
  failNext(8)
  app.say('One')
  const interruption = { meetingId: 'm1', waitsFor: 'connection' as const, recorded: 'text' }
  app.send('onInterruption', [interruption])
  await pass(6100)
  expect(screen.queryByText(NOT_SAVED_YET)).toBeNull()
  app.send('onInterruption', [{ ...interruption, waitsFor: null }])
  // One was given up at 6 s and is asked for again a minute later. Being offline did not count as
  // having told the user, so this next failure brings up the notice.
  await pass(66_100)
  expect(screen.queryByText(NOT_SAVED_YET)).not.toBeNull()
})

it('keeps what the backend refuses, says how much of which meeting waits, and saves it when that has passed', async () => {
  const { hook } = await app.openPage(useIsRecordingBusy)
  app.record()
  failNext(1, 403)
  failNext(1, 413)
  failNext(1, 429)
  for (const text of ['One', 'Two', 'Three']) app.say(text)
  // 403 and 413 are refusals and are not tried again in this round. 429 is retried after 2 s,
  // which saves Three.
  await pass(2100)
  expect(saved()).toEqual(['3 Three'])
  expect(screen.queryByText('2 sentences of “Demo” are waiting.')).not.toBeNull()
  expect(screen.queryByText(/^The server does not accept it at the moment\. It is safe on this computer/)).not.toBeNull()

  app.end('onRecordingEnded')
  failNext(4, 403)
  await pass(10)
  expect(await drainFinalPersistence('m1')).toBe('refused')
  // Refused sentences keep nobody busy, although they are still unsaved.
  expect(hook.current).toBe(false)
  await pass(60_000)
  expect(saved()).toEqual(['3 Three', '1 One', '2 Two'])
  expect(app.outbox).toEqual([])
  expect(screen.queryByText(/waiting/)).toBeNull()
})

it('shows and saves a sentence that names no window, once, however often it comes', async () => {
  await app.openPage()
  app.record()
  failNext(1)
  app.say('One', { isWindowless: true })
  app.signalReady()
  // This partial is a copy of the final's segment with another text. It has to show as the partial
  // without replacing the finished sentence.
  app.send('onRealtimeTranscript', { segment: { ...app.outbox[0]!.segment, text: 'Tw' }, isPartial: true })
  await pass(2100)
  // Without a window the segment's own id is sent. The role is customer, since it is unknown only
  // for a window whose track is null.
  expect(app.attached).toMatchObject([{ live_metadata: { segment_id: 'One', speaker_role: 'customer', seq: 1 } }])
  expect(app.outbox).toEqual([])
  expect(useRecordingStore.getState()).toMatchObject({ transcriptSegments: [{ text: 'One' }], partialSegment: { text: 'Tw' } })
})

it('lets its user give up what the backend has refused for more than 30 days, and nothing sooner', async () => {
  await app.openPage()
  // The recording turns 30 days old 30 s from now: too young at the first look, old enough after
  // the next minute.
  const startedAt = Date.now() + 30_000 - 30 * 24 * 60 * 60_000
  const isOffered = () => screen.queryByRole('button', { name: 'Discard' }) !== null
  app.backend.attach.mockReturnValue(answer(413, {}))
  app.say('Left', { windowId: 'earlier', meetingId: 'm1', sessionId: 's', startedAt, isAbandoned: true })
  await pass(10)
  expect(isOffered()).toBe(false)
  await pass(60_000)
  expect(isOffered()).toBe(true)
  act(() => screen.getByRole('button', { name: 'Discard' }).click())
  // The first click opens a dialog, and the one in there confirms.
  act(() => within(screen.getByRole('alertdialog')).getByRole('button', { name: 'Discard' }).click())
  expect(app.outbox).toEqual([])
})

it('promises no safety for what the disk did not take', async () => {
  await app.openPage()
  app.record()
  failNext(4)
  app.say('One', { isOnDisk: false })
  await pass(6100)
  expect(screen.queryByText(/^This computer could not store all of it/)).not.toBeNull()
  expect(screen.queryByText(/safe/)).toBeNull()
})

it('goes on in a new session, with numbers and times of its own, when the backend has lost the one of the recording', async () => {
  await app.openPage()
  const lost = app.record()
  app.say('Before')
  await pass(1)
  const attach = app.backend.attach.getMockImplementation()!
  app.backend.attach.mockImplementation((body) => (body.reference_id === lost ? answer(404, {}) : attach(body)))
  // With no open session to find, the replacement has to start one.
  app.openSession = null
  for (const text of ['One', 'Two']) app.say(text)
  // Moving to another session uses up no retry and has no delay, so a single millisecond is enough
  // for both sentences.
  await pass(1)
  const found = app.openSession!.session_id
  expect(app.attached.slice(1).map(({ reference_id }) => reference_id)).toEqual([found, found])
  expect(saved()).toEqual(['1 Before', '1 One', '2 Two'])
  expect(app.main.noteLocalSessionId).toHaveBeenCalledWith(found, lost)
  app.say('Three')
  // After a reload the page has this from the main process.
  app.say('Four', { sessionId: found, sessionBeganMs: 3000 })
  await pass(1)
  const times = app.attached.slice(1).map(({ live_metadata }) => [live_metadata.start_ms, live_metadata.end_ms])
  // The new session began at 3000 ms. Two, said at about 3000, is shifted by 0.999 of its own
  // start and lands at 3; Three, at about 4000, loses the full 3000 and lands at 1000.
  expect(times.map(([start]) => start)).toEqual([2, 3, 1000, 2000])
  expect(times.map(([start, end]) => end! - start!)).toEqual([500, 500, 501, 501])

  // A flow that has read the session before ends the one that took its place.
  void runAdhocStopFlow({ meetingId: 'm1', sessionId: lost, onStopped: () => app.done.push('stopped') })
  await pass(1)
  expect(app.done).toEqual(['save Before', 'start', 'save One', 'save Two', 'save Three', 'save Four', 'end', 'stopped'])
})

it('dates sentences from the opening of their session, and keeps the order of those that were said before', async () => {
  await app.openPage()
  app.record()
  for (const startTime of [9000, 4000, 31_500]) app.say(`At ${startTime}`, { startTime, sessionBeganMs: 30_000 })
  await pass(1)
  // 9000 and 4000 lie before the opening at 30000, so they shrink to a thousandth, 9 and 4. 31500
  // lies after it and becomes 1500.
  expect(app.attached.map(({ live_metadata }) => live_metadata.start_ms)).toEqual([9, 4, 1500])
})

it('asks once a minute for a meeting that the backend does not know, and lets its speech go when its user deletes it', async () => {
  await app.openPage()
  app.record()
  app.backend.attach.mockReturnValue(answer(404, {}))
  app.backend.start.mockReturnValue(answer(404, {}))
  app.openSession = null
  for (const text of ['One', 'Two', 'Three']) app.say(text)
  await pass(59_000)
  // Once no session could be found for One, the recording counts as hopeless for 5 s, and Two and
  // Three are refused without a request.
  expect(app.backend.attach).toHaveBeenCalledOnce()
  await pass(2000)
  expect(app.backend.attach).toHaveBeenCalledTimes(2)
  expect(app.outbox).toHaveLength(3)
  expect(screen.queryByText(NOT_SAVED_YET)).not.toBeNull()

  // A save that is under way then is no news any more.
  app.backend.attach.mockImplementation(async () => {
    await wait(1000)
    return answer(404, {})
  })
  await pass(60_000)
  discardUnsavedSpeech('m1')
  expect(app.outbox).toEqual([])
  // It goes, and fades, and is gone.
  for (let step = 0; step < 3; step++) await pass(2000)
  expect(screen.queryByText(NOT_SAVED_YET)).toBeNull()

  app.begin('m2', 'next')
  app.say('Four')
  await pass(2000)
  // The discard left nothing unsaved, which makes the next delay news again.
  expect(screen.queryByText(NOT_SAVED_YET)).not.toBeNull()
})

it('brings what a crash left to its own session beside a running recording, goes on with its numbers, and ends that session', async () => {
  app.openSession = { session_id: 'crashed', user_id: 'ann' }
  app.say('Left', { windowId: 'earlier', meetingId: 'm0', sessionId: 'crashed', position: 12, isAbandoned: true })
  app.begin('m1', 'running')
  app.say('New')
  await app.openPage()
  expect(app.attached.map(({ reference_id }) => reference_id)).toEqual(['crashed', 'running'])
  // Position 12 holds because Left goes to the session it was counted in; the running one starts
  // at 1.
  expect(saved()).toEqual(['12 Left', '1 New'])
  expect(app.backend.end.mock.calls).toEqual([[{ session_id: 'crashed' }]])
  expect(useRecordingStore.getState().transcriptSegments).toMatchObject([{ text: 'New' }])
})

it.each([
  ['the one that is still open', { session_id: 'open', user_id: 'ann' }, []],
  ['a new one rather than a colleague’s', { session_id: 'ben’s', user_id: 'ben' }, ['start']]
])('saves the rest of a recording without a session to %s', async (_, openSession, before) => {
  app.openSession = openSession
  // Neither names a session. Both share one search for it, so at most one session is started.
  for (const text of ['One', 'Two']) app.say(text, { windowId: 'earlier', meetingId: 'm1', isAbandoned: true })
  await app.openPage()
  expect(app.done).toEqual([...before, 'save One', 'save Two', 'end'])
})

it('leaves the session open in which more is still to be written down than the crash has left finished', async () => {
  app.openSession = { session_id: 'broken-off', user_id: 'ann' }
  await app.openPage()
  app.send('onInterruption', [{ meetingId: 'm1', waitsFor: 'connection', recorded: 'text', isOver: true }])
  app.say('Left', { windowId: 'earlier', meetingId: 'm1', sessionId: 'broken-off', isAbandoned: true })
  await pass(1000)
  // The interruption still awaits speech for this meeting, so saving the last final must not end
  // the session.
  expect(app.done).toEqual(['save Left'])
})

it('sends nothing once its user has left, and the rest when they are back', async () => {
  const page = await app.openPage()
  app.record()
  failNext(1, 401)
  app.say('One')
  app.say('Two')
  await pass(100)
  page.unmount()
  // One was waiting for its retry when the page went. After the wait the abort signal stops it,
  // and Two, next in the queue, sends nothing either.
  await pass(120_000)
  expect(app.backend.attach).toHaveBeenCalledOnce()
  await app.openPage()
  expect(saved()).toEqual(['1 One', '2 Two'])
})

it('counts as busy until all is saved, and keeps nobody waiting for a backend that takes nothing', async () => {
  const { hook } = await app.openPage(useIsRecordingBusy)
  app.record()
  await app.backend.attach.withImplementation(
    () => answer(500, {}),
    async () => {
      for (let count = 0; count < 20; count++) app.say(`Sentence ${count}`)
      app.end('onRecordingEnded')
      const outcomes: string[] = []
      for (const meetingId of ['m1', 'm2'])
        void drainFinalPersistence(meetingId).then((outcome) => outcomes.push(`${meetingId} ${outcome}`))
      // Each new sentence takes 6 s to be given up, so all 20 would take two minutes. The drain of
      // m1 has to stop waiting long before that, while m2 has nothing to wait for.
      await pass(16_100)
      expect(outcomes).toEqual(['m2 drained', 'm1 timed_out'])
      expect(hook.current).toBe(true)
    }
  )
  // What is still queued goes out now, and what was dropped first, at 6 s, is asked for again at
  // 66 s.
  await pass(70_000)
  expect(app.attached).toHaveLength(20)
  expect(hook.current).toBe(false)
})
