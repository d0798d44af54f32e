import { type EventEmitter, once } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'
import type { SegmentFrame, TranscriptPersisted } from '#packages/transcription-protocol/index.ts'
import type { TopologyRollover } from '#shared/recording/recording-diagnostics.ts'
import { isHeadphonesConnected } from '../capture/audio-output.ts'
import { type CaptureMode, type CaptureSelection, channelsForMode } from '../capture/capture-mode.ts'
import { detach } from '../core/detach.ts'
import { addRecordingBreadcrumb, captureException, clearRecordingTags, setRecordingTags } from '../core/errors/error-reporting.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { logger } from '../core/log/logger.ts'
import type { speakerIdentification } from '../speakers/speaker-identification.ts'
import type { CaptureEngine } from './capture-engine.ts'
import { GatewayFailure } from './gateway-failure.ts'
import type { RecordingDiagnostics } from './provider-diagnostics.ts'
import type { ProviderEvents } from './provider-events.ts'
import { RecordingStreams, type StreamWishes } from './recording-streams.ts'
import type { EchoCancellationWishes } from './select-capture.ts'
import { transcriptFromSegment } from './transcript-from-segment.ts'

const log = logger.child({ service: 'GatewayProvider' })

const MAX_STREAM_REOPEN_ATTEMPTS = 3
/** The wait before the first attempt; it doubles with each further one. */
const STREAM_REOPEN_BASE_DELAY_MS = 2000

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
  readonly #streams: RecordingStreams
  readonly #end = new AbortController()
  #mode: CaptureMode = 'mic-only'
  /** The start or a replacement of the stream is under way; there is never more than one of them. */
  #isChanging = true
  #wantedMode: CaptureMode | undefined
  readonly #rollovers: TopologyRollover[] = []
  #lastFailure: GatewayFailure | undefined
  #droppedEmptySegments = 0
  /** The wait for the last segments. */
  #farewell = Promise.resolve()

  constructor(wishes: StreamWishes, tools: RecordingTools) {
    this.#tools = tools
    this.#streams = new RecordingStreams(wishes, {
      onSegment: (frame) => this.#tellSegment(frame),
      onFailure: () => this.#attend()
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

  /** How much audio has gone to the gateway, in whole milliseconds. */
  get positionMs(): number {
    return this.#streams.positionMs
  }

  /** Resolves when what capture hears flows to the gateway. It fails as soon as the recording is given up. */
  async start(wishes: EchoCancellationWishes): Promise<void> {
    this.#assertRunning()
    const { engine, selectCapture, speakerNaming } = this.#tools
    const { mode, topology } = await this.#unlessEnded(selectCapture(wishes))
    this.#mode = mode
    speakerNaming.noteCaptureMode(mode)
    const { echoCancellationSameDeviceBypass: sameDeviceBypass, echoCancellationStockConfig: stockConfig } = wishes
    engine.configureEchoCancellation(topology === 'native-aec', { sameDeviceBypass, stockConfig })
    log.info('Audio mode: %s, topology: %s (headphones: %s)', mode, topology, isHeadphonesConnected() ? 'connected' : 'disconnected')
    await this.#openFirstStream()
    this.#startCapture()
    engine.watchForModeChanges(() => !this.hasEnded)
    this.#isChanging = false
    addRecordingBreadcrumb({ message: 'recording_started', data: { window_id: this.windowId, audio_mode: mode, transport: 'gateway' } })
    log.info('Recording started, windowId: %s, mode: %s, recordingId: %s', this.windowId, mode, this.#streams.recordingId)
  }

  /** Sends a piece of audio. What no stream takes is lost and doesn't count. */
  sendAudio(chunk: Buffer): void {
    if (!this.#streams.sendAudio(chunk)) return
    const { engine, speakerNaming } = this.#tools
    const speakerBacklogMs = engine.speakerBacklogMs()
    speakerNaming.noteAudioDelivered({ wallMs: Date.now(), recordingMs: this.#streams.deliveredMs, speakerBacklogMs })
  }

  /** Goes on in another mode, after the change under way if there is one; then the last wish counts. */
  changeMode(mode: CaptureMode): void {
    this.#wantedMode = mode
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

  /** Ends the recording because the microphone broke off. A change under way starts capture anew, which mends it. */
  endAfterCaptureFailure(): void {
    if (this.hasEnded || this.#isChanging) return
    this.#farewell = this.#finish().then(() => {
      this.#tellBrokenOff()
      this.#tools.events.emit('provider:reconnect-failed', { windowId: this.windowId })
      this.#tellEnded()
    })
    detach(this.#farewell, 'end a recording whose microphone failed')
  }

  /** Ends the recording at once, without its last segments and without a word. */
  abandon(): void {
    this.#stopCapture()
    this.#streams.close()
  }

  diagnostics(): RecordingDiagnostics {
    const channels = channelsForMode(this.#mode)
    const { deliveredMs, positionMs } = this.#streams
    const streams = this.#streams.diagnostics()
    return {
      ...streams,
      trackCount: streams.trackCount ?? channels,
      timelineOffsetMs: positionMs,
      framesSent: Math.round(deliveredMs / 100),
      bytesSent: Math.round(deliveredMs * 32 * channels),
      channels,
      audioMode: this.#mode,
      rollovers: [...this.#rollovers],
      lastError: this.#lastFailure ? { code: this.#lastFailure.code, retryable: this.#lastFailure.retryable } : null,
      droppedEmptySegments: this.#droppedEmptySegments,
      captureActive: !this.hasEnded,
      transport: this.hasEnded ? null : 'gateway'
    }
  }

  async #openFirstStream(): Promise<void> {
    try {
      await this.#streams.open(channelsForMode(this.#mode), this.#end.signal)
    } catch (error) {
      this.#assertRunning()
      if (error instanceof GatewayFailure) this.#noteFailure(error)
      else log.error('Failed to open the transcription stream: %s', messageOf(error, String(error)))
      if (error instanceof GatewayFailure && !error.retryable) this.#endAfter(error)
      throw new Error(startErrorText(error), { cause: error })
    }
  }

  #startCapture(): void {
    this.#assertRunning()
    this.#tools.engine.start(this.#mode)
    setRecordingTags({ audioMode: this.#mode, headphonesConnected: isHeadphonesConnected() })
  }

  /** Sees to what the recording needs next. A change under way asks again when it is done. */
  #attend(): void {
    if (this.hasEnded || this.#isChanging) return
    const { failure } = this.#streams
    const mode = this.#wantedMode
    this.#wantedMode = undefined
    if (failure) this.#noteFailure(failure)
    if (failure && !failure.retryable) this.#endAfter(failure)
    else if (mode)
      detach(
        this.#change(() => this.#rollOver(mode)),
        'change the channels of a recording'
      )
    else if (failure)
      detach(
        this.#change(() => this.#reopenStream()),
        'replace a transcription stream'
      )
  }

  async #change(replaceStream: () => Promise<void>): Promise<void> {
    this.#isChanging = true
    try {
      await replaceStream()
    } finally {
      this.#isChanging = false
    }
    this.#attend()
  }

  async #reopenStream(): Promise<void> {
    for (let attempt = 1; attempt <= MAX_STREAM_REOPEN_ATTEMPTS; attempt++) {
      this.#tools.events.emit('provider:reconnecting', { attempt, maxAttempts: MAX_STREAM_REOPEN_ATTEMPTS })
      try {
        await delay(STREAM_REOPEN_BASE_DELAY_MS * 2 ** (attempt - 1), undefined, { signal: this.#end.signal })
        this.#pauseCapture()
        await this.#streams.open(channelsForMode(this.#mode), this.#end.signal)
        this.#startCapture()
        return log.info('Gateway stream reopened on attempt %d', attempt)
      } catch (error) {
        if (this.hasEnded) return
        log.error('Stream reopen attempt %d/%d failed: %s', attempt, MAX_STREAM_REOPEN_ATTEMPTS, messageOf(error, String(error)))
      }
    }
    log.error('All %d stream reopen attempts failed — ending recording', MAX_STREAM_REOPEN_ATTEMPTS)
    captureException(new Error('Gateway stream reopen exhausted — recording ended'), {
      tags: { recording_phase: 'gateway_reopen_exhausted' }
    })
    this.#tools.events.emit('provider:reconnect-failed', { windowId: this.windowId })
    this.abandon()
    this.#tellEnded()
  }

  /** Changes the mode: the old stream says its last, and one with the new number of channels goes on from there. */
  async #rollOver(mode: CaptureMode): Promise<void> {
    const previousMode = this.#mode
    log.info('Topology rollover: %s -> %s', previousMode, mode)
    addRecordingBreadcrumb({ message: 'topology_rollover', data: { from: previousMode, to: mode } })
    let status: TopologyRollover['status'] = 'succeeded'
    try {
      this.#pauseCapture()
      await this.#finalizeStream('Previous stream did not finalize before rollover: %s')
      // Whoever ended the recording meanwhile closes the stream.
      this.#assertRunning()
      this.#mode = mode
      await this.#streams.open(channelsForMode(mode), this.#end.signal)
      this.#startCapture()
      this.#tools.speakerNaming.noteCaptureMode(mode)
      log.info('Topology rollover complete at offset %dms', this.#streams.positionMs)
    } catch (error) {
      status = this.hasEnded ? 'aborted' : 'failed'
      if (status === 'failed') this.#reportFailedRollover(error, previousMode, mode)
    }
    const [fromChannels, toChannels] = [channelsForMode(previousMode), channelsForMode(mode)]
    this.#rollovers.push({ fromChannels, toChannels, atIso: new Date().toISOString(), status })
    if (status !== 'failed') return
    this.#mode = previousMode
    await this.#reopenStream()
  }

  async #stop(): Promise<void> {
    const isComplete = await this.#finish()
    if (!isComplete) {
      this.#tools.events.emit('provider:error', {
        type: 'gateway-finalize-failed',
        message: 'Transcription did not finish cleanly. Some of the last few seconds may be missing.',
        windowId: this.windowId
      })
    }
    addRecordingBreadcrumb({ message: 'recording_stopped', data: { window_id: this.windowId } })
    log.info('Recording stopped for window: %s', this.windowId)
    this.#tellEnded()
  }

  /** Stops capture and waits for the last segments. Answers false when some of what was said may be missing. */
  async #finish(): Promise<boolean> {
    this.#stopCapture()
    const wasWhole = this.#streams.isReady && !this.#streams.failure
    const isFinalized = await this.#finalizeStream('Finalize did not complete: %s')
    this.#streams.close()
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
  #endAfter(failure: GatewayFailure): void {
    captureException(new Error(`Gateway stream terminal failure: ${failure.code}`), {
      tags: { recording_phase: 'gateway_stream', gateway_error_code: failure.code }
    })
    this.abandon()
    this.#tellBrokenOff()
    this.#tellEnded()
  }

  #noteFailure(failure: GatewayFailure): void {
    const { code, retryable } = failure
    this.#lastFailure = failure
    log.warn('Gateway stream failed: %s (retryable=%s)', code, retryable)
    addRecordingBreadcrumb({ message: 'gateway_stream_failed', level: 'warning', data: { code, retryable } })
  }

  #reportFailedRollover(error: unknown, from: CaptureMode, to: CaptureMode): void {
    captureException(error, {
      tags: { recording_phase: 'gateway_topology_rollover' },
      contexts: { recording: { from_mode: from, to_mode: to } }
    })
    log.error('Topology rollover failed: %s', messageOf(error, String(error)))
  }

  #pauseCapture(): void {
    this.#tools.engine.stopCapture()
    this.#tools.speakerNaming.noteDiscontinuity()
  }

  /** From here on the recording counts as ended. A failure must not keep the connection open, or no other recording could start. */
  #stopCapture(): void {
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

  #tellSegment(frame: SegmentFrame): void {
    if (frame.text.trim() === '') {
      this.#droppedEmptySegments += 1
      return
    }
    const { track, is_final: isFinal, start_ms: startMs, end_ms: endMs } = frame
    const speakerName = this.#tools.speakerNaming.attribute({ track, isFinal, startMs, endMs })
    this.#tools.events.emit('provider:realtime-transcript', transcriptFromSegment(frame, speakerName))
  }

  #tellBrokenOff(): void {
    this.#tools.events.emit('provider:error', {
      type: 'gateway-stream-failed',
      message: 'Transcription stopped and cannot be resumed automatically.',
      windowId: this.windowId
    })
  }

  #tellEnded(): void {
    this.#tools.events.emit('provider:recording-ended', { windowId: this.windowId })
  }
}

/** Only a missing sign-in is something that the user can mend; all else reads as trouble with the network. */
function startErrorText(error: unknown): string {
  const message = messageOf(error, '')
  return message.includes('No auth session') ? message : 'There might be an issue with your network. Unable to start recording.'
}
