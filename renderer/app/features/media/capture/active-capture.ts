import type { DesktopBridge } from '#shared/channels/desktop-bridge.ts'
import type { RecorderDiagnostic } from '#shared/media/capture-diagnostics.ts'
import type { CaptureResult, CaptureStartResult, MeetingMediaStopReason } from '#shared/media/capture.ts'
import { cancellation, HAND_OVER_TIMEOUT_MS, unlessAborted, withFallback, withRejectingTimeout } from './bounded-waits.ts'
import type { CaptureBrowser } from './capture-browser.ts'
import {
  logStartupStage,
  recorderDiagnosticFor,
  recordVideoImpact,
  sourceFrameFor,
  trackSettingsFor,
  videoDiagnosticsFor,
  type CaptureObservations,
  type VideoImpact
} from './capture-diagnostics.ts'
import {
  CAPTURE_FRAME_RATE,
  captureConstraintsFor,
  isEncodingInitializationError,
  MP4_RESOLUTIONS,
  nextResolutionFor,
  verifyCaptureTrack,
  type CaptureEncoding
} from './capture-formats.ts'
import { ChunkChain } from './chunk-chain.ts'
import { stopTracks } from './media-tracks.ts'
import { readVideoTimestamps } from './read-video-timestamps.ts'
import { tellBlackVideo, withdrawNoVideo } from './tell-no-video.ts'
import type { ResolutionFallback } from './tell-resolution-fallback.ts'
import type { FirstSourceFrame, NormalizedVideoOutput } from './video-output.ts'

const TIME_SLICE_MS = 1000
const PREVIEW_INTERVAL_MS = 3000
/** After so many the user is told that there is nothing to see. */
const BLACK_PREVIEWS = 3

export type MeetingMediaApi = DesktopBridge['meetingMediaPoc']

/** Whom a capture works with. */
export interface CaptureSurroundings {
  api: MeetingMediaApi
  browser: CaptureBrowser
  onResolutionFallback(fallback: ResolutionFallback): void
  onPreview(previewDataUrl: string): void
}

/** The page's half of one capture session: from the source's stream over the output and the recorder to the main process. */
export class ActiveCapture {
  readonly id: string
  readonly root: string
  readonly encoding: CaptureEncoding
  /** A wait of the clean-up was given up, so something may be missing. */
  cleanupTimedOut = false

  readonly #around: CaptureSurroundings
  readonly #chunks: ChunkChain
  /**
   * Aborted at the end of the capture: the source, the output and the recorder are no longer listened to, but for the last chunk. Where
   * one of them has ended the capture, the signal's reason is the one for a stop.
   */
  readonly #stopping = new AbortController()
  readonly #startupStartedAt = performance.now()
  readonly #seen: CaptureObservations = { acquiredTrack: {}, sizedTrack: {}, outputTrack: {} }
  #stream: MediaStream | undefined
  #output: NormalizedVideoOutput | undefined
  #recorder: MediaRecorder | undefined
  #recorderStopTask: Promise<unknown> | undefined
  #stopTimestamps: (() => Promise<void>) | undefined
  #previewTimer: ReturnType<typeof setInterval> | undefined
  #cleanupTask: Promise<void> | undefined
  #recorderDiagnostic: RecorderDiagnostic | undefined
  #startedAt: number | undefined
  #videoBytes = 0
  #retryAfterInitializationError = false
  #diagnosticsSent = false
  /** The main process takes nothing more of this session. */
  #activationStopped = false

  constructor({ sessionId, root }: CaptureStartResult, encoding: CaptureEncoding, around: CaptureSurroundings) {
    this.id = sessionId
    this.root = root
    this.encoding = encoding
    this.#around = around
    this.#chunks = new ChunkChain(
      (bytes) => around.api.appendChunk(sessionId, bytes),
      (reason) => this.#stopping.abort(reason)
    )
  }

  /** Some of what was encoded may not have reached the file. */
  get hasLostChunks(): boolean {
    return this.#chunks.hasFailed || this.cleanupTimedOut
  }

  get hasFilmed(): boolean {
    return this.#videoBytes > 0
  }

  /** The resolution to try next, where the encoder refused this one before a byte was made. */
  get retryResolution() {
    const { format, resolution } = this.encoding
    const isWorthIt = format === 'mp4' && this.#retryAfterInitializationError && !this.hasFilmed && !this.hasLostChunks
    return isWorthIt ? nextResolutionFor(resolution) : undefined
  }

  /**
   * Films until something ends it, and answers what. The screen is free by then, and the last chunk sent. Where the desktop asks its
   * user what to show, that takes as long as they like.
   */
  async film(onStarted: () => void, isUserAsked: boolean): Promise<unknown> {
    const { signal } = this.#stopping
    try {
      const output = this.#createOutput(await this.#acquireSource(isUserAsked))
      this.#startRecorder(output)
      // The recorder's time begins with its first frame.
      this.#startedAt = await withFallback(unlessAborted(output.nextFrame(), signal), () => undefined)
      await this.#tellVideoStarted()
      signal.throwIfAborted()
      this.#startTimestamps(output)
      onStarted()
      return await unlessAborted(new Promise<never>(() => {}), signal)
    } catch (failure) {
      if (isEncodingInitializationError(failure)) this.#noteFailure(failure)
      await this.cleanupBrowser()
      return failure
    }
  }

  /** Frees the screen and the recorder. The recorder's last chunk is still sent, and waited for. */
  cleanupBrowser(): Promise<void> {
    return (this.#cleanupTask ??= this.#cleanUp())
  }

  /** The main process has stopped the session by itself: the screen is let go at once, and nothing more is sent. */
  abandon(): void {
    this.#stopActivation()
    this.#stopping.abort(cancellation('Capture session was stopped.'))
    this.#releaseScreen()
  }

  /** Has the main process finalise the session. Null when it fails, is too slow, or no longer knows it. */
  finalize(reason: MeetingMediaStopReason, endedAt?: number): Promise<CaptureResult | null> {
    const answer = this.#around.api.stop(this.id, reason, this.#recorderDiagnostic, endedAt)
    return withFallback(answer, () => null).catch(() => null)
  }

  async #acquireSource(isUserAsked: boolean): Promise<MediaStream> {
    const { signal } = this.#stopping
    const askedAt = performance.now()
    const request = this.#around.browser.getDisplayMedia(captureConstraintsFor(this.encoding.resolution)).then((stream) => {
      if (signal.aborted) stopTracks(stream)
      return (this.#stream = stream)
    })
    const answer = unlessAborted(request, signal)
    const stream = await (isUserAsked ? answer : withRejectingTimeout(answer, 'Screen recording permission timed out.'))
    logStartupStage('getDisplayMedia', askedAt)
    signal.throwIfAborted()
    const [track] = stream.getVideoTracks()
    if (!track) throw new Error('The capture source did not provide a video track.')
    this.#seen.acquiredTrack = trackSettingsFor(track)
    verifyCaptureTrack(track, this.encoding.resolution)
    this.#seen.sizedTrack = this.#seen.acquiredTrack
    this.#watchSource(stream, track)
    return stream
  }

  #watchSource(stream: MediaStream, track: MediaStreamTrack): void {
    const watch = (target: EventTarget, type: string, impact: VideoImpact, reason?: MeetingMediaStopReason) => {
      const listener = () => {
        recordVideoImpact(this.id, impact)
        if (reason) this.#stopping.abort(reason)
      }
      target.addEventListener(type, listener, { signal: this.#stopping.signal })
    }
    watch(track, 'mute', 'track-muted')
    watch(track, 'unmute', 'track-unmuted')
    watch(track, 'ended', 'track-ended', 'source-ended')
    watch(stream, 'inactive', 'stream-inactive', 'source-ended')
    watch(stream, 'close', 'source-closed', 'source-closed')
  }

  #createOutput(sourceStream: MediaStream): NormalizedVideoOutput {
    this.#stopping.signal.throwIfAborted()
    const output = (this.#output = this.#around.browser.createVideoOutput({
      sourceStream,
      ...MP4_RESOLUTIONS[this.encoding.resolution],
      frameRate: CAPTURE_FRAME_RATE,
      onFirstSourceFrame: (frame) => this.#noteFirstSourceFrame(frame),
      onError: (failure) => {
        if (this.#stopping.signal.aborted) return
        this.#noteFailure(failure)
        this.#stopping.abort('recorder-error')
      }
    }))
    let blackPreviews = 0
    const showPreview = (preview: string | null) => {
      if (!preview || this.#stopping.signal.aborted) return
      this.#around.onPreview(preview)
      // Only from the start on: a screen may well go dark for a while.
      if (!output.hasShownSomething) return ++blackPreviews === BLACK_PREVIEWS ? tellBlackVideo() : undefined
      if (blackPreviews >= BLACK_PREVIEWS) withdrawNoVideo()
      blackPreviews = 0
    }
    this.#previewTimer = setInterval(() => void output.capturePreview().then(showPreview), PREVIEW_INTERVAL_MS)
    return output
  }

  #startRecorder({ stream }: NormalizedVideoOutput): void {
    const { format, mimeType, videoBitsPerSecond } = this.encoding
    // A chunk of MP4 ends only at a key frame. Left to itself the encoder makes those rarely, and a crash would cost all since.
    const options = { mimeType, videoBitsPerSecond, ...(format === 'mp4' && { videoKeyFrameIntervalDuration: TIME_SLICE_MS }) }
    const madeAt = performance.now()
    const recorder = (this.#recorder = this.#around.browser.createRecorder(stream, options))
    logStartupStage('recorder.construct', madeAt)
    recorder.addEventListener('dataavailable', ({ data }) => this.#takeChunk(data))
    recorder.addEventListener('error', (event) => {
      if (this.#activationStopped) return
      recordVideoImpact(this.id, 'recorder-error')
      this.#noteFailure(event.error ?? event)
      this.#stopping.abort('recorder-error')
    })
    const startedAt = performance.now()
    recorder.start(TIME_SLICE_MS)
    this.#recorderStopTask = new Promise((resolve) => recorder.addEventListener('stop', resolve))
    logStartupStage('recorder.start', startedAt)
    this.#seen.outputTrack = trackSettingsFor(stream.getVideoTracks()[0])
  }

  #takeChunk(chunk: Blob): void {
    if (chunk.size === 0 || this.#activationStopped) return
    const isFirst = this.#videoBytes === 0
    this.#videoBytes += chunk.size
    this.#chunks.append(chunk)
    if (!isFirst) return
    logStartupStage('first_nonempty_chunk', this.#startupStartedAt)
    const { requestedResolution, resolution: actualResolution } = this.encoding
    if (actualResolution !== requestedResolution) this.#around.onResolutionFallback({ requestedResolution, actualResolution })
  }

  #startTimestamps({ stream }: NormalizedVideoOutput): void {
    const { api, browser } = this.#around
    const [track] = stream.getVideoTracks()
    this.#stopTimestamps =
      track &&
      readVideoTimestamps(browser, track, (entry) => (this.#activationStopped ? undefined : api.appendVideoTimestamp(this.id, entry)))
  }

  async #tellVideoStarted(): Promise<void> {
    const isFirstFrameTold = this.#seen.firstSourceFrame !== undefined
    await unlessAborted(this.#sendDiagnostics(), this.#stopping.signal)
    this.#diagnosticsSent = true
    if (!isFirstFrameTold && this.#seen.firstSourceFrame) this.#sendDiagnostics().catch(() => {})
  }

  #noteFirstSourceFrame(frame: FirstSourceFrame): void {
    if (this.#stopping.signal.aborted || !sourceFrameFor(frame)) return
    this.#seen.firstSourceFrame = frame
    if (this.#diagnosticsSent) this.#sendDiagnostics().catch(() => {})
  }

  #sendDiagnostics(): Promise<void> {
    return this.#around.api.markVideoStarted(this.id, videoDiagnosticsFor(this.encoding, this.#seen, this.#recorder), this.#startedAt)
  }

  #noteFailure(failure: unknown): void {
    this.#recorderDiagnostic ??= recorderDiagnosticFor(failure, this.encoding, this.#recorder, this.#stream?.getVideoTracks()[0])
    this.#retryAfterInitializationError ||= isEncodingInitializationError(failure)
  }

  async #cleanUp(): Promise<void> {
    this.#stopping.abort(cancellation('Capture start was cancelled.'))
    if (this.#recorder && this.#recorder.state !== 'inactive') this.#recorder.stop()
    await this.#waitFor(this.#recorderStopTask)
    this.#releaseScreen()
    await this.#waitFor(Promise.all([this.#stopTimestamps?.(), this.#chunks.appendTask]), HAND_OVER_TIMEOUT_MS)
    this.#stopActivation()
  }

  async #waitFor(task: Promise<unknown> | undefined, limitMs?: number): Promise<void> {
    if (task && !this.#activationStopped) await withFallback(task, () => (this.cleanupTimedOut = true), limitMs)
  }

  #releaseScreen(): void {
    clearInterval(this.#previewTimer)
    this.#output?.cleanup()
    stopTracks(this.#stream)
  }

  #stopActivation(): void {
    this.#activationStopped = true
    this.#chunks.close()
  }
}
