import { LISTING_FAILED, type MeetingMediaSource } from '#shared/media/capture-source.ts'
import { STOP_REASONS, type CaptureResult, type MeetingMediaEvent, type MeetingMediaStopReason } from '#shared/media/capture.ts'
import type { MeetingMediaPlayback } from '#shared/media/meeting-recording.ts'
import { wait } from '../../../base/time/wait.ts'
import { messageFor } from '../errors/present-meeting-media-error.ts'
import { ActiveCapture, type CaptureSurroundings, type MeetingMediaApi } from './active-capture.ts'
import { withFallback, withRejectingTimeout } from './bounded-waits.ts'
import { defaultBrowser } from './capture-browser.ts'
import { logStartupStage, recordVideoImpact } from './capture-diagnostics.ts'
import { encodingFor, resolutionLadderFor, storedVideoChoice, type CaptureEncoding, type VideoChoice } from './capture-formats.ts'
import { activeRealCaptureOwners } from './capture-owners.ts'
import { NO_CAPTURE, type FinishedCapture, type MeetingMediaCaptureState } from './capture-state.ts'
import { CaptureStore } from './capture-store.ts'
import { cancelActiveWarmup, runEncoderWarmup } from './encoder-warmup.ts'
import { diskGoneText, lossText, tellNoVideo, withdrawNoVideo } from './tell-no-video.ts'
import { tellResolutionFallback } from './tell-resolution-fallback.ts'

const RELIST_DELAY_MS = 1000

interface ControllerOptions extends Partial<Omit<CaptureSurroundings, 'onPreview'>> {
  api: MeetingMediaApi
}

/** What a start is to record, and how. The resolution is the first one to try. */
interface CapturePlan extends VideoChoice {
  /** Empty when a reload has found none: then the session only waits for another choice. */
  sourceId: string
  meetingId: string | undefined
  /** The open session to go on with, in place of a new one. */
  sessionId: string | undefined
}

/** From a start to the end of its pictures. */
interface Filming {
  name: 'filming'
  meetingId: string | undefined
  /** Missing while a new one is opened. */
  session: ActiveCapture | undefined
  cancellation: AbortController
  /** Settled when it records, or never will. */
  started: Promise<void>
  ended: Promise<void>
}

/** The end of a session, and what the main process says of it. That may come early, late or never. */
interface Ending {
  session: ActiveCapture
  /** Missing where the main process has begun the end, and not this page. */
  reason: MeetingMediaStopReason | undefined
  result?: CaptureResult
  failure?: string
  /** Called when one of the two has come. */
  onReport?: () => void
}

/**
 *           start                   stop
 *     idle ───────▶ filming ─────────────────▶ stopping ──▶ idle
 *      ▲             │   │ ▲                     ▲
 *      └─────────────┘   ▼ │ another source      │ stop
 *       no video yet    waiting ─────────────────┘
 */
type Phase =
  | { name: 'idle'; ending?: Ending }
  | Filming
  | { name: 'waiting'; session: ActiveCapture }
  | { name: 'stopping'; ending: Ending; outcome: Promise<FinishedCapture | null> }

export function createMeetingMediaPocController(options: ControllerOptions): MeetingMediaController {
  return new MeetingMediaController(options)
}

/** Records a screen or a window as video beside a meeting's sound. One start, one stop and one listing run at a time. */
export class MeetingMediaController {
  readonly #api: MeetingMediaApi
  readonly #store: CaptureStore
  readonly #around: CaptureSurroundings
  #phase: Phase = { name: 'idle' }
  #refreshTask: Promise<MeetingMediaSource[]> | undefined
  /** Ends the search for a paused capture. Every stop aborts it, with its reason. */
  #resumption = new AbortController()
  #unsubscribeEvents: (() => void) | undefined
  #isDisposed = false

  constructor({ api, browser = defaultBrowser, onResolutionFallback = tellResolutionFallback }: ControllerOptions) {
    this.#api = api
    this.#store = new CaptureStore(api)
    this.#around = { api, browser, onResolutionFallback, onPreview: (previewDataUrl) => this.#store.patch({ previewDataUrl }) }
  }

  readonly getState = (): MeetingMediaCaptureState => this.#store.state

  /** Also makes a controller that was disposed of work again. */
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
    if (!this.#listed(sourceId)) return Promise.resolve()
    const { id: sessionId, encoding = storedVideoChoice() } = this.#session ?? {}
    return this.#start({ ...encoding, sourceId, meetingId, sessionId })
  }

  /** With "page-left" nothing of the capture is shown afterwards. */
  stop(reason: MeetingMediaStopReason = 'user'): Promise<FinishedCapture | null> {
    this.#resumption.abort(reason)
    if (reason === 'page-left') this.#store.turnTo()
    const phase = this.#phase
    if (phase.name === 'stopping') return phase.outcome
    if (this.#session) return this.#end(this.#session, reason)
    if (phase.name !== 'filming') return Promise.resolve(this.#afterStop(reason))
    phase.cancellation.abort()
    return phase.ended.then(() => this.stop(reason))
  }

  /** Takes up the meeting's capture that a reload of the page has cut, and goes on with it. Answers whether there is one. */
  async resumePausedCapture(meetingId: string): Promise<boolean> {
    if (this.#phase.name !== 'idle') return false
    const { signal } = (this.#resumption = new AbortController())
    for (;;) {
      // The main process gives the capture up after a while, which ends this.
      const paused = await this.#api.getResumableCapture().catch(() => null)
      if (!paused || paused.meetingId !== meetingId) return false
      const sources = await this.refreshWindows().catch(() => [])
      const { sessionId, sourceId, format, resolution = storedVideoChoice().resolution } = paused
      if (signal.aborted) {
        await this.#api.stop(sessionId, signal.reason).catch(() => {})
        return false
      }
      // A listing that failed or is empty says nothing of the source.
      if (sources.length > 0) {
        const listedId = sources.find(({ id }) => id === sourceId)?.id ?? ''
        await this.#start({ sourceId: listedId, meetingId, format, requestedResolution: resolution, resolution, sessionId })
      }
      if (this.#phase.name !== 'idle') return true
      await wait(RELIST_DELAY_MS)
    }
  }

  exportPlayback(): Promise<MeetingMediaPlayback> {
    return this.#store.exportPlayback()
  }

  async loadLatestRecording(meetingId: string): Promise<void> {
    // A running capture must never look like none.
    if (this.#phase.name === 'idle') await this.#store.loadLatestRecording(meetingId)
  }

  /** Starts the encoder once for the stored settings. */
  async warmup(): Promise<void> {
    const encoding = this.#isDisposed ? undefined : encodingFor(storedVideoChoice(), this.#around.browser.isTypeSupported)
    if (!encoding) return
    await cancelActiveWarmup(encoding.mimeType)
    if (!this.#isDisposed) await runEncoderWarmup(this.#around.browser, encoding.mimeType, encoding.videoBitsPerSecond)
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

  /** The open session that nothing has stopped. */
  get #session(): ActiveCapture | undefined {
    return 'session' in this.#phase ? this.#phase.session : undefined
  }

  #listed(sourceId: string): MeetingMediaSource | undefined {
    return this.getState().windows.find(({ id }) => id === sourceId)
  }

  #turnTo(phase: Phase): void {
    this.#phase = phase
    if (phase.name === 'idle') activeRealCaptureOwners.delete(this)
    else activeRealCaptureOwners.add(this)
  }

  async #listSources(): Promise<MeetingMediaSource[]> {
    // The notice leads to this list, beside which its text stands too.
    withdrawNoVideo()
    // A session that waits for another source goes on saying why.
    const show = (windows: MeetingMediaSource[], error: string | null) =>
      this.#store.patch(this.#phase.name === 'idle' ? { windows, error } : { windows })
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
    const phase = this.#phase
    if (phase.name === 'filming') return phase.started
    if (phase.name === 'stopping' || this.#isDisposed) return Promise.resolve()
    this.#unsubscribeEvents ??= this.#api.onEvent((event) => this.#hear(event))
    let resolveStarted = () => {}
    const onRecording = () => {
      this.#store.patch({ status: 'recording', error: null })
      resolveStarted()
    }
    const filming: Filming = {
      name: 'filming',
      meetingId: plan.meetingId,
      session: this.#session,
      cancellation: new AbortController(),
      started: new Promise((resolve) => (resolveStarted = resolve)),
      ended: cancelActiveWarmup()
        .then(() => this.#film(plan, filming, onRecording))
        .finally(() => resolveStarted())
    }
    this.#turnTo(filming)
    this.#store.turnTo(filming)
    const source = this.#listed(plan.sourceId)
    if (source) {
      const { kind: sourceKind, name: sourceName, appName: sourceAppName = null } = source
      this.#store.patch({ ...NO_CAPTURE, status: 'starting', sourceKind, sourceName, sourceAppName })
    }
    return filming.started
  }

  /** Goes down the resolutions until the encoder takes one, and films until a stop. Whatever else ends that is told. */
  async #film(plan: CapturePlan, filming: Filming, onRecording: () => void): Promise<void> {
    const { signal } = filming.cancellation
    const isShared = this.#listed(plan.sourceId)?.portal !== undefined
    try {
      for (const resolution of resolutionLadderFor(plan.resolution)) {
        const encoding = encodingFor({ ...plan, resolution }, this.#around.browser.isTypeSupported)
        if (!encoding) continue
        signal.throwIfAborted()
        const session = (filming.session = await this.#openSession(plan, encoding))
        signal.throwIfAborted()
        const failure = plan.sourceId ? await session.film(onRecording, isShared) : undefined
        signal.throwIfAborted()
        // A meeting has one video, so a session that has some of it stays open for the next choice.
        if (!plan.sessionId && !session.hasFilmed) {
          filming.session = undefined
          if (!(await session.finalize(STOP_REASONS.find((reason) => reason === failure) ?? 'start-error'))) throw failure
        }
        if (!session.retryResolution) throw failure
        recordVideoImpact(session.id, 'encoder-retry')
      }
      throw new Error(`The selected ${plan.format.toUpperCase()} recording format is not supported.`)
    } catch (failure) {
      if (this.#phase !== filming) return
      const { session } = filming
      this.#turnTo(session ? { name: 'waiting', session } : { name: 'idle' })
      // The stop goes on from here, with the session.
      if (signal.aborted && session) return
      // The desktop asked what to show, and its user would rather not: that is no failure.
      const isDeclined = isShared && failure instanceof DOMException && failure.name === 'AbortError'
      if (signal.aborted || (isDeclined && !session)) return this.#store.patch({ status: 'stopped', error: null })
      // A reload then goes on with nothing that its user has not chosen.
      if (session) this.#api.resumeCapture(session.id, '').catch(() => {})
      const error = lossText(failure, plan.sourceId, isShared)
      tellNoVideo(error)
      this.#store.patch({ status: 'error', error, previewDataUrl: null })
    }
  }

  async #openSession({ sourceId, meetingId, format, sessionId }: CapturePlan, encoding: CaptureEncoding): Promise<ActiveCapture> {
    const askedAt = performance.now()
    const opened = await (sessionId
      ? this.#api.resumeCapture(sessionId, sourceId)
      : this.#api.start({ sourceId, format, includeAudio: true, meetingId }))
    logStartupStage('api.start', askedAt)
    return new ActiveCapture(opened, encoding, this.#around)
  }

  #end(session: ActiveCapture, reason?: MeetingMediaStopReason): Promise<FinishedCapture | null> {
    if (this.#phase.name === 'filming') this.#phase.cancellation.abort()
    const ending: Ending = { session, reason }
    const outcome = this.#finish(ending)
      .catch((failure: unknown) => {
        this.#store.patch({ status: 'error', error: messageFor(failure) })
        throw failure
      })
      .finally(() => this.#turnTo({ name: 'idle', ending }))
    this.#turnTo({ name: 'stopping', ending, outcome })
    return outcome
  }

  async #finish(ending: Ending): Promise<FinishedCapture | null> {
    const { session, reason } = ending
    const reported = new Promise<void>((resolve) => (ending.onReport = resolve))
    const endedAt = Date.now()
    withdrawNoVideo()
    const cleanup = session.cleanupBrowser()
    this.#store.patch({ status: 'stopping', error: null, previewDataUrl: null })
    await cleanup
    if (reason) ending.result = (await session.finalize(session.hasLostChunks ? 'write-error' : reason, endedAt)) ?? ending.result
    // After a sign-out no report comes.
    else await withFallback(reported, () => {})
    if (this.#store.lastSessionId !== session.id) return this.#afterStop('page-left')
    ending.onReport = () => this.#store.lastSessionId === session.id && this.#showEnding(ending)
    this.#showEnding(ending)
    return this.getState().result
  }

  #afterStop(reason: MeetingMediaStopReason): FinishedCapture | null {
    withdrawNoVideo()
    if (reason === 'page-left') this.#store.patch(NO_CAPTURE)
    return this.getState().result
  }

  #showEnding({ session, reason, result, failure }: Ending): void {
    if (result) this.#store.showResult({ ...result, partial: result.partial || session.cleanupTimedOut })
    else if (failure !== undefined) this.#store.patch({ status: 'error', error: messageFor(failure) })
    else if (reason) this.#store.showResult({ root: session.root, partial: true })
    else this.#store.patch({ status: 'stopped' })
  }

  #hear(event: MeetingMediaEvent): void {
    if (event.type === 'playback-ready') return this.#store.showPlayback(event.sessionId, event.meetingId, event.playback)
    const session = this.#session
    if (session?.id === event.sessionId) {
      session.abandon()
      // The state tells of a stop that fails.
      this.#end(session).catch(() => {})
    }
    if (event.type === 'stopping') return event.cannotWrite ? tellNoVideo(diskGoneText()) : undefined
    const ending = 'ending' in this.#phase ? this.#phase.ending : undefined
    // An error after the result is only about the list of recordings: the video itself is whole.
    if (ending?.session.id !== event.sessionId || ending.result) return
    if (event.type === 'error') ending.failure = event.message
    else ending.result = event
    ending.onReport?.()
  }
}
