import type { VideoResolution } from '#shared/media/capture-diagnostics.ts'
import { LISTING_FAILED, type MeetingMediaSource } from '#shared/media/capture-source.ts'
import type { CaptureResult, MeetingMediaEvent, MeetingMediaStopReason } from '#shared/media/capture.ts'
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
import { cancellation, unlessAborted, withFallback, withRejectingTimeout } from './bounded-waits.ts'
import { defaultBrowser, type CaptureBrowser } from './capture-browser.ts'
import { logStartupStage, recordVideoImpact, type CaptureEncoding } from './capture-diagnostics.ts'
import { mimeTypeFor, resolutionLadderFor } from './capture-formats.ts'
import { activeRealCaptureOwners } from './capture-owners.ts'
import { isCaptureBusy, NO_CAPTURE, type FinishedCapture, type MeetingMediaCaptureState } from './capture-state.ts'
import { CaptureStore } from './capture-store.ts'
import { cancelActiveWarmup, runEncoderWarmup } from './encoder-warmup.ts'
import { diskGoneText, sourceGoneText, tellNoVideo, withdrawNoVideo } from './tell-no-video.ts'
import { tellResolutionFallback, type ResolutionFallback } from './tell-resolution-fallback.ts'

const RELIST_DELAY_MS = 1000
const SOURCE_IS_GONE: MeetingMediaStopReason[] = ['source-ended', 'source-closed']

interface ControllerOptions {
  api: MeetingMediaApi
  browser?: CaptureBrowser
  onResolutionFallback?: (fallback: ResolutionFallback) => void
}

/** What a start is to record, and how. */
interface CapturePlan {
  sourceId: string
  meetingId: string | undefined
  format: RecordingFormat
  requestedResolution: VideoResolution
  /** The first one to try. */
  resolution: VideoResolution
  /** The paused session to go on with, in place of a new one. */
  resumedSessionId?: string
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
  #startTask: Promise<void> | undefined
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
    const { id, encoding } = this.#session ?? {}
    const requestedResolution = encoding?.requestedResolution ?? getMeetingMediaRecordingResolution()
    const resolution = encoding?.resolution ?? requestedResolution
    const format = encoding?.format ?? getMeetingMediaRecordingFormat()
    return this.#start({ sourceId, meetingId, format, requestedResolution, resolution, resumedSessionId: id })
  }

  /** With "page-left" nothing of the capture is shown afterwards. */
  stop(reason: MeetingMediaStopReason = 'user'): Promise<FinishedCapture | null> {
    if (reason !== 'start-error' && reason !== 'recorder-error') this.#cancelStart()
    if (reason === 'page-left') this.#store.turnTo()
    if (this.#stopTask) return this.#stopTask
    this.#terminalReason = reason
    if (this.#session) return this.#trackStop(this.#end({ session: this.#session, nativeStopping: false }))
    if (this.#startTask) return this.#trackStop(this.#startTask.then(() => this.#afterStop(reason)))
    return Promise.resolve(this.#afterStop(reason))
  }

  /** Goes on with the meeting's capture that a reload of the page has cut. Answers whether there was one, and it runs again. */
  async resumePausedCapture(meetingId: string): Promise<boolean> {
    if (isCaptureBusy(this.getState().status)) return false
    const { signal } = (this.#startCancellation = new AbortController())
    for (;;) {
      // The main process gives the capture up after a while, which ends this.
      const paused = await this.#api.getResumableCapture().catch(() => null)
      if (!paused || paused.meetingId !== meetingId) return false
      const sources = await this.refreshWindows().catch(() => [])
      const { sessionId, sourceId, format, resolution = getMeetingMediaRecordingResolution() } = paused
      // A listing that failed or is empty says nothing of the source.
      if (signal.aborted || (sources.length > 0 && !sources.some(({ id }) => id === sourceId))) {
        await this.#api.stop(sessionId, signal.aborted ? this.#terminalReason : 'source-ended').catch(() => {})
        return false
      }
      if (sources.length > 0) {
        await this.#start({ sourceId, meetingId, format, requestedResolution: resolution, resolution, resumedSessionId: sessionId })
        return this.getState().status === 'recording'
      }
      await wait(RELIST_DELAY_MS)
    }
  }

  exportPlayback(): Promise<MeetingMediaPlayback> {
    return this.#store.exportPlayback()
  }

  async loadLatestRecording(meetingId: string): Promise<void> {
    // A running capture must never look like none.
    if (!this.#session && !isCaptureBusy(this.getState().status)) await this.#store.loadLatestRecording(meetingId)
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

  #cancelStart(): void {
    this.#startCancellation.abort(cancellation('Capture start was cancelled.'))
  }

  #start(plan: CapturePlan): Promise<void> {
    const { status, windows } = this.getState()
    const source = windows.find(({ id }) => id === plan.sourceId)
    if (this.#startTask || this.#stopTask || this.#isDisposed || isCaptureBusy(status) || !source)
      return this.#startTask ?? Promise.resolve()
    activeRealCaptureOwners.add(this)
    this.#unsubscribeEvents ??= this.#api.onEvent((event) => this.#hear(event))
    this.#startCancellation = new AbortController()
    this.#ending = undefined
    this.#store.turnTo({ meetingId: plan.meetingId, sessionId: plan.resumedSessionId })
    const task = (this.#startTask = this.#runStart(plan, this.#startCancellation.signal).finally(() => {
      this.#startTask = undefined
      if (!this.#session) activeRealCaptureOwners.delete(this)
    }))
    this.#store.patch({
      ...NO_CAPTURE,
      status: 'starting',
      sourceKind: source.kind,
      sourceName: source.name,
      sourceAppName: source.appName ?? null
    })
    return task
  }

  /** Goes down the resolutions until the encoder takes one. */
  async #runStart(plan: CapturePlan, cancelled: AbortSignal): Promise<void> {
    try {
      await cancelActiveWarmup()
      for (const resolution of resolutionLadderFor(plan.resolution)) {
        const encoding = this.#encodingFor(plan, resolution)
        if (!encoding) continue
        cancelled.throwIfAborted()
        if ((await this.#attempt(await this.#openSession(plan, encoding), plan, cancelled)) === 'settled') return
      }
      throw new Error(`The selected ${plan.format.toUpperCase()} recording format is not supported.`)
    } catch (failure) {
      if (cancelled.aborted) this.#store.patch({ status: 'stopped', error: null })
      else this.#lackVideo(messageFor(failure))
    }
  }

  #encodingFor({ format, requestedResolution }: Pick<CapturePlan, 'format' | 'requestedResolution'>, resolution: VideoResolution) {
    const mimeType = mimeTypeFor(format, resolution, this.#browser.isTypeSupported)
    const videoBitsPerSecond = meetingMediaVideoBitrateFor(format, resolution, getMeetingMediaCaptureVideoBitrate())
    return mimeType ? { format, requestedResolution, resolution, mimeType, videoBitsPerSecond } : undefined
  }

  async #openSession(plan: CapturePlan, encoding: CaptureEncoding): Promise<ActiveCapture> {
    const { sourceId, meetingId, format, resumedSessionId } = plan
    const askedAt = performance.now()
    const opened = await (resumedSessionId
      ? this.#api.resumeCapture(resumedSessionId, sourceId)
      : this.#api.start({ sourceId, format, includeAudio: true, meetingId }))
    logStartupStage('api.start', askedAt)
    const { requestedResolution, resolution: actualResolution } = encoding
    const session: ActiveCapture = new ActiveCapture({ meetingId, ...opened }, encoding, {
      api: this.#api,
      browser: this.#browser,
      requestStop: (reason) => void this.#requestStop(session, plan, reason),
      onFirstChunk: () => actualResolution !== requestedResolution && this.#onResolutionFallback({ requestedResolution, actualResolution }),
      onPreview: (previewDataUrl) => this.#store.patch({ previewDataUrl })
    })
    return session
  }

  /**
   * Fails with what kept the session from recording, unless a lower resolution may help or a stop has taken the session over.
   * One that has filmed something else before stays open for the next choice.
   */
  async #attempt(session: ActiveCapture, { resumedSessionId }: CapturePlan, cancelled: AbortSignal): Promise<'settled' | 'lower'> {
    const stopRequested = () => this.#ending?.session === session
    try {
      cancelled.throwIfAborted()
      this.#session = session
      this.#store.turnTo({ meetingId: session.meetingId, sessionId: session.id })
      await session.begin()
      if (!stopRequested()) this.#store.patch({ status: 'recording', error: null })
      return 'settled'
    } catch (failure) {
      await session.cleanupBrowser()
      if (stopRequested()) return 'settled'
      if (resumedSessionId && !cancelled.aborted) {
        if (session.retryResolution) return 'lower'
        throw failure
      }
      this.#session = undefined
      const finalized = session.finalize(cancelled.aborted ? this.#terminalReason : 'start-error')
      if (cancelled.aborted || !session.retryResolution) {
        await finalized
        throw failure
      }
      recordVideoImpact(session.id, 'encoder-retry')
      if (await unlessAborted(finalized, cancelled)) return 'lower'
      throw new Error('The failed capture session did not finalize.', { cause: failure })
    }
  }

  /** The capture cannot go on. Where only its encoder refused the size, it starts again smaller. */
  async #requestStop(session: ActiveCapture, plan: CapturePlan, reason: MeetingMediaStopReason): Promise<void> {
    if (session !== this.#session) return
    const { status, sourceKind } = this.getState()
    const isSourceGone = SOURCE_IS_GONE.includes(reason)
    const isVainChoice = plan.resumedSessionId !== undefined && !session.hasFilmed
    if ((isSourceGone && status === 'recording') || isVainChoice)
      return await this.#awaitOtherSource(session, isSourceGone ? sourceGoneText(sourceKind) : messageFor(reason))
    this.#terminalReason = reason
    // The state tells of a stop that fails.
    await this.stop(reason).catch(() => {})
    const resolution = session.retryResolution
    const nativeStopConfirmed = this.#ending?.session === session && !this.#ending.nativeStopping && this.#ending.result
    if (resolution && nativeStopConfirmed && !this.#startCancellation.signal.aborted)
      await this.#start({ ...plan, resolution, resumedSessionId: undefined })
  }

  /** The sound goes on, and so does the video as soon as the user has chosen something else to film. */
  async #awaitOtherSource(session: ActiveCapture, error: string): Promise<void> {
    await session.cleanupBrowser()
    // A start that this has cut short may go on with a lower resolution.
    await this.#startTask
    if (session !== this.#session || this.#ending?.session === session) return
    if (session.hasLostChunks) await this.stop('write-error').catch(() => {})
    else this.#lackVideo(error)
  }

  #lackVideo(error: string): void {
    tellNoVideo(error)
    this.#store.patch({ status: 'error', error, previewDataUrl: null })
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
      await this.#startTask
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
