import { randomUUID } from 'node:crypto'
import {
  type ChannelCount,
  type GatewayLanguagePreference,
  type LanguageProvenance,
  type ProviderPreference,
  type SegmentFrame,
  type StreamIdentity,
  streamIdentityOf,
  type StreamStatus,
  type TranscriptPersisted
} from '#packages/transcription-protocol/index.ts'
import { logger } from '../core/log/logger.ts'
import type { GatewayFailure } from './gateway-failure.ts'
import type { GatewayStream } from './gateway-stream.ts'
import { openGatewayStream } from './open-gateway-stream.ts'
import type { RecordingDiagnostics } from './provider-diagnostics.ts'
import { RecordingTimeline } from './recording-timeline.ts'

const log = logger.child({ service: 'GatewayProvider' })

/** What holds for all streams of a recording. */
export interface StreamWishes {
  vocabulary: string[]
  providerPreference?: ProviderPreference
  languagePreference?: GatewayLanguagePreference
}

interface StreamListeners {
  onSegment: (frame: SegmentFrame) => void
  onFailure: () => void
}

/** The gateway streams of one recording, one at a time, and how far they have brought it. */
export class RecordingStreams {
  readonly #recordingId = `rec-${randomUUID()}`
  readonly #wishes: StreamWishes
  readonly #listeners: StreamListeners
  readonly #timeline = new RecordingTimeline()
  #current: GatewayStream | undefined
  /** Who transcribed each stream of the recording. */
  readonly #identities = new Map<string, StreamIdentity>()
  #providerEpoch: number | null = null
  #lastStatus: StreamStatus | null = null
  #language: LanguageProvenance | null = null

  constructor(wishes: StreamWishes, listeners: StreamListeners) {
    this.#wishes = wishes
    this.#listeners = listeners
  }

  get recordingId(): string {
    return this.#recordingId
  }

  /** Whether the gateway takes audio at this moment. */
  get isReady(): boolean {
    return this.#current?.isReady ?? false
  }

  get isOpen(): boolean {
    return this.#current !== undefined
  }

  /** Why the current stream is of no more use, if so. */
  get failure(): GatewayFailure | undefined {
    return this.#current?.failure
  }

  /** How much audio the gateway has taken, in milliseconds with their fraction. */
  get deliveredMs(): number {
    return this.#timeline.deliveredMs
  }

  get positionMs(): number {
    return this.#timeline.positionMs
  }

  /** Opens the first stream, or closes the current one and opens the next where it has come to. */
  async open(channels: ChannelCount, signal: AbortSignal): Promise<void> {
    this.close()
    const isFirst = this.#identities.size === 0
    const timelineOffsetMs = isFirst ? 0 : this.#timeline.replacementOffsetMs()
    const stream = await openGatewayStream({ ...this.#wishes, recordingId: this.#recordingId, channels, timelineOffsetMs }, signal)
    if (signal.aborted) stream.close()
    signal.throwIfAborted()
    this.#adopt(stream, timelineOffsetMs)
  }

  /** Sends a piece of audio; false when no stream takes it. */
  sendAudio(chunk: Buffer): boolean {
    if (!this.#current?.sendAudio(chunk)) return false
    this.#timeline.noteDelivered(chunk.length, this.#current.channels)
    return true
  }

  notePersistedFinal({ window, endMs }: TranscriptPersisted): void {
    if (this.#identities.has(window.streamId)) this.#timeline.coverage.notePersistedFinal(window.track, endMs)
    else log.debug('Ignoring persistence ack for a stream outside this recording')
  }

  /** Waits for the last segments of the current stream. */
  async finalize(): Promise<void> {
    await this.#current?.finalize()
  }

  close(): void {
    const stream = this.#current
    if (!stream) return
    this.#current = undefined
    this.#timeline.noteHandoff(stream.handoffMs)
    stream.removeAllListeners()
    stream.close()
  }

  diagnostics() {
    return {
      recordingId: this.#recordingId,
      streamId: this.#current?.streamId ?? null,
      openedStreamIds: [...this.#identities.keys()],
      providerEpoch: this.#providerEpoch,
      trackCount: this.#current?.ready?.track_count ?? null,
      lastStatus: this.#lastStatus,
      identities: Array.from(this.#identities, ([streamId, identity]) => ({ streamId, identity })),
      languageProvenance: this.#language,
      providerPreference: this.#wishes.providerPreference ?? null
    } satisfies Partial<RecordingDiagnostics>
  }

  #adopt(stream: GatewayStream, timelineOffsetMs: number): void {
    const { streamId, channels, ready } = stream
    this.#current = stream
    this.#timeline.coverage.beginStream({ channels, timelineOffsetMs })
    if (ready) this.#noteProvider(streamId, ready)
    this.#language = ready?.language ?? null
    stream.on('gateway:segment', this.#listeners.onSegment)
    stream.on('gateway:failure', this.#listeners.onFailure)
    stream.on('gateway:status', (frame) => {
      this.#noteProvider(streamId, frame)
      this.#lastStatus = frame.status
    })
    const message = 'Gateway stream ready: streamId=%s channels=%d timelineOffsetMs=%d trackCount=%s'
    log.info(message, streamId, channels, timelineOffsetMs, ready?.track_count)
  }

  #noteProvider(streamId: string, frame: StreamIdentity & { provider_epoch: number }): void {
    this.#identities.set(streamId, streamIdentityOf(frame))
    this.#providerEpoch = frame.provider_epoch
  }
}
