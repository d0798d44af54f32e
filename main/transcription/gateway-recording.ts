import { type EventEmitter, once } from 'node:events'
import { setImmediate as nextTurn, setTimeout as delay } from 'node:timers/promises'
import { type CaptureMode, channelsForMode } from '#shared/recording/capture-mode.ts'
import type { TopologyRollover } from '#shared/recording/recording-diagnostics.ts'
import type { RecordingNeed } from '#shared/recording/recording-events.ts'
import { START_WITHDRAWN_MESSAGE } from '#shared/recording/recording-state.ts'
import { detach } from '../core/detach.ts'
import { addRecordingBreadcrumb } from '../core/errors/error-reporting.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { network } from '../core/network/network.ts'
import { Outage } from '../core/network/outage.ts'
import { checkSession } from '../core/session/sign-out.ts'
import { getSession } from '../core/session/stored-session.ts'
import type { speakerIdentification } from '../speakers/speaker-identification.ts'
import { GatewayFailure, isForMode, isForSound, isHopeless } from './gateway-failure.ts'
import type { Hearing } from './hearing.ts'
import type { RecordingDiagnostics } from './provider-diagnostics.ts'
import type { ProviderEvents } from './provider-events.ts'
import { log } from './provider-log.ts'
import { RecordingReports } from './recording-reports.ts'
import { RecordingStreams } from './recording-streams.ts'
import type { SoundLog, Take } from './sound-log.ts'
import type { StreamWishes } from './start-frame.ts'

/** So many attempts to replace a stream are told. Those that follow are at least as far apart as the last. */
const MAX_STREAM_REOPEN_ATTEMPTS = 3
/** The wait before the first attempt; it doubles with each further one. */
const STREAM_REOPEN_BASE_DELAY_MS = 2000
/** No more than this is on its way at a time: a gateway that gets many minutes at once reads them at its own pace. */
const MAX_SENT_MS = 2000
/** Whoever has stopped a recording waits no longer than this for the gateway to take more of it. */
const STOP_PATIENCE_MS = 5000

/** What has gone out in a moment keeps nobody waiting. */
const SHORT_REST_MS = 10_000
/** Sound that has waited comes faster than it was heard. Each look then finds its take to have begun earlier, by more than this. */
const CATCH_UP_MS = 100
const LOOK_INTERVAL_MS = 1000

/** What a recording works with. */
export interface RecordingTools {
  speakerNaming: Pick<typeof speakerIdentification, 'noteCaptureMode' | 'noteAudioDelivered' | 'noteDiscontinuity' | 'attribute'>
  events: EventEmitter<ProviderEvents>
}

/** What a recording writes down. */
export interface RecordedSound {
  log: SoundLog
  /** The microphone that adds to the log, if there is to be more. */
  hearing?: Hearing | undefined
}

/**
 * One recording on its way to text. A single loop sends what lies in its log through one gateway stream after the other: each
 * take has its own, and one that fails is replaced. What waits for a connection waits in the log.
 */
export class GatewayRecording {
  readonly windowId = `gateway-adhoc-${Date.now()}`
  readonly streams: RecordingStreams
  readonly #log: SoundLog
  /** Without one it ends after what is in the log. */
  readonly #hearing: Hearing | undefined
  /** Whose words they are. */
  readonly #userId = getSession()?.userId
  readonly #speakerNaming: RecordingTools['speakerNaming']
  readonly #reports: RecordingReports
  /** What the current stream gets. */
  #take: Take | undefined
  #heardSince: number
  readonly #topologyRollovers: TopologyRollover[] = []
  /** Ends all that it does at once. */
  readonly #abandonment = new AbortController()
  /** Ends the wait for a lost connection: whoever has stopped it waits for none. */
  readonly #patience = new AbortController()
  /** What has not gone out yet is left to another recording. */
  #leavesRest = false
  /** There is news: sound, room for more of it, or a failure. */
  #wakeUp = () => {}
  /** Resolves when the last segments are here, or will not come. */
  #isOver = Promise.resolve()

  constructor({ log, hearing }: RecordedSound, { speakerNaming, events }: RecordingTools) {
    this.#log = log
    this.#hearing = hearing
    this.#heardSince = log.now
    this.#speakerNaming = speakerNaming
    this.#reports = new RecordingReports(this.windowId, events, speakerNaming)
    this.streams = new RecordingStreams({
      onSegment: (frame) => this.#reports.segment(frame),
      onAudioTaken: (count) => this.#noteTaken(count),
      onFailure: () => this.#noteNews()
    })
  }

  /** Nothing more is captured, though the last segments may still be on their way. */
  get hasEnded(): boolean {
    return !this.#hearing?.isOpen || this.#abandonment.signal.aborted
  }

  /** Whether another recording has to wait. */
  get isBusy(): boolean {
    return !this.hasEnded || this.streams.isOpen
  }

  /** How far the recording is, in whole milliseconds, whether or not all of it has gone to the gateway. */
  get positionMs(): number {
    return Math.max(Math.floor(this.streams.timeline.positionMs), this.#log.now - this.#heardSince)
  }

  /** When the first of its audio was heard, in milliseconds since the epoch. */
  get heardSince(): number {
    return this.#heardSince + this.#log.clockSetByMs
  }

  /**
   * Resolves when what is heard flows to the gateway, or is kept since that cannot be reached. It fails as soon as the recording is given
   * up. The microphone doesn't wait for the gateway, since people speak from the first second. When that is closed already, the recording
   * ends by itself after what was heard.
   */
  async start(wishes: StreamWishes): Promise<void> {
    this.streams.wishes = wishes
    const opened = this.#hearing?.isOpen ? this.#whenHearing(this.#hearing) : Promise.resolve()
    await Promise.all([opened, this.#openFirstStream(opened)])
    this.#heardSince = this.#log.nextHeardAt
    if (this.#hearing) this.#hearing.onNews = () => this.#noteNews()
    if (!this.#hearing?.isOpen) this.#patience.abort()
    this.#isOver = this.#record()
    detach(this.#isOver, 'record')
    const data = { window_id: this.windowId, audio_mode: this.#mode, transport: 'gateway' }
    addRecordingBreadcrumb({ message: 'recording_started', data })
    log.info('Recording started, windowId: %s, mode: %s, recordingId: %s', this.windowId, data.audio_mode, this.streams.recordingId)
  }

  /**
   * Ends the recording as the user wishes: what was heard still goes out, and the last segments come. Without a connection the rest stays in
   * the log.
   */
  async stop(): Promise<void> {
    const isHeard = this.#hearing?.finish()
    this.#patience.abort()
    await isHeard
    return this.#isOver
  }

  /** Somebody waits for the end of it: what would take long stays in the log. */
  leaveRest(): void {
    this.#leavesRest = this.#log.lengthMs > SHORT_REST_MS
    this.#wakeUp()
  }

  /** Ends the recording at once, without its last segments. What was heard stays where it is. */
  abandon(): void {
    this.#abandonment.abort()
    this.#patience.abort()
    this.streams.closeStream()
    this.#wakeUp()
  }

  captureDiagnosticsSnapshot(): RecordingDiagnostics {
    const mode = this.#mode
    const channels = channelsForMode(mode)
    const { deliveredPcmMs, positionMs } = this.streams.timeline
    const streams = this.streams.diagnostics()
    const { lastFailure, droppedEmptySegments } = this.#reports
    return {
      ...streams,
      trackCount: streams.trackCount ?? channels,
      timelineOffsetMs: Math.floor(positionMs),
      framesSent: Math.round(deliveredPcmMs / 100),
      bytesSent: Math.round(deliveredPcmMs * 32 * channels),
      channels,
      audioMode: mode,
      rollovers: [...this.#topologyRollovers],
      lastError: lastFailure ? { code: lastFailure.code, retryable: lastFailure.retryable } : null,
      droppedEmptySegments,
      captureActive: !this.hasEnded,
      transport: this.hasEnded ? null : 'gateway'
    }
  }

  get #mode(): CaptureMode {
    return this.#hearing?.mode ?? this.#log.take.mode
  }

  async #openFirstStream(opened: Promise<void>): Promise<void> {
    try {
      await this.#openStream(opened)
    } catch (error) {
      this.#assertRunning()
      log.error('Failed to open the transcription stream: %s', messageOf(error, String(error)))
      // The recording begins without, as it would go on without.
      if (error instanceof GatewayFailure && error.retryable) return
      if (isHopeless(error)) this.#reports.brokenOff(error)
      throw new Error(startErrorText(error), { cause: error })
    }
  }

  async #record(): Promise<void> {
    // The caller learns that the recording has started before anything else of it.
    await nextTurn()
    try {
      const lacked = await this.#sendSound()
      await this.#hearing?.finish()
      const isComplete = await this.#awaitLastSegments()
      if (lacked !== 'microphone') return this.#tellOfStop({ isComplete: isComplete || lacked !== undefined })
      this.#reports.reconnectFailed(lacked)
      this.#reports.ended(lacked)
    } catch (error) {
      log.error('No other stream would do better: %s', messageOf(error, String(error)))
      await this.#hearing?.finish()
      // The rest waits for a gateway that takes it.
      if (isForSound(error)) while (this.#log.sentMs > 0) this.#log.takeSent()
      this.streams.closeStream()
      this.#reports.brokenOff(error)
    }
  }

  /** Sends what is heard until there is no more of it. Answers what it lacked for that, and fails when nothing would help. */
  async #sendSound(): Promise<RecordingNeed | undefined> {
    for (;;) {
      const { isEmpty, take, sentMs } = this.#log
      const { isLost } = this.streams
      if (isEmpty && !this.#hearing?.isListening) {
        if (!this.#hearing?.isOpen) return undefined
        if (!isLost) return 'microphone'
      }
      if (isLost) {
        if (!(await this.#reconnect())) return 'connection'
      } else if (this.#leavesRest && sentMs === 0) return undefined
      else if (take !== this.#take && sentMs === 0) await this.#changeTake(take.mode)
      else if (!this.#sendNext() && !this.streams.isLost) await this.#inTime(new Promise<void>((resolve) => (this.#wakeUp = resolve)))
    }
  }

  /** Answers false when there is nothing to send, or no room for it. */
  #sendNext(): boolean {
    if (this.#leavesRest || this.#log.take !== this.#take || this.#log.sentMs >= MAX_SENT_MS) return false
    const { next } = this.#log
    if (!next || !this.streams.sendAudio(next)) return false
    this.#log.noteSent()
    return true
  }

  /** Waits for the gateway. Once the recording is stopped, one that lets it wait too long counts as lost. */
  async #inTime(answer: Promise<void>): Promise<void> {
    const { signal } = this.#patience
    let limit: NodeJS.Timeout | undefined
    const hurry = () => (limit = setTimeout(() => this.abandon(), STOP_PATIENCE_MS))
    if (signal.aborted) hurry()
    signal.addEventListener('abort', hurry)
    await answer.finally(() => {
      signal.removeEventListener('abort', hurry)
      clearTimeout(limit)
    })
  }

  #noteTaken(count: number): void {
    // Somebody may have cleared the log since.
    for (let index = 0; index < count && this.#log.sentMs > 0; index++) {
      const { durationMs, wallMs, speakerBacklogMs } = this.#log.takeSent()
      this.streams.timeline.noteDelivered(durationMs)
      this.#speakerNaming.noteAudioDelivered({ wallMs, recordingMs: this.streams.timeline.positionMs, speakerBacklogMs })
    }
    this.#wakeUp()
  }

  /** A microphone that goes or comes while there is no connection ends nothing, but the user has to know. */
  #noteNews(): void {
    if (this.#hearing?.isOpen && this.streams.isLost && (!this.#hearing.isListening || this.#reports.lacked)) this.#tellNeed()
    this.#wakeUp()
  }

  #tellNeed(): void {
    this.#reports.reconnectFailed(this.#hearing?.isListening ? 'connection' : 'microphone')
  }

  /** Tries until there is a connection again. Answers false when the recording must not wait for it any longer. */
  async #reconnect(): Promise<boolean> {
    const { failure } = this.streams
    if (isHopeless(failure)) throw failure
    if (failure) this.#reports.streamFailed(failure)
    const brokenAt = this.#heardSince + this.streams.timeline.positionMs
    const { signal } = this.#patience
    const outage = new Outage()
    for (let attempt = 1; !signal.aborted; attempt++) {
      const isTold = attempt <= MAX_STREAM_REOPEN_ATTEMPTS
      if (isTold) this.#reports.reconnecting(attempt, MAX_STREAM_REOPEN_ATTEMPTS)
      try {
        const pauseMs = STREAM_REOPEN_BASE_DELAY_MS * 2 ** (Math.min(attempt, MAX_STREAM_REOPEN_ATTEMPTS) - 1)
        await pauseUntilBack(Math.max(pauseMs, outage.restMs), signal)
        outage.noteTry()
        await this.#openNextStream(signal)
        // A gateway that could not hand the audio on has lost what had left the log.
        const hasLost = failure?.code === 'upstream_backpressure_overflow'
        this.#reports.reconnected(!hasLost && this.#log.isWholeSince(brokenAt))
        log.info('Gateway stream reopened on attempt %d', attempt)
        return true
      } catch (error) {
        if (signal.aborted) break
        if (isHopeless(error)) throw error
        log.error('Stream reopen attempt %d failed: %s', attempt, messageOf(error, String(error)))
      }
      if (attempt < MAX_STREAM_REOPEN_ATTEMPTS) continue
      if (isTold) {
        this.#reports.reopenExhausted(attempt)
        this.#tellNeed()
      }
      // No page may be asking the backend for anything, and then nobody else notices that the sign-in has expired.
      detach(checkSession(), 'check the session')
    }
    return false
  }

  /** The devices have changed, or there was a gap: the old stream says its last, and one for the new take goes on from there. */
  async #changeTake(mode: CaptureMode): Promise<void> {
    const previousMode = this.#take!.mode
    log.info('Topology rollover: %s -> %s', previousMode, mode)
    addRecordingBreadcrumb({ message: 'topology_rollover', data: { from: previousMode, to: mode } })
    let status: TopologyRollover['status'] = 'succeeded'
    try {
      await this.#finalizeStream('Previous stream did not finalize before rollover: %s')
      await this.#inTime(this.#openNextStream())
      log.info('Topology rollover complete at offset %dms', this.streams.timeline.positionMs)
    } catch (error) {
      status = this.hasEnded ? 'aborted' : 'failed'
      if (status === 'failed') {
        this.#reports.rolloverFailed(error, previousMode, mode)
        if (mode !== previousMode && isForMode(error)) this.#returnToMode(previousMode)
      }
    }
    const [fromChannels, toChannels] = [channelsForMode(previousMode), channelsForMode(mode)]
    this.#topologyRollovers.push({ fromChannels, toChannels, atIso: new Date().toISOString(), status })
  }

  /** The gateway refuses what has been heard since, which can have another number of channels. */
  #returnToMode(mode: CaptureMode): void {
    this.#log.dropTake()
    this.#hearing?.changeMode(mode)
  }

  /** Opens a stream for what comes next, in place of the current one. */
  async #openStream(opened = Promise.resolve(), signal = this.#abandonment.signal): Promise<void> {
    const sound = this.#log
    const take = opened.then(() => sound.take)
    const channels = take.then(({ mode }) => channelsForMode(mode))
    const isOpen = this.streams.openStream(channels, () => sound.nextHeardAt - this.#heardSince, signal)
    // The current one is closed now, and with it goes what was on its way.
    sound.sendAgain()
    await isOpen
    this.#take = await take
    this.#speakerNaming.noteDiscontinuity()
    this.#speakerNaming.noteCaptureMode(this.#take.mode)
  }

  /** What was heard never goes out in another user's name. Its own user may sign in again in time. */
  async #openNextStream(signal = this.#abandonment.signal): Promise<void> {
    if (getSession()?.userId !== this.#userId) {
      this.streams.closeStream()
      throw new Error('The user of the recording is not signed in')
    }
    await this.#openStream(this.#whenDated(signal), signal)
  }

  /** While the app hangs, what is heard waits for it. When that was is known only once all of it is here. */
  async #whenDated(signal: AbortSignal): Promise<void> {
    const { take, isNextLate } = this.#log
    if (!isNextLate) return
    for (let beganAt = Infinity; beganAt - take.beganAt > CATCH_UP_MS;) {
      beganAt = take.beganAt
      await delay(LOOK_INTERVAL_MS, undefined, { signal })
    }
  }

  /** Answers false when some of what was said may be missing. */
  async #awaitLastSegments(): Promise<boolean> {
    const wasWhole = !this.streams.isLost
    const isFinalized = await this.#finalizeStream('Finalize did not complete: %s')
    this.streams.closeStream()
    return wasWhole && isFinalized
  }

  async #finalizeStream(warning: string): Promise<boolean> {
    try {
      await this.streams.finalize()
      return true
    } catch (error) {
      log.warn(warning, error instanceof GatewayFailure ? error.code : error)
      return false
    }
  }

  #tellOfStop({ isComplete }: { isComplete: boolean }): void {
    if (!isComplete) this.#reports.finalizeFailed()
    addRecordingBreadcrumb({ message: 'recording_stopped', data: { window_id: this.windowId } })
    log.info('Recording stopped for window: %s', this.windowId)
    this.#reports.ended()
  }

  #assertRunning(): void {
    if (this.#abandonment.signal.aborted) throw new Error(START_WITHDRAWN_MESSAGE)
  }

  /** The microphone's opening cannot be cancelled. */
  async #whenHearing({ opened }: Hearing): Promise<void> {
    await Promise.race([opened, once(this.#abandonment.signal, 'abort')])
    this.#assertRunning()
  }
}

/** Waits for so long, or until the network is back. */
async function pauseUntilBack(ms: number, signal: AbortSignal): Promise<void> {
  let goOn = () => {}
  const isBack = new Promise<void>((resolve) => (goOn = resolve))
  network.once('back', goOn)
  await Promise.race([isBack, delay(ms, undefined, { signal })]).finally(() => network.off('back', goOn))
}

/** Only a missing sign-in is something that the user can mend; all else reads as trouble with the network. */
function startErrorText(error: unknown): string {
  const message = messageOf(error, '')
  return message.includes('No auth session') ? message : 'There might be an issue with your network. Unable to start recording.'
}
