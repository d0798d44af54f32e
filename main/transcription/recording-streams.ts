import { randomUUID } from 'node:crypto'
import {
  type ChannelCount,
  type LanguageProvenance,
  type ReadyFrame,
  type SegmentFrame,
  type StatusFrame,
  type StreamIdentity,
  streamIdentityOf,
  type StreamStatus,
  type TranscriptPersisted
} from '#packages/transcription-protocol/index.ts'
import type { GatewayFailure } from './gateway-failure.ts'
import { GATEWAY_STREAM_EVENTS, type GatewayStream } from './gateway-stream.ts'
import { openGatewayStream } from './open-gateway-stream.ts'
import type { RecordingDiagnostics } from './provider-diagnostics.ts'
import { log } from './provider-log.ts'
import { RecordingTimeline } from './recording-timeline.ts'
import type { StreamWishes } from './start-frame.ts'
import { UnfinishedSentences } from './unfinished-sentences.ts'

/** Words that are heard once more can end so much later than the first time. */
const COPY_TOLERANCE_MS = 500

interface StreamOwner {
  onSegment: (frame: SegmentFrame) => void
  /** The gateway has read so many more pieces of audio. */
  onAudioTaken: (count: number) => void
  onFailure: () => void
}

/** The gateway streams of one recording, one at a time, and how far they have brought it. */
export class RecordingStreams {
  readonly recordingId = mintRecordingId()
  readonly timeline = new RecordingTimeline()
  /** They can be changed until the first stream is opened. */
  wishes: StreamWishes = { vocabulary: [] }
  readonly #owner: StreamOwner
  readonly #unfinished = new UnfinishedSentences()
  /** What has been written down. */
  readonly #finals: SegmentFrame[] = []
  #current: GatewayStream | undefined
  /** Of all streams that were opened, in their order. */
  readonly #currentRecordingStreamIds = new Set<string>()
  /** Who transcribed each stream. */
  readonly #identitiesByStreamId = new Map<string, StreamIdentity>()
  #lastProviderEpoch: number | null = null
  #lastStatus: StreamStatus | null = null
  #lastLanguageProvenance: LanguageProvenance | null = null

  constructor(owner: StreamOwner) {
    this.#owner = owner
  }

  /** Whether no stream takes audio, and none will before the next is opened. */
  get isLost(): boolean {
    return !this.#current || this.#current.failure !== undefined
  }

  get isOpen(): boolean {
    return this.#current !== undefined
  }

  /** Why the current stream is of no more use, if so. */
  get failure(): GatewayFailure | undefined {
    return this.#current?.failure
  }

  /**
   * Opens the first stream, or closes the current one and opens the next. That asks, when its gateway begins to count, how long after
   * the recording's first audio the next was heard, in whole milliseconds.
   */
  async openStream(channels: ChannelCount | Promise<ChannelCount>, heardAtMs: () => number, signal: AbortSignal): Promise<void> {
    this.#closeCurrent()
    const isReplacement = this.#currentRecordingStreamIds.size > 0
    const timelineOffsetMs = () => (isReplacement ? this.timeline.noteReplacement(heardAtMs()) : 0)
    const description = { ...this.wishes, recordingId: this.recordingId, channels, timelineOffsetMs }
    const stream = await openGatewayStream(description, (opening) => this.#listenTo(opening), signal)
    if (signal.aborted) {
      if (isReplacement) log.info('Recording ended while the replacement stream was opening; closing it')
      stream.close()
    }
    signal.throwIfAborted()
    this.#adopt(stream)
  }

  /** Sends a piece of audio; false when no stream takes it. */
  sendAudio(chunk: Buffer): boolean {
    return this.#current?.sendAudio(chunk) ?? false
  }

  notePersistedFinal({ window, endMs }: TranscriptPersisted): void {
    if (this.#currentRecordingStreamIds.has(window.streamId)) this.timeline.coverage.recordPersistedFinal(window, endMs)
    else log.debug('Ignoring persistence ack for a stream outside this recording')
  }

  /** Waits for the last segments of the current stream. */
  async finalize(): Promise<void> {
    await this.#current?.finalize()
  }

  /** Closes the last stream. What was half said stays as far as it was understood. */
  closeStream(): void {
    this.#closeCurrent()
    this.#finishSentences()
  }

  identityForStream(streamId: string): StreamIdentity | undefined {
    return this.#identitiesByStreamId.get(streamId)
  }

  diagnostics() {
    return {
      recordingId: this.recordingId,
      streamId: this.#current?.streamId ?? null,
      openedStreamIds: [...this.#currentRecordingStreamIds],
      providerEpoch: this.#lastProviderEpoch,
      trackCount: this.#current?.negotiatedTrackCount ?? null,
      lastStatus: this.#lastStatus,
      identities: Array.from(this.#identitiesByStreamId, ([streamId, identity]) => ({ streamId, identity })),
      languageProvenance: this.#lastLanguageProvenance,
      providerPreference: this.wishes.providerPreference ?? null
    } satisfies Partial<RecordingDiagnostics>
  }

  #listenTo(stream: GatewayStream): void {
    this.#currentRecordingStreamIds.add(stream.streamId)
    stream.on(GATEWAY_STREAM_EVENTS.READY, (frame) => {
      this.#noteProvider(frame, stream)
      this.#lastLanguageProvenance = frame.language
    })
    stream.on(GATEWAY_STREAM_EVENTS.STATUS, (frame) => {
      this.#noteProvider(frame, stream)
      this.#lastStatus = frame.status
    })
    stream.on(GATEWAY_STREAM_EVENTS.SEGMENT, (frame) => {
      this.timeline.observeHandoff(stream.unacknowledgedHandoffMs)
      // What the gateway still had of an earlier stream comes first, so there is no more of that.
      if (frame.is_final && frame.stream_id === stream.streamId) this.#finishSentences(stream.streamId)
      this.#unfinished.note(frame)
      this.#passOn(frame)
    })
  }

  #finishSentences(currentStreamId?: string): void {
    for (const frame of this.#unfinished.takeAllBut(currentStreamId)) this.#passOn({ ...frame, is_final: true })
  }

  /**
   * The end of what a broken stream has read is sent again, since it could not say so. Its gateway may have gone on reading, too, and bring
   * what it heard later than the next stream's. Each word is passed on once.
   */
  #passOn(frame: SegmentFrame): void {
    // Half a sentence can also be a copy of half a one.
    const heard = frame.is_final ? this.#finals : [...this.#finals, ...this.#unfinished.latest]
    const copied = heard.filter(
      (other) =>
        other.stream_id !== frame.stream_id && other.track === frame.track && other.start_ms < frame.end_ms && frame.start_ms < other.end_ms
    )
    const news = copied.length > 0 ? newsIn(frame, copied) : frame
    if (!news) return
    if (news.is_final) this.#finals.push(news)
    this.#owner.onSegment(news)
  }

  #closeCurrent(): void {
    const stream = this.#current
    if (!stream) return
    this.#current = undefined
    stream.removeAllListeners()
    stream.close()
  }

  #adopt(stream: GatewayStream): void {
    const { streamId, channels, negotiatedTrackCount } = stream
    const timelineOffsetMs = this.timeline.positionMs
    this.#current = stream
    this.timeline.coverage.beginStream({ channels, timelineOffsetMs })
    stream.on(GATEWAY_STREAM_EVENTS.AUDIO_TAKEN, this.#owner.onAudioTaken)
    stream.on(GATEWAY_STREAM_EVENTS.FAILURE, this.#owner.onFailure)
    const message = 'Gateway stream ready: streamId=%s channels=%d timelineOffsetMs=%d trackCount=%s'
    log.info(message, streamId, channels, timelineOffsetMs, negotiatedTrackCount)
  }

  #noteProvider(frame: ReadyFrame | StatusFrame, stream: GatewayStream): void {
    this.#identitiesByStreamId.set(stream.streamId, streamIdentityOf(frame))
    this.#lastProviderEpoch = frame.provider_epoch
    this.timeline.observeHandoff(stream.unacknowledgedHandoffMs)
  }
}

/** What a frame says besides these: its other words, or what comes after them if the gateway does not time its words. */
function newsIn(frame: SegmentFrame, copied: SegmentFrame[]): SegmentFrame | undefined {
  // A partial that is only a copy would stay on the screen, since its final is dropped.
  const toleranceMs = frame.is_final ? 0 : COPY_TOLERANCE_MS
  if (!frame.words) {
    const heardMs = Math.max(...copied.map((other) => other.end_ms))
    return frame.end_ms > heardMs + toleranceMs ? { ...frame, start_ms: Math.max(frame.start_ms, heardMs) } : undefined
  }
  const isHeard = (ms: number) => copied.some((other) => other.start_ms < ms && ms < other.end_ms + toleranceMs)
  const words = frame.words.filter((word) => !isHeard((word.start_ms + word.end_ms) / 2))
  const [first, last] = [words[0], words.at(-1)]
  if (!first || !last) return undefined
  if (words.length === frame.words.length) return frame
  return { ...frame, words, text: words.map(({ word }) => word).join(' '), start_ms: first.start_ms, end_ms: last.end_ms }
}

function mintRecordingId(): string {
  return `rec-${randomUUID()}`
}
