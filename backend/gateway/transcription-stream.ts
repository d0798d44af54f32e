/*
 * Checks one client's messages, splits its audio into channels for the track listeners and sends
 * back what they hear as numbered segments. A start frame has to come first: it prepares the
 * recognisers, creates the listeners, answers with ready and connects the recording's outbox.
 * Audio then passes through the listeners to the outbox until a finalize frame or a closed
 * connection ends the stream. A mistake aborts a signal that the listeners share with the closing
 * gateway, and whatever the client sends after that is ignored.
 */
import {
  BYTES_PER_SAMPLE,
  bytesPerSampleFrame,
  type ChannelCount,
  decodeClientMessage,
  type FinalizeFrame,
  type ProtocolErrorCode,
  PROTOCOL_VERSION,
  type StartFrame
} from '#packages/transcription-protocol/index.ts'
import type { Connection } from './connection.ts'
import { languageInForce } from './language-in-force.ts'
import type { Outbox } from './outbox.ts'
import { type Heard, type Recognisers, TrackListener } from './track-listener.ts'
import { writeSentence } from './write-sentence.ts'

/** Far more than a client captures at a time. */
export const MAX_AUDIO_FRAME_BYTES = 1024 * 1024

/** The recogniser is started once for the whole gateway, so there is never a second epoch within a stream. */
const PROVIDER_EPOCH = 0

interface StreamOptions {
  /** The last part of the address. */
  room: string
  connection: Connection
  recognisers: Recognisers
  /**
   * The gateway keeps one outbox per recording id, so a client that comes back with the same
   * recording within the time limit gets the one it had before.
   */
  outboxOf: (recordingId: string) => Outbox
  onStart: (start: StartFrame) => void
  /** Aborted when the whole gateway closes. */
  closing: AbortSignal
}

/** One client's audio and what is heard in it. It checks all that the client sends, and ends at the first mistake. */
export class TranscriptionStream {
  readonly #options: StreamOptions
  readonly #connection: Connection
  readonly #failure = new AbortController()
  /** Aborted when nothing more is to be understood. */
  readonly #giveUp: AbortSignal
  /**
   * Set before the recognisers are prepared, so a second start is refused even while the first one
   * is still waiting.
   */
  #start: StartFrame | undefined
  /** One for each channel, once the stream is ready. */
  #tracks: TrackListener[] = []
  #outbox: Outbox | undefined
  #hasEnded = false
  /**
   * Also the number of the next segment. Both channels draw from it, so the numbers rise across
   * the whole stream and not per track.
   */
  #segmentCount = 0

  constructor(options: StreamOptions) {
    this.#options = options
    this.#connection = options.connection
    this.#giveUp = AbortSignal.any([this.#failure.signal, options.closing])
  }

  /** Takes no more audio. Resolves when everything that was said is on its way to the client. */
  async end(): Promise<void> {
    // Set before the wait, so that audio arriving while the listeners finish is refused. When the
    // client leaves before the stream is ready there are no listeners to end, but the flag still
    // keeps #begin from creating them.
    this.#hasEnded = true
    await Promise.all(this.#tracks.map((track) => track.end()))
  }

  async takeText(text: string): Promise<void> {
    if (this.#giveUp.aborted) return
    const message = decodeClientMessage(text)
    if (!message.ok) this.#fail(message.code, message.detail)
    else if (message.frame.type === 'start') await this.#begin(message.frame)
    else await this.#finalize(message.frame)
  }

  takeAudio(chunk: Buffer): void {
    if (this.#giveUp.aborted) return
    const channels = this.#start?.audio.channels
    // The list of tracks stays empty while the recognisers are being prepared, so audio sent
    // between start and ready is refused as well.
    if (!channels || this.#tracks.length === 0) return this.#fail('audio_before_ready', 'Audio came before the stream was ready')
    if (this.#hasEnded) return this.#fail('invalid_command', 'Audio came after finalize')
    if (chunk.length > MAX_AUDIO_FRAME_BYTES) return this.#fail('audio_frame_too_large', `${chunk.length} bytes came in one frame`)
    if (chunk.length % bytesPerSampleFrame(channels) > 0) return this.#fail('provider_input_rejected', 'A frame ended within a sample')
    for (const [channel, track] of this.#tracks.entries()) track.hear(samplesOf(chunk, channel, channels))
  }

  async #begin(start: StartFrame): Promise<void> {
    if (this.#start) return this.#fail('invalid_command', 'The stream was started before')
    const { room, recognisers, outboxOf } = this.#options
    // The room is compared in its encoded form: the stream id "a b" belongs to the room "a%20b".
    if (encodeURIComponent(start.stream_id) !== room) return this.#fail('invalid_start', 'The stream id is not the one in the address')
    this.#start = start
    this.#options.onStart(start)
    try {
      await Promise.all([recognisers.careful.prepare(), recognisers.quick.prepare()])
    } catch (error) {
      return this.#failToListen('provider_configuration_rejected', error)
    }
    // The client may have left, or the stream failed, during the wait. Listeners created now would
    // have nobody to end them.
    if (this.#giveUp.aborted || this.#hasEnded) return
    const { channels } = start.audio
    // A single channel is reported as track null, not 0, though takeAudio still reads it as
    // channel 0.
    this.#tracks = channels === 2 ? [this.#listenTo(start, 0), this.#listenTo(start, 1)] : [this.#listenTo(start, null)]
    this.#connection.send({
      type: 'ready',
      stream_id: start.stream_id,
      protocol_version: PROTOCOL_VERSION,
      provider_epoch: PROVIDER_EPOCH,
      track_count: channels,
      recording_id: start.recording_id,
      unacknowledged_handoff_ms: start.timeline_offset_ms,
      provider: 'pocketsphinx',
      model: 'en-us',
      adapter_version: null,
      language: languageInForce(start)
    })
    // Segments travel only through the outbox, so connecting it after ready has been sent keeps
    // any of them from overtaking that message.
    this.#outbox = outboxOf(start.recording_id)
    this.#outbox.connect(this.#connection)
  }

  #listenTo(start: StartFrame, track: 0 | 1 | null): TrackListener {
    return new TrackListener({
      recognisers: this.#options.recognisers,
      startMs: start.timeline_offset_ms,
      signal: this.#giveUp,
      onHeard: (heard) => this.#sendSegment(start, track, heard),
      onFailure: (error) => this.#failToListen('internal_error', error)
    })
  }

  #sendSegment(start: StartFrame, track: 0 | 1 | null, { utterance, words, isFinal }: Heard): void {
    // The handoff time is that of the track that lags behind: with tracks at 4000 and 2500 ms it
    // is 2500, since the other figure would claim sound that one track has not handed on yet.
    this.#outbox?.send({
      type: 'segment',
      stream_id: start.stream_id,
      provider_epoch: PROVIDER_EPOCH,
      sequence: this.#segmentCount++,
      window_sequence: utterance,
      text: writeSentence(words, { isComplete: isFinal }),
      is_final: isFinal,
      start_ms: words[0]?.startMs ?? 0,
      end_ms: words.at(-1)?.endMs ?? 0,
      track,
      language_code: 'en-US',
      speaker: null,
      words: words.map(({ text, startMs, endMs }) => ({ word: text, start_ms: startMs, end_ms: endMs, confidence: null })),
      recording_id: start.recording_id,
      unacknowledged_handoff_ms: Math.min(...this.#tracks.map(({ handedOnMs }) => handedOnMs))
    })
  }

  async #finalize({ stream_id: id }: FinalizeFrame): Promise<void> {
    const start = this.#start
    if (!start || this.#tracks.length === 0) return this.#fail('invalid_command', 'Finalize came before the stream was ready')
    if (id !== start.stream_id) return this.#fail('invalid_command', 'The stream id is not the one in the address')
    if (this.#hasEnded) return this.#fail('invalid_command', 'Finalize came twice')
    await this.end()
    // The last words may have failed to be recognised during the wait, and then the client has
    // already been told of the failure.
    if (this.#giveUp.aborted) return
    // After three segments the last number is 2. The lower bound keeps it from being -1 when
    // nothing was heard.
    this.#connection.send({
      type: 'finalized',
      stream_id: id,
      last_segment_sequence: Math.max(0, this.#segmentCount - 1),
      recording_id: start.recording_id
    })
  }

  #failToListen(code: ProtocolErrorCode, error: unknown): void {
    // Two tracks can fail one after the other, and work may break off because the gateway closes.
    // Only a failure that comes before the signal is logged and sent.
    if (this.#giveUp.aborted) return
    const reason = error instanceof Error ? error.message : String(error)
    console.error(`The transcription gateway can't listen: ${reason}`)
    this.#fail(code, reason)
  }

  #fail(code: ProtocolErrorCode, reason: string): void {
    // Aborting comes first, so that the listeners have their signal and new input is ignored by
    // the time the client is told.
    this.#failure.abort()
    this.#connection.fail(code, reason)
  }
}

/** Takes one channel out of interleaved audio. */
function samplesOf(chunk: Buffer, channel: number, channels: ChannelCount): Int16Array {
  const samples = new Int16Array(chunk.length / bytesPerSampleFrame(channels))
  // In stereo, channel 1 of an 8-byte chunk is read at bytes 2 and 6. takeAudio has refused chunks
  // that end within a sample, so the last read stays inside the buffer.
  for (let index = 0; index < samples.length; index++) samples[index] = chunk.readInt16LE((index * channels + channel) * BYTES_PER_SAMPLE)
  return samples
}
