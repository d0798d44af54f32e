import type { VideoResolution } from '#shared/media/capture-diagnostics.ts'
import { LISTING_FAILED, type MeetingMediaSource } from '#shared/media/capture-source.ts'
import { STOP_REASONS, type CaptureResult, type MeetingMediaEvent, type MeetingMediaStopReason } from '#shared/media/capture.ts'
import type { MeetingMediaPlayback, RecordingFormat } from '#shared/media/meeting-recording.ts'
import { wait } from '../../../base/time/wait.ts'
import { messageFor } from '../errors/present-meeting-media-error.ts'
import {
  getMeetingMediaCaptureVideoBitrate,
  getMeetingMediaRecordingFormat,
  getMeetingMediaRecordingResolution,
  meetingMediaVideoBitrateFor
} from '../recording-options.ts'
import { ActiveCapture, type MeetingMediaApi } from './active-capture.ts'
import { cancellation, withFallback, withRejectingTimeout } from './bounded-waits.ts'
import { defaultBrowser, type CaptureBrowser } from './capture-browser.ts'
import { logStartupStage, recordVideoImpact, type CaptureEncoding } from './capture-diagnostics.ts'
import { mimeTypeFor, resolutionLadderFor } from './capture-formats.ts'
import { activeRealCaptureOwners } from './capture-owners.ts'
import { NO_CAPTURE, type FinishedCapture, type MeetingMediaCaptureState } from './capture-state.ts'
import { CaptureStore } from './capture-store.ts'
import { cancelActiveWarmup, runEncoderWarmup } from './encoder-warmup.ts'
import { diskGoneText, lossText, tellNoVideo, withdrawNoVideo } from './tell-no-video.ts'
import { tellResolutionFallback, type ResolutionFallback } from './tell-resolution-fallback.ts'

const RELIST_DELAY_MS = 1000

interface ControllerOptions {
  api: MeetingMediaApi
  browser?: CaptureBrowser
  onResolutionFallback?: (fallback: ResolutionFallback) => void
}

/** What a start is to record, and how. */
interface CapturePlan {
  /** Empty when a reload has found none: then the session only waits for another choice. */
  sourceId: string
  meetingId: string | undefined
  format: RecordingFormat
  requestedResolution: VideoResolution
  /** The first one to try. */
  resolution: VideoResolution
  /** The open session to go on with, in place of a new one. */
  sessionId: string | undefined
}

/** A session that is being ended or has ended, and what the main process has said of that. It may say so early, late or never. */
interface Ending {
  session: ActiveCapture
  /** The main process has begun it, and not this page. */
  nativeStopping: boolean
  result?: CaptureResult
  failure?: string
  /** Called when one of the two has come. */
  onReport?: () => void
}

export function createMeetingMediaPocController(options: ControllerOptions): MeetingMediaController {
  return new MeetingMediaController(options)
}

/** Records a screen or a window as video beside a meeting's sound. One start, one stop and one listing run at a time. */
export class MeetingMediaController {
  readonly #api: MeetingMediaApi
  readonly #browser: CaptureBrowser
  readonly #onResolutionFallback: (fallback: ResolutionFallback) => void
  readonly #store: CaptureStore
  #session: ActiveCapture | undefined
  #ending: Ending | undefined
  /** Settled when the latest start has come to something. */
  #startTask = Promise.resolve()
  /** Runs from a start to the end of its pictures. */
  #filmTask: Promise<void> | undefined
  #stopTask: Promise<FinishedCapture | null> | undefined
  #refreshTask: Promise<MeetingMediaSource[]> | undefined
  /** Calls off the latest start with its retries, or the search for a paused capture. */
  #startCancellation = new AbortController()
  #terminalReason: MeetingMediaStopReason = 'user'
  #unsubscribeEvents: (() => void) | undefined
  #isDisposed = false

  constructor({ api, browser = defaultBrowser, onResolutionFallback = tellResolutionFallback }: ControllerOptions) {
    this.#api = api
    this.#browser = browser
    this.#onResolutionFallback = onResolutionFallback
    this.#store = new CaptureStore(api)
  }

  readonly getState = (): MeetingMediaCaptureState => this.#store.state

  /** A controller that was disposed of works again. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.#isDisposed = false
    this.#store.listeners.add(listener)
    return () => void this.#store.listeners.delete(listener)
  }

  refreshWindows(): Promise<MeetingMediaSource[]> {
    return (this.#refreshTask ??= this.#listSources().finally(() => (this.#refreshTask = undefined)))
  }

  /** Records one of the listed sources, and goes on with a session that has lost its own. A failure ends in the status "error". */
  start(sourceId: string, meetingId?: string): Promise<void> {
    if (!this.getState().windows.some(({ id }) => id === sourceId)) return this.#startTask
    const { id, encoding } = this.#session ?? {}
    const requestedResolution = encoding?.requestedResolution ?? getMeetingMediaRecordingResolution()
    const resolution = encoding?.resolution ?? requestedResolution
    const format = encoding?.format ?? getMeetingMediaRecordingFormat()
    return this.#start({ sourceId, meetingId, format, requestedResolution, resolution, sessionId: id })
  }

  /** With "page-left" nothing of the capture is shown afterwards. */
  stop(reason: MeetingMediaStopReason = 'user'): Promise<FinishedCapture | null> {
    this.#startCancellation.abort(cancellation('Capture start was cancelled.'))
    if (reason === 'page-left') this.#store.turnTo()
    if (this.#stopTask) return this.#stopTask
    this.#terminalReason = reason
    return this.#isInUse ? this.#trackStop(this.#stop(reason)) : Promise.resolve(this.#afterStop(reason))
  }

  /** Takes up the meeting's capture that a reload of the page has cut, and goes on with it. Answers whether there is one. */
  async resumePausedCapture(meetingId: string): Promise<boolean> {
    if (this.#isInUse) return false
    const { signal } = (this.#startCancellation = new AbortController())
    for (;;) {
      // The main process gives the capture up after a while, which ends this.
      const paused = await this.#api.getResumableCapture().catch(() => null)
      if (!paused || paused.meetingId !== meetingId) return false
      const sources = await this.refreshWindows().catch(() => [])
      const { sessionId, sourceId, format, resolution = getMeetingMediaRecordingResolution() } = paused
      if (signal.aborted) {
        await this.#api.stop(sessionId, this.#terminalReason).catch(() => {})
        return false
      }
      // A listing that failed or is empty says nothing of the source.
      if (sources.length > 0) {
        const listedId = sources.find(({ id }) => id === sourceId)?.id ?? ''
        await this.#start({ sourceId: listedId, meetingId, format, requestedResolution: resolution, resolution, sessionId })
      }
      if (this.#session) return true
      await wait(RELIST_DELAY_MS)
    }
  }

  exportPlayback(): Promise<MeetingMediaPlayback> {
    return this.#store.exportPlayback()
  }

  async loadLatestRecording(meetingId: string): Promise<void> {
    // A running capture must never look like none.
    if (!this.#isInUse) await this.#store.loadLatestRecording(meetingId)
  }

  /** Starts the encoder once for the stored settings. */
  async warmup(): Promise<void> {
    const [format, resolution] = [getMeetingMediaRecordingFormat(), getMeetingMediaRecordingResolution()]
    const encoding = this.#isDisposed ? undefined : this.#encodingFor({ format, requestedResolution: resolution }, resolution)
    if (!encoding) return
    await cancelActiveWarmup(encoding.mimeType)
    if (!this.#isDisposed) await runEncoderWarmup(this.#browser, encoding.mimeType, encoding.videoBitsPerSecond)
  }

  cancelWarmup(): Promise<void> {
    return cancelActiveWarmup()
  }

  async chooseDirectory(): Promise<string | null> {
    const directory = await this.#api.chooseOutputDirectory()
    if (directory) this.setDirectory(directory)
    return directory
  }

  setDirectory(directory: string | null): void {
    this.#store.patch({ directory })
  }

  revealOutput(): Promise<void> {
    return this.#api.revealOutput(this.#store.lastSessionId)
  }

  async dispose(): Promise<void> {
    if (this.#isDisposed) return
    this.#isDisposed = true
    // The state tells of a stop that fails.
    await Promise.all([cancelActiveWarmup(), this.stop('page-left').catch(() => {})])
    if (!this.#isDisposed) return
    this.#unsubscribeEvents?.()
    this.#unsubscribeEvents = undefined
    this.#store.listeners.clear()
  }

  get #isInUse(): boolean {
    return this.#session !== undefined || this.#filmTask !== undefined
  }

  async #listSources(): Promise<MeetingMediaSource[]> {
    // Whoever chooses anew has read it, or does so beside the list.
    withdrawNoVideo()
    // A session that waits for another source goes on saying why.
    const show = (windows: MeetingMediaSource[], error: string | null) =>
      this.#store.patch(this.#session ? { windows } : { windows, error })
    try {
      const windows = await withRejectingTimeout(this.#api.listWindows(), 'Source enumeration timed out.', LISTING_FAILED)
      show(windows, null)
      return windows
    } catch (failure) {
      show([], messageFor(failure))
      throw failure
    }
  }

  #start(plan: CapturePlan): Promise<void> {
    if (this.#filmTask || this.#stopTask || this.#isDisposed) return this.#startTask
    activeRealCaptureOwners.add(this)
    this.#unsubscribeEvents ??= this.#api.onEvent((event) => this.#hear(event))
    const { signal } = (this.#startCancellation = new AbortController())
    this.#ending = undefined
    this.#store.turnTo(plan)
    this.#startTask = new Promise((resolve) => {
      this.#filmTask = this.#film(plan, signal, resolve).finally(() => {
        this.#filmTask = undefined
        if (!this.#session) activeRealCaptureOwners.delete(this)
        resolve()
      })
    })
    const source = this.getState().windows.find(({ id }) => id === plan.sourceId)
    if (source)
      this.#store.patch({
        ...NO_CAPTURE,
        status: 'starting',
        sourceKind: source.kind,
        sourceName: source.name,
        sourceAppName: source.appName ?? null
      })
    return this.#startTask
  }

  /** Goes down the resolutions until the encoder takes one, and films until a stop. Whatever else ends that is told. */
  async #film(plan: CapturePlan, cancelled: AbortSignal, onStarted: () => void): Promise<void> {
    try {
      await cancelActiveWarmup()
      for (const resolution of resolutionLadderFor(plan.resolution)) {
        const encoding = this.#encodingFor(plan, resolution)
        if (!encoding) continue
        cancelled.throwIfAborted()
        const session = (this.#session = await this.#openSession(plan, encoding))
        const hasVideo = plan.sessionId !== undefined
        plan.sessionId = session.id
        // The stop that came meanwhile also ends the session.
        if (cancelled.aborted) return
        const onRecording = () => {
          this.#store.patch({ status: 'recording', error: null })
          onStarted()
        }
        const failure = plan.sourceId ? await session.film(onRecording) : undefined
        if (this.#ending) return
        // A meeting has one video, so a session that has some of it stays open for the next choice.
        if (!hasVideo && !session.hasFilmed) {
          this.#session = plan.sessionId = undefined
          if (!(await session.finalize(STOP_REASONS.find((reason) => reason === failure) ?? 'start-error'))) throw failure
        }
        if (!session.retryResolution) throw failure
        recordVideoImpact(session.id, 'encoder-retry')
      }
      throw new Error(`The selected ${plan.format.toUpperCase()} recording format is not supported.`)
    } catch (failure) {
      if (cancelled.aborted) return this.#store.patch({ status: 'stopped', error: null })
      // A reload then goes on with nothing that its user has not chosen.
      if (this.#session) this.#api.resumeCapture(this.#session.id, '').catch(() => {})
      const error = lossText(failure, plan.sourceId)
      tellNoVideo(error)
      this.#store.patch({ status: 'error', error, previewDataUrl: null })
    }
  }

  #encodingFor({ format, requestedResolution }: Pick<CapturePlan, 'format' | 'requestedResolution'>, resolution: VideoResolution) {
    const mimeType = mimeTypeFor(format, resolution, this.#browser.isTypeSupported)
    const videoBitsPerSecond = meetingMediaVideoBitrateFor(format, resolution, getMeetingMediaCaptureVideoBitrate())
    return mimeType ? { format, requestedResolution, resolution, mimeType, videoBitsPerSecond } : undefined
  }

  async #openSession({ sourceId, meetingId, format, sessionId }: CapturePlan, encoding: CaptureEncoding): Promise<ActiveCapture> {
    const askedAt = performance.now()
    const opened = await (sessionId
      ? this.#api.resumeCapture(sessionId, sourceId)
      : this.#api.start({ sourceId, format, includeAudio: true, meetingId }))
    logStartupStage('api.start', askedAt)
    const { requestedResolution, resolution: actualResolution } = encoding
    return new ActiveCapture(opened, encoding, {
      api: this.#api,
      browser: this.#browser,
      onFirstChunk: () => actualResolution !== requestedResolution && this.#onResolutionFallback({ requestedResolution, actualResolution }),
      onPreview: (previewDataUrl) => this.#store.patch({ previewDataUrl })
    })
  }

  async #stop(reason: MeetingMediaStopReason): Promise<FinishedCapture | null> {
    // A session may just be being opened.
    if (!this.#session) await this.#filmTask
    return this.#session ? await this.#end({ session: this.#session, nativeStopping: false }) : this.#afterStop(reason)
  }

  #trackStop(task: Promise<FinishedCapture | null>): Promise<FinishedCapture | null> {
    return (this.#stopTask = task
      .catch((failure: unknown) => {
        this.#store.patch({ status: 'error', error: messageFor(failure) })
        throw failure
      })
      .finally(() => (this.#stopTask = undefined)))
  }

  #afterStop(reason: MeetingMediaStopReason): FinishedCapture | null {
    withdrawNoVideo()
    if (reason === 'page-left') this.#store.patch(NO_CAPTURE)
    return this.getState().result
  }

  async #end(ending: Ending): Promise<FinishedCapture | null> {
    const { session } = ending
    this.#ending = ending
    withdrawNoVideo()
    const reported = new Promise<void>((resolve) => (ending.onReport = resolve))
    try {
      const cleanup = session.cleanupBrowser()
      this.#store.patch({ status: 'stopping', error: null, previewDataUrl: null })
      await cleanup
      // After a sign-out no report comes.
      if (ending.nativeStopping) await withFallback(reported, () => {})
      else ending.result = (await session.finalize(session.hasLostChunks ? 'write-error' : this.#terminalReason)) ?? ending.result
      await this.#filmTask
    } finally {
      this.#session = undefined
      activeRealCaptureOwners.delete(this)
    }
    if (this.#store.lastSessionId !== session.id) return this.#afterStop('page-left')
    ending.onReport = () => this.#store.lastSessionId === session.id && this.#showEnding(ending)
    this.#showEnding(ending)
    return this.getState().result
  }

  #showEnding({ session, nativeStopping, result, failure }: Ending): void {
    if (result) this.#store.showResult({ ...result, partial: result.partial || session.cleanupTimedOut })
    else if (failure !== undefined) this.#store.patch({ status: 'error', error: messageFor(failure) })
    else if (nativeStopping) this.#store.patch({ status: 'stopped' })
    else this.#store.showResult({ root: session.root, partial: true })
  }

  #hear(event: MeetingMediaEvent): void {
    if (event.type === 'playback-ready') return this.#store.showPlayback(event.sessionId, event.meetingId, event.playback)
    const session = this.#session
    if (session?.id === event.sessionId && this.#ending?.session !== session) {
      session.abandon()
      // The state tells of a stop that fails.
      this.#trackStop(this.#end({ session, nativeStopping: true })).catch(() => {})
    }
    if (event.type === 'stopping') {
      if (event.cannotWrite) tellNoVideo(diskGoneText())
      return
    }
    const ending = this.#ending
    // An error after the result is only about the list of recordings: the video itself is whole.
    if (ending?.session.id !== event.sessionId || ending.result) return
    if (event.type === 'error') ending.failure = event.message
    else ending.result = resultOf(event)
    ending.onReport?.()
  }
}

function resultOf({ type: _type, sessionId: _sessionId, ...result }: Extract<MeetingMediaEvent, { type: 'stopped' }>): CaptureResult {
  return result
}
