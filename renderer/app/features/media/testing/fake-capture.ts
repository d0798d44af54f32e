/*
 * Replaces the browser functions that the capture uses with fakes and builds a main process API
 * whose calls a test can inspect. Opening the screen adds to `tracks`, creating a recorder adds to
 * `recorders`, and appended chunks end up as text in `file`, from which the size of the result is
 * counted. A test drives the rest through the recorders' `deliver` and `fail` and through `send`.
 * The API is only returned, so the test has to put it on the bridge itself.
 */
import { onTestFinished, vi } from 'vitest'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'
import type { CaptureResult, MeetingMediaEvent, ResumableCapture } from '#shared/media/capture.ts'
import { signal } from '../../../base/testing/fake-desktop-bridge.ts'
import type { MeetingMediaApi } from '../capture/active-capture.ts'
import { defaultBrowser } from '../capture/capture-browser.ts'

export const SOURCE: MeetingMediaSource = { id: 'window:1:0', kind: 'window', name: 'Prices', appName: 'Slides', thumbnailDataUrl: null }

/**
 * For a call that is to hang: the promise never settles.
 */
export const never = () => new Promise<never>(() => {})

export class FakeTrack extends EventTarget {
  readyState = 'live'
  settings = { width: 1280, height: 720, frameRate: 15 }
  getSettings = () => this.settings
  /**
   * The copy is live whatever the state of its source, and it is not in the `tracks` of
   * `fakeCapture`.
   */
  clone = () => new FakeTrack()
  /**
   * Fires no 'ended' event, just as a real track fires none when it is stopped by code.
   */
  stop = () => void (this.readyState = 'ended')
}

export function streamOf(track = new FakeTrack()): MediaStream {
  return Object.assign(new EventTarget(), { getTracks: () => [track], getVideoTracks: () => [track] }) as never
}

class FakeMediaRecorder extends EventTarget {
  state = 'inactive'
  /** The chunk that the recorder still holds when it is stopped. */
  rest = 'last'
  start = () => void (this.state = 'recording')
  /**
   * Text is wrapped in a Blob, while an object goes out as it is, so a test can send data of its
   * own making.
   */
  deliver = (data: string | object) =>
    this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: typeof data === 'string' ? new Blob([data]) : data }))
  fail = (error: Error) => this.dispatchEvent(Object.assign(new Event('error'), { error }))

  stop(): void {
    this.state = 'inactive'
    // The state changes at once, but the last chunk and then 'stop' follow in a later task, in the
    // order of a real recorder. Code that stops listening right after `stop()` would lose that
    // chunk.
    setTimeout(() => {
      this.deliver(this.rest)
      this.dispatchEvent(new Event('stop'))
    })
  }
}

/** A screen, a recorder and a main process for the capture, until the test ends. */
export function fakeCapture() {
  const events = signal<[MeetingMediaEvent]>()
  const [tracks, recorders, file] = [[] as FakeTrack[], [] as FakeMediaRecorder[], [] as string[]]
  const output = { hasShownSomething: true }
  let sessions = 0
  const opened = (sessionId: string) => ({ sessionId, root: '/video', recordingId: 'r', createdAt: 'now', format: 'mp4' as const })
  // Counts characters, which equals bytes only for ASCII text: the chunks 'ab' and 'last' make 6.
  const result = (partial = false): CaptureResult => ({ ...opened(''), partial, videoBytes: file.join('').length })

  const api = {
    setFeatureEnabled: async () => {},
    isAvailable: async () => true,
    onEvent: events.subscribe,
    listWindows: vi.fn(async () => [SOURCE]),
    listMeetingIdsWithVideo: vi.fn(async (): Promise<string[]> => []),
    start: vi.fn(async () => opened(`s${++sessions}`)),
    getResumableCapture: vi.fn(async (): Promise<ResumableCapture | null> => null),
    resumeCapture: vi.fn(async (sessionId: string) => opened(sessionId)),
    markVideoStarted: vi.fn<MeetingMediaApi['markVideoStarted']>(async () => {}),
    appendChunk: vi.fn(async (_id: string, bytes: Uint8Array) => void file.push(new TextDecoder().decode(bytes))),
    stop: vi.fn<MeetingMediaApi['stop']>(async (_id, reason) => result(reason !== 'user' && reason !== 'meeting-ended')),
    exportPlayback: vi.fn(async (sessionId?: string) => ({ sessionId })),
    getLatestRecording: vi.fn(async () => null)
  }
  // `push` returns the new length, so one less is the index of the item just added: the first call
  // gets the item at 0.
  const browser = {
    getDisplayMedia: vi.fn(async () => streamOf(tracks[tracks.push(new FakeTrack()) - 1])),
    createRecorder: vi.fn((_stream: unknown, _options: unknown) => recorders[recorders.push(new FakeMediaRecorder()) - 1]!),
    isTypeSupported: vi.fn((_mimeType: string) => true),
    openFrameReader: () => undefined,
    // Assigns onto `output` itself, so a test that changes `hasShownSomething` on the returned
    // object changes what the capture sees.
    createVideoOutput: () =>
      Object.assign(output, {
        stream: streamOf(),
        nextFrame: async () => 5000,
        capturePreview: async () => 'data:image/jpeg;base64,',
        cleanup() {}
      }),
    createWarmupStream: streamOf
  }
  // Copied before the fakes go in, because the shared object is changed in place. The copy puts
  // the real functions back when the test ends, which is why `fakeCapture` has to be called within
  // a test.
  const real = { ...defaultBrowser }
  Object.assign(defaultBrowser, browser)
  onTestFinished(() => void Object.assign(defaultBrowser, real))
  vi.spyOn(console, 'info').mockReturnValue()

  return {
    api,
    browser,
    recorders,
    /** The chunks that the main process has written. */
    file,
    tracks,
    output,
    result,
    send: events.send,
    // One live track is enough, so after several captures each of their tracks must have been
    // stopped for this to be false.
    isScreenCaptured: () => tracks.some(({ readyState }) => readyState === 'live'),
    stopReasons: () => api.stop.mock.calls.map(([, reason]) => reason)
  }
}
