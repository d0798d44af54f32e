/*
 * Drives a whole controller against a fake browser and a fake main process, with time that moves
 * only when a test says so. A test starts a capture, makes the recorder, the track or the main
 * process misbehave, and then compares the published state, the stored chunks, the reasons given
 * for ending a session and the toasts. Whether a session was ended or left open is told by the
 * stop reasons, and whether a new one was opened by the number of start calls.
 */
import { toast } from 'sonner'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { setMeetingMediaRecordingFormat, setMeetingMediaRecordingResolution } from '../recording-options.ts'
import { fakeCapture, FakeTrack, never, SOURCE, streamOf } from '../testing/fake-capture.ts'
import { activeRealCaptureOwners, finishVideoCapture } from './capture-owners.ts'
import { createMeetingMediaPocController, type MeetingMediaController } from './meeting-media-controller.ts'

/**
 * Both the name and the message count: isEncodingInitializationError asks for them together, and
 * only such a failure sends a start down to a smaller size.
 */
const ENCODER_REFUSAL = Object.assign(new Error('Encoder initialization failed'), { name: 'EncodingError' })
const PAUSED = { sessionId: 'old', sourceId: SOURCE.id, format: 'mp4', meetingId: 'm1', resolution: '720p' } as const

let fake: ReturnType<typeof fakeCapture>
let controller: MeetingMediaController
const onResolutionFallback = vi.fn()

/**
 * Moves the fake clock and lets promises settle in between. Ten milliseconds do for steps that
 * wait for no timer of their own.
 */
const pass = (ms = 10) => vi.advanceTimersByTimeAsync(ms)
const state = () => controller.getState()

/**
 * The start is not awaited, since it may depend on timers that only the next line moves.
 */
async function record(): Promise<void> {
  void controller.start(SOURCE.id, 'm1')
  await pass()
}

/**
 * Holds for one request; later ones get the fake's usual screen again.
 */
const nextPicture = (stream: Promise<MediaStream>) => fake.browser.getDisplayMedia.mockReturnValueOnce(stream)

async function streamThatEnds(): Promise<MediaStream> {
  const track = new FakeTrack()
  // Before the start has got as far as to say that it films.
  fake.api.markVideoStarted.mockImplementationOnce(async () => void track.dispatchEvent(new Event('ended')))
  return streamOf(track)
}

// The set of owners belongs to its module, so one left by an earlier test would still count here.
// The listing at the end lets a start find its source.
beforeEach(async () => {
  vi.useFakeTimers()
  localStorage.clear()
  activeRealCaptureOwners.clear()
  onResolutionFallback.mockClear()
  vi.stubGlobal('desktopBridge', { platform: 'darwin' })
  fake = fakeCapture()
  controller = createMeetingMediaPocController({ api: fake.api as never, onResolutionFallback })
  await controller.refreshWindows()
})
afterEach(() => void vi.useRealTimers())

it('records once, stores every chunk in order with the last, and has the video exported', async () => {
  // This source is not among those listed, so the call opens no session: the single start call
  // expected below is for SOURCE.
  await controller.start('window:2:0', 'm1')
  // Both calls have to give the very same promise, so a double click cannot open two sessions.
  expect(controller.start(SOURCE.id, 'm1')).toBe(controller.start(SOURCE.id, 'm1'))
  await pass(3000)
  expect(fake.api.start).toHaveBeenCalledExactlyOnceWith({ sourceId: SOURCE.id, format: 'mp4', includeAudio: true, meetingId: 'm1' })
  expect(state()).toMatchObject({ status: 'recording', sourceAppName: 'Slides', previewDataUrl: expect.any(String) })
  // A look at the latest recording would reset the shown state to idle, so it must leave a running
  // capture alone.
  await controller.loadLatestRecording('m1')
  expect(state().status).toBe('recording')

  // The empty chunk must not be stored. The "last" expected below is what the fake recorder still
  // gives when it is stopped.
  for (const chunk of ['one', '', 'two']) fake.recorders[0]!.deliver(chunk)
  expect(controller.stop()).toBe(controller.stop())
  await pass()
  expect([fake.file, fake.stopReasons(), fake.isScreenCaptured()]).toEqual([['one', 'two', 'last'], ['user'], false])
  expect(state()).toMatchObject({ status: 'stopped', processing: 'ready', playback: { sessionId: 's1' }, previewDataUrl: null })
  expect(activeRealCaptureOwners.size).toBe(0)
})

// Nothing is said after 8 seconds, a warning stands after 10, and it goes away by itself within 3
// seconds of the first visible picture.
it('says that a film is black from the start on, until something is seen', async () => {
  const said = () => toast.getToasts().map((one) => 'title' in one && one.title)
  fake.output.hasShownSomething = false
  await record()
  await pass(8000)
  expect(said()).toEqual([])
  await pass(2000)
  expect(said()).toEqual(['The video is black so far'])
  fake.output.hasShownSomething = true
  await pass(3000)
  expect(said()).toEqual([])
})

describe('a start', () => {
  // Each row gives an answer to the request for the screen and a part of the expected error. A
  // width of 2560 is over the 1920 of 1080p and the 1280 of 720p. Empty settings count as 0 in
  // verifyCaptureTrack, which then throws.
  it.each([
    ['is refused the screen', () => Promise.reject(Object.assign(new Error(), { name: 'NotAllowedError' })), 'was not granted'],
    ['gets no answer', never, 'is taking too long'],
    [
      'gets too large a picture',
      async () => streamOf(Object.assign(new FakeTrack(), { settings: { width: 2560, height: 1440, frameRate: 30 } })),
      'could not start'
    ],
    ['gets no size', async () => streamOf(Object.assign(new FakeTrack(), { settings: {} })), 'usable video dimensions']
  ])('that %s says so and ends its session', async (_what, getDisplayMedia, text) => {
    fake.browser.getDisplayMedia.mockImplementation(getDisplayMedia)
    await record()
    // Long enough for the row without an answer to run into its time limit; the others have failed
    // by then.
    await pass(10_000)
    expect(state()).toMatchObject({ status: 'error', error: expect.stringContaining(text) })
    expect([fake.stopReasons(), activeRealCaptureOwners.size]).toEqual([['start-error'], 0])
    expect(toast.getToasts()).toMatchObject([{ description: state().error }])
    toast('Another matter', { id: 'other' })
    // Stopping after a failed start clears that start's own toast, and must leave a toast of
    // somebody else in place.
    await controller.stop('meeting-ended')
    await controller.stop('user')
    expect(toast.getToasts()).toMatchObject([{ id: 'other' }])
    // Toasts outlive a test, so this one is removed before the next test counts them.
    toast.dismiss('other')
  })

  // With a portal that asks, the usual limit on the wait does not apply: the start still waits
  // after 50 seconds. The refusal after 60 ends the session, yet shows neither an error nor a
  // toast.
  it('waits for as long as the desktop asks its user, whose "Cancel" is no failure', async () => {
    fake.api.listWindows.mockResolvedValue([{ ...SOURCE, portal: 'asks' }])
    await controller.refreshWindows()
    const declined = new Promise<never>((_, reject) => setTimeout(reject, 60_000, new DOMException('', 'AbortError')))
    fake.browser.getDisplayMedia.mockReturnValueOnce(declined)
    await record()
    await pass(50_000)
    expect(state().status).toBe('starting')
    await pass(10_000)
    expect(state()).toMatchObject({ status: 'stopped', error: null })
    expect([fake.stopReasons(), toast.getToasts()]).toEqual([['start-error'], []])
  })

  // The support check comes before the session, so there is nothing to end afterwards.
  it('opens no session for a format that cannot be encoded', async () => {
    setMeetingMediaRecordingFormat('webm')
    fake.browser.isTypeSupported.mockReturnValue(false)
    await record()
    expect([state().error, fake.api.start.mock.calls]).toEqual(['The selected WEBM recording format is not supported.', []])
  })

  // The first try throws while its recorder is made, the second fails by an error event, and the
  // third runs. Each try has its own session, s1 to s3, and the fallback is told once, from 2160p
  // to 720p, not once for each step.
  it('goes down the resolutions, whichever way the encoder refuses, and says where it has ended', async () => {
    setMeetingMediaRecordingResolution('2160p')
    fake.browser.createRecorder.mockImplementationOnce(() => {
      throw ENCODER_REFUSAL
    })
    await record()
    // This is the recorder of the second try, since the first try threw before it had one. Without
    // a rest it ends with no picture stored, so the start may still be repeated.
    fake.recorders[0]!.rest = ''
    fake.recorders[0]!.fail(ENCODER_REFUSAL)
    await pass()
    fake.recorders[1]!.deliver('one')
    const diagnostic = expect.objectContaining({ name: 'EncodingError', trackReadyState: 'live' })
    expect(fake.api.stop.mock.calls).toEqual([
      ['s1', 'start-error', diagnostic, undefined],
      ['s2', 'recorder-error', diagnostic, undefined]
    ])
    expect(fake.api.markVideoStarted).toHaveBeenLastCalledWith(
      's3',
      expect.objectContaining({ requestedVideoBitsPerSecond: 2_500_000 }),
      5000
    )
    expect(onResolutionFallback).toHaveBeenCalledExactlyOnceWith({ requestedResolution: '2160p', actualResolution: '720p' })
  })

  // The refusal alone would lead to a second start. The stop in the same turn has to win over it,
  // which leaves one start call.
  it('is not tried again smaller after the user has stopped', async () => {
    await record()
    fake.recorders[0]!.rest = ''
    fake.recorders[0]!.fail(ENCODER_REFUSAL)
    void controller.stop()
    await pass()
    expect([fake.api.start.mock.calls.length, fake.isScreenCaptured()]).toEqual([1, false])
  })

  // The stop settles without waiting for the screen. When the stream comes 5 seconds later, its
  // track must be ended at once and no recorder made for it.
  it('lets go of a screen that comes after the stop', async () => {
    const track = new FakeTrack()
    fake.browser.getDisplayMedia.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 5000, streamOf(track))))
    await record()
    await controller.stop()
    expect(fake.stopReasons()).toEqual(['user'])
    await pass(5000)
    expect([track.readyState, fake.recorders]).toEqual(['ended', []])
  })

  it('asks for no screen when it is stopped while its session is opened', async () => {
    // Taken before it is replaced, as the slow version below would otherwise call itself.
    const open = fake.api.start.getMockImplementation()!
    fake.api.start.mockImplementation(() => new Promise((resolve) => setTimeout(() => resolve(open()), 500)))
    await record()
    void controller.stop('meeting-ended')
    await pass(500)
    // No tracks means that the browser was never asked for a screen. The session that opened after
    // the stop is still ended, with the reason of that stop.
    expect([state().status, fake.stopReasons(), fake.tracks]).toEqual(['stopped', ['meeting-ended'], []])
  })
})

describe('a video that breaks off', () => {
  const film = (...chunks: (string | object)[]) => chunks.forEach((chunk) => fake.recorders[0]!.deliver(chunk))

  // Each row names a cause, a part of the error, the chunks that must be stored and the way to
  // break the video off. In the second row 32 MiB come while "one" still waits, which goes over
  // the limit of ChunkChain, so "two" is dropped as well. A failing recorder still hands over its
  // last chunk.
  it.each<[string, string, string[], () => void]>([
    ['its recorder fails', 'broke off', ['one', 'last'], () => (film('one'), fake.recorders[0]!.fail(new Error('no more')))],
    ['too much waits for the disk', 'in time', ['one'], () => film('one', { size: 32 * 1024 * 1024 }, 'two')],
    [
      'the main process refuses a part',
      'in time',
      ['one'],
      () => {
        // The first queued answer is the ordinary one, so "one" is stored and the refusal hits
        // "two". "three" is then not sent, since it would follow a hole.
        fake.api.appendChunk.mockImplementationOnce(fake.api.appendChunk.getMockImplementation()!)
        fake.api.appendChunk.mockRejectedValueOnce(new Error('chunk too large'))
        film('one', 'two', 'three')
      }
    ]
  ])('because %s says so, and goes on with another choice', async (_what, text, whole, breakOff) => {
    await record()
    breakOff()
    await pass()
    expect(state()).toMatchObject({ status: 'error', error: expect.stringContaining(text) })
    expect(toast.getToasts()).toMatchObject([{ description: state().error }])
    // No stop reason means that the session is still open, though its screen has been let go.
    expect([fake.file, fake.stopReasons(), fake.isScreenCaptured()]).toEqual([whole, [], false])
    await controller.refreshWindows()
    await record()
    // Still one start call: the second recording has joined the first session, and the toast of
    // the break is gone.
    expect([state().status, fake.api.start.mock.calls.length, toast.getToasts()]).toEqual(['recording', 1, []])
    void controller.stop()
    await pass()
    expect([state().processing, fake.file, fake.stopReasons()]).toEqual(['ready', [...whole, 'last'], ['user']])
  })

  // The track ends while the start is still being reported to the main process. That must count as
  // a closed window with its session kept, not as a failed start.
  it('with its first window, before it was said to run, goes on with another', async () => {
    nextPicture(streamThatEnds())
    await record()
    expect(state()).toMatchObject({ status: 'error', error: expect.stringContaining('window was closed') })
    await record()
    expect([state().status, fake.file, fake.stopReasons()]).toEqual(['recording', ['last'], []])
  })

  // With nothing stored there is nothing to go on with, so the session is ended. The next
  // recording therefore needs a second start call.
  it('before it has a picture says so, and makes room for a new one', async () => {
    await record()
    fake.recorders[0]!.rest = ''
    fake.recorders[0]!.fail(new Error('no more'))
    await pass()
    expect([state().error, fake.stopReasons()]).toEqual([expect.stringContaining('broke off'), ['recorder-error']])
    expect(toast.getToasts()).toMatchObject([{ description: state().error }])
    await record()
    expect([state().status, fake.api.start.mock.calls.length]).toEqual(['recording', 2])
  })
})

describe('a stop', () => {
  it('before a sign-out settles when the video is whole', async () => {
    await record()
    // The stored chunks are copied at the moment the promise settles. A promise that settled too
    // early would leave out "last" or the stop reason.
    const [stored] = await Promise.all([finishVideoCapture().then(() => [...fake.file, ...fake.stopReasons()]), pass()])
    expect(stored).toEqual(['last', 'user'])
  })

  it('by a sign-out frees the screen at once, and ends though no result comes', async () => {
    await record()
    fake.send({ type: 'stopping', sessionId: 's1' })
    // Checked without any time passing: the screen and the recorder have to be let go while the
    // event is handled.
    expect([fake.isScreenCaptured(), fake.recorders[0]!.state]).toEqual([false, 'inactive'])
    const disposed = vi.fn()
    void controller.dispose().then(disposed)
    // The announced result does not come, so the dispose has to give up after 10 seconds. The page
    // sends no stop of its own, because the main process is already stopping.
    await pass(10_010)
    expect([disposed.mock.calls.length, activeRealCaptureOwners.size, fake.file, fake.stopReasons()]).toEqual([1, 0, [], []])
  })

  // The result that follows must not take the toast away, or the user might miss why the video
  // ended. Only the end of the meeting clears it.
  it('by a full disk is told until the recording ends', async () => {
    await record()
    fake.send({ type: 'stopping', sessionId: 's1', cannotWrite: true })
    fake.send({ ...fake.result(), type: 'stopped', sessionId: 's1' })
    await pass()
    expect(toast.getToasts()).toMatchObject([{ description: expect.stringContaining('disk is full') }])
    await controller.stop('meeting-ended')
    expect(toast.getToasts()).toEqual([])
  })

  it('by the main process settles the page’s own with its result, which an error of the index does not spoil', async () => {
    await record()
    fake.send({ type: 'stopping', sessionId: 's1' })
    const stopped = controller.stop()
    fake.send({ ...fake.result(), type: 'stopped', sessionId: 's1' })
    // This comes after the result, so it must not turn a finished video into a failed one.
    fake.send({ type: 'error', sessionId: 's1', message: 'Recording finished, but its local recovery index could not be saved.' })
    expect(await stopped).toMatchObject({ partial: false })
    expect([state().status, fake.stopReasons()]).toEqual(['stopped', []])
  })

  // The page gives up on an answer after 10 seconds and shows an empty result. The true result,
  // when it comes late, replaces that only while the meeting is still shown.
  it.each([
    { where: 'on the meeting', leaves: false, expected: { status: 'stopped', error: null, processing: 'ready' } },
    { where: 'nowhere after the meeting was left', leaves: true, expected: { status: 'idle', result: null } }
  ])('that takes long shows its result $where', async ({ leaves, expected }) => {
    await record()
    fake.api.stop.mockImplementation(never)
    void controller.stop()
    await pass(10_010)
    expect(state().error).toBe('No screen recording.')
    if (leaves) await controller.stop('page-left')
    fake.send({ ...fake.result(), type: 'stopped', sessionId: 's1' })
    await pass()
    expect(state()).toMatchObject(expected)
  })

  // The event arrives while the stop call is still under way, and the call itself gives null. The
  // result of the event must stand.
  it('that the main process had made first takes the result from its event', async () => {
    await record()
    fake.api.stop.mockImplementation(async () => (fake.send({ ...fake.result(), type: 'stopped', sessionId: 's1' }), null))
    void controller.stop()
    await pass()
    expect([state().status, fake.stopReasons()]).toEqual(['stopped', ['user']])
  })

  // The time of the stop is taken when it is asked for. The main process needs 20 seconds for the
  // last chunk and must still be told the earlier moment.
  it('says when it was, also when the main process takes the last pictures much later', async () => {
    await record()
    fake.api.appendChunk.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 20_000)))
    const endedAt = Date.now()
    void controller.stop()
    await pass(20_010)
    expect(fake.api.stop).toHaveBeenCalledExactlyOnceWith('s1', 'user', undefined, endedAt)
  })

  // Its stop event never comes. After 10 seconds the session is ended as a write error, so the
  // video is not taken for a whole one.
  it('gives up on a recorder that hangs, and calls the video partial', async () => {
    await record()
    fake.recorders[0]!.stop = () => {}
    void controller.stop()
    await pass(10_010)
    expect([state().result?.partial, fake.stopReasons(), fake.isScreenCaptured()]).toEqual([true, ['write-error'], false])
  })
})

describe('a window that is closed while it is filmed', () => {
  // Each test here begins with one recording whose window has just closed: one session is open and
  // one recorder used up.
  beforeEach(async () => {
    await record()
    fake.tracks[0]!.dispatchEvent(new Event('ended'))
    await pass()
  })

  it('leaves its session to another one', async () => {
    expect(state()).toMatchObject({ status: 'error', error: expect.stringContaining('window was closed') })
    expect([fake.file, fake.stopReasons(), fake.isScreenCaptured()]).toEqual([['last'], [], false])
    expect(toast.getToasts()).toHaveLength(1)
    // The first try at another window is refused. That must not end the session either, since the
    // second try goes on in it.
    fake.api.resumeCapture.mockRejectedValueOnce(new Error('select an allowed window or screen source'))
    await record()
    await controller.refreshWindows()
    await record()
    expect([state().status, fake.isScreenCaptured(), fake.api.start.mock.calls.length]).toEqual(['recording', true, 1])
    expect(fake.api.resumeCapture).toHaveBeenLastCalledWith('s1', SOURCE.id)
    expect(toast.getToasts()).toEqual([])
    void controller.stop()
    await pass()
    // One "last" from each of the two recorders, in the order of filming.
    expect([state().processing, fake.file, fake.stopReasons()]).toEqual(['ready', ['last', 'last'], ['user']])
  })

  // The three rows fail at different stages: no stream, a track that ends during the start, and a
  // recorder that fails after 5 ms, within the 10 that record waits.
  it.each<[string, string, () => void]>([
    ['gives no picture', 'No display or window', () => nextPicture(Promise.reject(Object.assign(new Error(), { name: 'NotFoundError' })))],
    ['closes at once', 'window was closed', () => nextPicture(streamThatEnds())],
    ['is more than the recorder takes', 'broke off', () => setTimeout(() => fake.recorders[1]!.fail(new Error('no more')), 5)]
  ])('leaves its session open when the next one %s', async (_what, text, prepare) => {
    prepare()
    await record()
    expect(state()).toMatchObject({ status: 'error', error: expect.stringContaining(text) })
    expect([fake.stopReasons(), fake.isScreenCaptured()]).toEqual([[], false])
    expect(toast.getToasts()).toMatchObject([{ description: state().error }])
    await controller.refreshWindows()
    // A new listing takes the toast away but keeps the error in the state, so the reason can still
    // be read while choosing.
    expect([state().error, toast.getToasts()]).toEqual([expect.stringContaining(text), []])
    await record()
    expect([state().status, fake.api.start.mock.calls.length, toast.getToasts()]).toEqual(['recording', 1, []])
    void controller.stop()
    await pass()
    // Only the first chunk is compared, as the rows differ in what the failed second try has
    // stored.
    expect([state().status, fake.file[0], fake.stopReasons()]).toEqual(['stopped', 'last', ['user']])
  })

  it('keeps its session also when the next one has to be filmed smaller', async () => {
    fake.browser.createRecorder.mockImplementationOnce(() => {
      throw ENCODER_REFUSAL
    })
    await record()
    expect([state().status, fake.stopReasons(), fake.api.start.mock.calls.length]).toEqual(['recording', [], 1])
    // The last two calls are the two tries at the same source: the refused size and the smaller
    // one. Going down a size resumes s1 again and opens no session.
    expect(fake.api.resumeCapture.mock.calls).toEqual([
      ['s1', ''],
      ['s1', SOURCE.id],
      ['s1', SOURCE.id]
    ])
  })

  // The result arrives while the resume still waits, and the resume is refused 100 ms later. That
  // refusal comes from the video having ended, so it must not be shown as an error.
  it('is told of no more when the main process ends the video while another one is opened', async () => {
    const refuse = (_: unknown, reject: (failure: Error) => void) => setTimeout(reject, 100, new Error('no paused capture to resume'))
    fake.api.resumeCapture.mockImplementationOnce(() => new Promise(refuse))
    await record()
    fake.send({ ...fake.result(), type: 'stopped', sessionId: 's1' })
    await pass(100)
    expect([state().status, state().error, toast.getToasts()]).toEqual(['stopped', null, []])
  })

  it('is still told of after a look at what else there is', async () => {
    await controller.refreshWindows()
    expect(state()).toMatchObject({ status: 'error', error: expect.stringContaining('window was closed') })
  })

  // The closed window showed an error, but the pictures before it are complete. Ending the meeting
  // turns that into a normal result and has it exported.
  it('leaves a whole video when nothing else is chosen', async () => {
    await controller.loadLatestRecording('m1')
    await controller.stop('meeting-ended')
    expect(state()).toMatchObject({ status: 'stopped', result: { partial: false }, processing: 'ready' })
  })
})

describe('a paused capture', () => {
  beforeEach(() => void fake.api.getResumableCapture.mockResolvedValue(PAUSED))

  it('goes on in its session after listings that failed or were empty', async () => {
    // The paused capture belongs to m1, so another meeting must not take it up.
    expect(await controller.resumePausedCapture('m2')).toBe(false)
    // The first listing fails, the second is empty, and the third gives the usual source. The 2010
    // ms below leave room for both repeats.
    fake.api.listWindows.mockRejectedValueOnce(new Error('Screen recording permission timed out.')).mockResolvedValueOnce([])
    const resumed = controller.resumePausedCapture('m1')
    await pass(2010)
    expect([await resumed, fake.stopReasons(), fake.api.start.mock.calls]).toEqual([true, [], []])
    // The session and the size both come from the paused capture: "old" and 720p.
    expect(fake.api.markVideoStarted).toHaveBeenCalledWith('old', expect.objectContaining({ activeResolution: '720p' }), 5000)
  })

  // The answer is true although nothing is filmed, because the session is still held for another
  // choice. The start that follows resumes it with the new source and makes no start call.
  it('waits for another choice when its window is gone', async () => {
    const other = { ...SOURCE, id: 'window:2:0' }
    fake.api.listWindows.mockResolvedValue([other])
    expect([await controller.resumePausedCapture('m1'), fake.stopReasons()]).toEqual([true, []])
    expect(state()).toMatchObject({ status: 'error', error: expect.stringContaining('broke off') })
    expect(toast.getToasts()).toMatchObject([{ description: state().error }])
    await controller.refreshWindows()
    void controller.start(other.id, 'm1')
    await pass()
    expect([state().status, fake.api.start.mock.calls]).toEqual(['recording', []])
    expect(fake.api.resumeCapture).toHaveBeenLastCalledWith('old', other.id)
  })

  // The stop comes while the resume is under way. It has to end the paused session and keep the
  // resume from asking for a screen.
  it('does not go on after the user has stopped', async () => {
    const resumed = controller.resumePausedCapture('m1')
    await controller.stop()
    expect([await resumed, fake.stopReasons(), fake.tracks]).toEqual([false, ['user'], []])
  })

  // The failed start in between must not make the controller forget the paused session. The stop
  // still ends that one, and the listing that arrives after 500 ms starts nothing.
  it('does not go on either when something else was tried before the stop', async () => {
    fake.api.listWindows.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 500, [SOURCE])))
    fake.api.start.mockRejectedValueOnce(new Error('a capture is already running'))
    const resumed = controller.resumePausedCapture('m1')
    await record()
    await controller.stop()
    await pass(500)
    expect([await resumed, fake.stopReasons(), fake.tracks]).toEqual([false, ['user'], []])
  })
})

// The listener is added before the dispose has finished, so clearing the listeners at its end
// would lose it. The two calls are the changes that one start makes.
it('keeps the listeners of a controller that is used again while it is disposed of', async () => {
  const listener = vi.fn()
  const disposed = controller.dispose()
  controller.subscribe(listener)
  await disposed
  await record()
  expect([state().status, listener.mock.calls.length]).toEqual(['recording', 2])
})

it('warms an encoder up once, again after a cancelled try, and never beside a capture', async () => {
  void controller.warmup()
  await pass()
  await record()
  // The capture has cancelled the warm-up, whose recorder is inactive, and runs on a second one.
  expect(fake.recorders.map((recorder) => recorder.state)).toEqual(['inactive', 'recording'])
  // Beside a running capture this does nothing, so there are still two recorders further down.
  await controller.warmup()
  void controller.stop()
  await pass()
  expect(fake.recorders).toHaveLength(2)
  // The first round makes the third recorder, since the cancelled try does not count; 300 ms cover
  // its run of 250. The second round finds the type already tried.
  for (let round = 0; round < 2; round++) await Promise.all([controller.warmup(), pass(300)])
  expect(fake.recorders).toHaveLength(3)
  expect(console.info).toHaveBeenLastCalledWith('[meeting-media] encoder warmup', expect.objectContaining({ outcome: 'completed' }))
})
