import { type EventEmitter, once } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'
import {
  audioDurationMs,
  type ChannelCount,
  type StreamIdentity,
  type TranscriptPersisted
} from '#packages/transcription-protocol/index.ts'
import type { TopologyRollover } from '#shared/recording/recording-diagnostics.ts'
import { isHeadphonesConnected } from '../capture/audio-output.ts'
import type { CaptureEventMap } from '../capture/capture-events.ts'
import { type CaptureMode, type CaptureSelection, channelsForMode } from '../capture/capture-mode.ts'
import type { AudioCaptureEngine } from '../capture/engine/audio-capture-engine.ts'
import { detach } from '../core/detach.ts'
import { addRecordingBreadcrumb, clearRecordingTags, setRecordingTags } from '../core/errors/error-reporting.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { logger } from '../core/log/logger.ts'
import { getSession } from '../core/session/stored-session.ts'
import type { speakerIdentification } from '../speakers/speaker-identification.ts'
import { GatewayFailure } from './gateway-failure.ts'
import type { RecordingDiagnostics } from './provider-diagnostics.ts'
import type { ProviderEvents } from './provider-events.ts'
import { RecordingReports } from './recording-reports.ts'
import { RecordingStreams, type StreamWishes } from './recording-streams.ts'
import type { RecordingCoverageSnapshot } from './recording-timeline.ts'

const log = logger.child({ service: 'GatewayProvider' })

const MAX_STREAM_REOPEN_ATTEMPTS = 3
/** The wait before the first attempt; it doubles with each further one. */
const STREAM_REOPEN_BASE_DELAY_MS = 2000
/** How much of what is heard before a stream takes audio is kept: as long as a very slow backend may take for the start. */
export const MAX_HELD_AUDIO_MS = 120_000
/** For so long the end of a recording waits for a connection to send the rest of that. */
const LAST_CONNECTION_LIMIT_MS = 60_000
/** How long to wait before a stream is asked again whether it takes more of that. */
const CATCH_UP_PAUSE_MS = 50
/** The length of a piece of silence, which is about that of a piece of sound. */
const SILENCE_MS = 100

/** The capture engine, or one that plays it in a test. */
export type CaptureEngine = EventEmitter<CaptureEventMap> & Omit<AudioCaptureEngine, keyof EventEmitter>

export interface EchoCancellationWishes {
  echoCancellation: boolean
  /** Let the sound through as it is while one device, such as a headset, is microphone and output. */
  echoCancellationSameDeviceBypass: boolean
  /** Run the echo canceller with its maker's settings. */
  echoCancellationStockConfig: boolean
}

/** A piece of audio, and how far the other side lagged behind the microphone when it was heard. */
interface HeardAudio {
  chunk: Buffer
  wallMs: number
  speakerBacklogMs: number
}

/** What a recording works with. */
export interface RecordingTools {
  engine: CaptureEngine
  selectCapture: (wishes: EchoCancellationWishes) => Promise<CaptureSelection>
  speakerNaming: Pick<typeof speakerIdentification, 'noteCaptureMode' | 'noteAudioDelivered' | 'noteDiscontinuity' | 'attribute'>
  events: EventEmitter<ProviderEvents>
}

/**
 * One recording on its way to text. It sends what capture hears through a gateway stream, and replaces the stream when it fails or
 * the sound devices change. Everything that it waits for ends with it, so nothing that comes late can touch the next recording.
 */
export class GatewayRecording {
  readonly windowId = `gateway-adhoc-${Date.now()}`
  readonly #tools: RecordingTools
  readonly #reports: RecordingReports
  readonly #streams: RecordingStreams
  readonly #end = new AbortController()
  #audioMode: CaptureMode = 'mic-only'
  /** The start or a replacement of the stream is under way; there is never more than one of them. */
  #transitioning = true
  #pendingAudioRouteMode: CaptureMode | undefined
  /** Capture has broken off since it was last started, or its devices have changed. */
  #isCaptureOutdated = false
  /** The first start of capture. */
  #hearing: Promise<ChannelCount> | undefined
  /** What a stream has to get before all that is heard later; undefined once it has. */
  #heldAudio: HeardAudio[] | undefined = []
  /** The sending of that, or the last words of the stream before. */
  #catchingUp: Promise<unknown> = Promise.resolve()
  #heardSince = Date.now()
  readonly #topologyRollovers: TopologyRollover[] = []
  /** The wait for the last segments. */
  #farewell = Promise.resolve()

  constructor(tools: RecordingTools) {
    this.#tools = tools
    this.#reports = new RecordingReports(this.windowId, tools.events, tools.speakerNaming)
    this.#streams = new RecordingStreams({
      onSegment: (frame) => this.#reports.segment(frame),
      onFailure: () => this.#attend(),
      holdAudio: () => this.#holdAudio()
    })
  }

  /** Nothing more is captured, though the last segments may still be on their way. */
  get hasEnded(): boolean {
    return this.#end.signal.aborted
  }

  /** Whether another recording has to wait. */
  get isBusy(): boolean {
    return !this.hasEnded || this.#streams.isOpen
  }

  /** How far the recording is, in whole milliseconds, whether or not all of it has gone to the gateway. */
  get positionMs(): number {
    return Math.max(Math.floor(this.#streams.positionMs), Date.now() - this.#heardSince)
  }

  /** When the first of its audio was heard, in milliseconds since the epoch. */
  get heardSince(): number {
    return this.#heardSince
  }

  /** Begins to hear, and keeps that for the start. Answers with the number of channels, once and for all. */
  hear(wishes: EchoCancellationWishes): Promise<ChannelCount> {
    this.#hearing ??= this.#prepareCapture(wishes).then((channels) => {
      this.#startCapture()
      this.#tools.engine.watchForModeChanges(() => !this.hasEnded)
      return channels
    })
    return this.#hearing
  }

  /**
   * Resolves when what capture hears flows to the gateway. It fails as soon as the recording is given up. Capture doesn't wait for
   * the gateway, since people speak from the first second.
   */
  async start({ streams, ...wishes }: EchoCancellationWishes & { streams: StreamWishes }): Promise<void> {
    this.#assertRunning()
    this.#streams.wishes = streams
    const hearing = this.hear(wishes)
    await Promise.all([hearing, this.#openFirstStream(hearing)])
    this.#tools.speakerNaming.noteCaptureMode(this.#audioMode)
    this.#heardSince = this.#heldSince()
    // Nobody waits for it, since the first sentences can come before all of it is sent.
    this.#change(() => this.#sendHeldAudio())
    const mode = this.#audioMode
    addRecordingBreadcrumb({ message: 'recording_started', data: { window_id: this.windowId, audio_mode: mode, transport: 'gateway' } })
    log.info('Recording started, windowId: %s, mode: %s, recordingId: %s', this.windowId, mode, this.#streams.recordingId)
  }

  /** Sends a piece of audio, or keeps it behind what is held already: until the connection has taken what it has, or for the next one. */
  sendAudio(chunk: Buffer): void {
    const heard = { chunk, wallMs: Date.now(), speakerBacklogMs: this.#tools.engine.speakerBacklogMs() }
    const isJammed = this.#streams.isBehind
    if (!this.#heldAudio && !isJammed && this.#deliver(heard)) return
    const held = (this.#heldAudio ??= [])
    held.push(heard)
    while (heard.wallMs - held[0]!.wallMs > MAX_HELD_AUDIO_MS) held.shift()
    if (isJammed && !this.#transitioning) this.#change(() => this.#sendHeldAudio())
  }

  /** Goes on in another mode, after the change under way if there is one; then the last wish counts. */
  changeMode(mode: CaptureMode): void {
    this.#pendingAudioRouteMode = mode
    this.#attend()
  }

  notePersistedFinal(persisted: TranscriptPersisted): void {
    this.#streams.notePersistedFinal(persisted)
  }

  /** Ends the recording as the user wishes: the last segments still come. */
  stop(): Promise<void> {
    if (!this.hasEnded) this.#farewell = this.#stop()
    return this.#farewell
  }

  /** Ends the recording because the microphone broke off. A change under way may start capture anew, which mends it. */
  endAfterCaptureFailure(): void {
    this.#isCaptureOutdated = true
    if (this.hasEnded || this.#transitioning) return
    this.#farewell = this.#finish().then(() => {
      this.#reports.reconnectFailed()
      this.#reports.ended('microphone')
    })
    detach(this.#farewell, 'end a recording whose microphone failed')
  }

  /** Ends the recording at once, without its last segments and without a word. */
  abandon(): void {
    this.#stopCapture()
    this.#streams.closeStream()
  }

  coverageSnapshot(): RecordingCoverageSnapshot {
    return this.#streams.coverageSnapshot()
  }

  identityForStream(streamId: string): StreamIdentity | undefined {
    return this.#streams.identityForStream(streamId)
  }

  captureDiagnosticsSnapshot(): RecordingDiagnostics {
    const channels = channelsForMode(this.#audioMode)
    const { deliveredPcmMs, positionMs } = this.#streams
    const streams = this.#streams.diagnostics()
    const { lastFailure, droppedEmptySegments } = this.#reports
    return {
      ...streams,
      trackCount: streams.trackCount ?? channels,
      timelineOffsetMs: Math.floor(positionMs),
      framesSent: Math.round(deliveredPcmMs / 100),
      bytesSent: Math.round(deliveredPcmMs * 32 * channels),
      channels,
      audioMode: this.#audioMode,
      rollovers: [...this.#topologyRollovers],
      lastError: lastFailure ? { code: lastFailure.code, retryable: lastFailure.retryable } : null,
      droppedEmptySegments,
      captureActive: !this.hasEnded,
      transport: this.hasEnded ? null : 'gateway'
    }
  }

  /** Chooses what is heard, and answers with the number of its channels. */
  async #prepareCapture(wishes: EchoCancellationWishes): Promise<ChannelCount> {
    const { engine, selectCapture } = this.#tools
    const { mode, topology } = await this.#unlessEnded(selectCapture(wishes))
    this.#audioMode = mode
    const { echoCancellationSameDeviceBypass: sameDeviceBypass, echoCancellationStockConfig: stockConfig } = wishes
    engine.configureEchoCancellation(topology === 'native-aec', { sameDeviceBypass, stockConfig })
    log.info('Audio mode: %s, topology: %s (headphones: %s)', mode, topology, isHeadphonesConnected() ? 'connected' : 'disconnected')
    return channelsForMode(mode)
  }

  async #openFirstStream(channels: Promise<ChannelCount>): Promise<void> {
    try {
      await this.#streams.openStream(channels, this.#end.signal)
    } catch (error) {
      this.#assertRunning()
      if (error instanceof GatewayFailure) this.#failToStart(error)
      else log.error('Failed to open the transcription stream: %s', messageOf(error, String(error)))
      throw new Error(startErrorText(error), { cause: error })
    }
  }

  #failToStart(failure: GatewayFailure): void {
    this.#reports.streamFailed(failure)
    if (failure.retryable) log.warn('Stream failed during startup (%s); leaving it to the start path', failure.code)
    else this.#breakOff()
  }

  #startCapture(): void {
    this.#assertRunning()
    this.#isCaptureOutdated = false
    this.#tools.engine.start(this.#audioMode)
    setRecordingTags({ audioMode: this.#audioMode, headphonesConnected: isHeadphonesConnected() })
  }

  /** Keeps what is heard from now on for the next stream, and answers how long after the first audio that begins. */
  #holdAudio(): number {
    // Otherwise capture has run on.
    if (!this.hasEnded && (this.#isCaptureOutdated || !this.#tools.engine.isActive())) {
      this.#holdSilence()
      this.#restartCapture()
    }
    this.#heldAudio ??= []
    return this.#heldSince() - this.#heardSince
  }

  /** Stands in for what was not heard since capture broke off, or all that follows would be dated too early. */
  #holdSilence(): void {
    const held = this.#heldAudio ?? []
    const silence = Buffer.alloc(SILENCE_MS * 32 * channelsForMode(this.#audioMode))
    const now = Date.now()
    const heardUntil = Math.max(held.at(-1)?.wallMs ?? now, now - MAX_HELD_AUDIO_MS)
    for (let wallMs = heardUntil + SILENCE_MS; wallMs <= now; wallMs += SILENCE_MS)
      held.push({ chunk: silence, wallMs, speakerBacklogMs: 0 })
  }

  /** When the first of what is held was heard. A busy computer hands some of it over late, so the promptest piece tells. */
  #heldSince(): number {
    const channels = channelsForMode(this.#audioMode)
    let lengthMs = 0
    const beginnings = this.#heldAudio?.map(({ chunk, wallMs }) => wallMs - (lengthMs += audioDurationMs(chunk.length, channels)))
    return Math.round(Math.min(Date.now(), ...(beginnings ?? [])))
  }

  async #sendHeldAudio(): Promise<void> {
    this.#catchingUp = this.#catchUp()
    await this.#catchingUp
  }

  /**
   * Sends it as fast as the gateway takes it, with what is heard meanwhile behind it. What a broken stream leaves is for the next. A
   * connection that is no faster than speech would never be done: after a while the stream gets all of it at once.
   */
  async #catchUp(): Promise<void> {
    const held = this.#heldAudio ?? []
    const patientUntil = performance.now() + MAX_HELD_AUDIO_MS
    while (held.length > 0) {
      if (this.#streams.failure) return
      if (this.#streams.isBehind && performance.now() < patientUntil) await delay(CATCH_UP_PAUSE_MS)
      else if (this.#deliver(held[0]!)) held.shift()
      else return
    }
    this.#heldAudio = undefined
  }

  /** The recording has ended while its connection was broken, which may be back in a moment. It never goes out in another user's name. */
  async #sendRestOfHeldAudio(userId: string): Promise<void> {
    const limit = AbortSignal.timeout(LAST_CONNECTION_LIMIT_MS)
    while (this.#heldAudio && userId === getSession()?.userId && !limit.aborted) {
      // The user wonders why it takes so long.
      if (this.#streams.failure) this.#reports.reconnecting(1, 1)
      try {
        await this.#streams.openStream(channelsForMode(this.#audioMode), limit)
        await this.#sendHeldAudio()
      } catch (error) {
        log.warn('No stream for the last of the held audio: %s', messageOf(error, String(error)))
      }
      if (this.#heldAudio) await delay(STREAM_REOPEN_BASE_DELAY_MS)
    }
  }

  #deliver({ chunk, wallMs, speakerBacklogMs }: HeardAudio): boolean {
    if (!this.#streams.sendAudio(chunk)) return false
    this.#tools.speakerNaming.noteAudioDelivered({ wallMs, recordingMs: this.#streams.positionMs, speakerBacklogMs })
    return true
  }

  /** Sees to what the recording needs next. A change under way asks again when it is done. */
  #attend(): void {
    if (this.hasEnded || this.#transitioning) return
    const { failure } = this.#streams
    const mode = this.#pendingAudioRouteMode
    if (failure) this.#reports.streamFailed(failure)
    if (failure && !failure.retryable) return this.#breakOff()
    // What is held has the channels of the present mode, and goes out in it.
    if (mode && !this.#heldAudio) {
      this.#pendingAudioRouteMode = undefined
      this.#change(() => this.#rollOverTopology(mode))
    } else if (failure) this.#change(() => this.#reopenStream())
  }

  #change(carryOut: () => Promise<void>): void {
    this.#transitioning = true
    const change = carryOut().finally(() => this.#settleTransition())
    detach(change, 'bring a transcription stream up to date')
  }

  #settleTransition(): void {
    this.#transitioning = false
    this.#attend()
    // Unless the next change has started it anew.
    if (this.#isCaptureOutdated) this.endAfterCaptureFailure()
  }

  async #reopenStream(): Promise<void> {
    for (let attempt = 1; attempt <= MAX_STREAM_REOPEN_ATTEMPTS; attempt++) {
      try {
        this.#reports.reconnecting(attempt, MAX_STREAM_REOPEN_ATTEMPTS)
        await delay(STREAM_REOPEN_BASE_DELAY_MS * 2 ** (attempt - 1), undefined, { signal: this.#end.signal })
        // A microphone that broke off with the connection may be back long before that.
        this.#holdAudio()
        await this.#openNextStream()
        this.#reports.reconnected()
        log.info('Gateway stream reopened on attempt %d', attempt)
        return await this.#sendHeldAudio()
      } catch (error) {
        if (this.hasEnded) return log.info('Abandoning reopen: the recording it belonged to has ended')
        log.error('Stream reopen attempt %d/%d failed: %s', attempt, MAX_STREAM_REOPEN_ATTEMPTS, messageOf(error, String(error)))
      }
    }
    this.#reports.reopenExhausted(MAX_STREAM_REOPEN_ATTEMPTS)
    this.abandon()
    this.#reports.reconnectFailed()
    this.#reports.ended('connection')
  }

  /** Changes the mode: the old stream says its last, and one with the new number of channels goes on from there. */
  async #rollOverTopology(mode: CaptureMode): Promise<void> {
    const previousMode = this.#audioMode
    log.info('Topology rollover: %s -> %s', previousMode, mode)
    addRecordingBreadcrumb({ message: 'topology_rollover', data: { from: previousMode, to: mode } })
    let status: TopologyRollover['status'] = 'succeeded'
    try {
      this.#audioMode = mode
      this.#isCaptureOutdated = true
      this.#holdAudio()
      this.#catchingUp = this.#finalizeStream('Previous stream did not finalize before rollover: %s')
      await this.#catchingUp
      // Whoever ended the recording meanwhile closes the stream.
      this.#assertRunning()
      await this.#openNextStream()
      log.info('Topology rollover complete at offset %dms', this.#streams.positionMs)
    } catch (error) {
      status = this.hasEnded ? 'aborted' : 'failed'
      if (status === 'failed') {
        this.#reports.rolloverFailed(error, previousMode, mode)
        // A broken connection is no reason to leave the new devices unheard.
        if (error instanceof GatewayFailure && !error.retryable) this.#returnToMode(previousMode)
      }
    }
    const [fromChannels, toChannels] = [channelsForMode(previousMode), channelsForMode(mode)]
    this.#topologyRollovers.push({ fromChannels, toChannels, atIso: new Date().toISOString(), status })
    if (status === 'succeeded') await this.#sendHeldAudio()
    if (status === 'failed') await this.#reopenStream()
  }

  /** The gateway refuses what has been heard since, which can have another number of channels. */
  #returnToMode(mode: CaptureMode): void {
    this.#audioMode = mode
    this.#heldAudio = undefined
    this.#restartCapture()
  }

  /** Replaces the stream. Capture runs on meanwhile, for the levels and the sound of the meeting's video. */
  async #openNextStream(): Promise<void> {
    await this.#streams.openStream(channelsForMode(this.#audioMode), this.#end.signal)
    this.#tools.speakerNaming.noteDiscontinuity()
    this.#tools.speakerNaming.noteCaptureMode(this.#audioMode)
  }

  async #stop(): Promise<void> {
    const isComplete = await this.#finish()
    if (!isComplete) this.#reports.finalizeFailed({ isSoundUnsent: Boolean(this.#heldAudio?.length) })
    addRecordingBreadcrumb({ message: 'recording_stopped', data: { window_id: this.windowId } })
    log.info('Recording stopped for window: %s', this.windowId)
    this.#reports.ended()
  }

  /** Stops capture and waits for the last segments. Answers false when some of what was said may be missing. */
  async #finish(): Promise<boolean> {
    // Another user may be signed in by the time at which the connection breaks.
    const userId = getSession()?.userId
    this.#stopCapture()
    await this.#catchingUp
    if (this.#heldAudio?.length && userId) await this.#sendRestOfHeldAudio(userId)
    const wasWhole = this.#streams.isReady && !this.#streams.failure
    const isFinalized = await this.#finalizeStream('Finalize did not complete: %s')
    this.#streams.closeStream()
    return wasWhole && isFinalized
  }

  async #finalizeStream(warning: string): Promise<boolean> {
    try {
      await this.#streams.finalize()
      return true
    } catch (error) {
      log.warn(warning, error instanceof GatewayFailure ? error.code : error)
      return false
    }
  }

  /** Ends the recording after a failure that no other stream would mend. */
  #breakOff(): void {
    this.abandon()
    this.#reports.brokenOff()
    this.#reports.ended()
  }

  #restartCapture(): void {
    this.#tools.engine.stopCapture()
    this.#startCapture()
  }

  /** From here on the recording counts as ended. A failure must not keep the connection open, or no other recording could start. */
  #stopCapture(): void {
    if (this.hasEnded) return
    this.#end.abort()
    try {
      this.#tools.engine.stop()
    } catch (error) {
      log.error('Failed to stop capture:', error)
    }
    clearRecordingTags()
  }

  #assertRunning(): void {
    if (this.hasEnded) throw new Error('The recording was stopped before it had started')
  }

  /** Waits for what cannot be cancelled, but no longer than the recording lasts. */
  async #unlessEnded<T>(promise: Promise<T>): Promise<T> {
    await Promise.race([promise, once(this.#end.signal, 'abort')])
    this.#assertRunning()
    return promise
  }
}

/** Only a missing sign-in is something that the user can mend; all else reads as trouble with the network. */
function startErrorText(error: unknown): string {
  const message = messageOf(error, '')
  return message.includes('No auth session') ? message : 'There might be an issue with your network. Unable to start recording.'
}
