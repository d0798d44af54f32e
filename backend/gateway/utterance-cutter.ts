import { AUDIO_SAMPLE_RATE_HZ } from '#packages/transcription-protocol/index.ts'

const FRAME_MS = 20
const FRAME_LENGTH = (AUDIO_SAMPLE_RATE_HZ / 1000) * FRAME_MS

/** The room is judged by so much of its latest sound. Nobody speaks this long without a dip, so a fan soon counts as silence. */
const ROOM_MEMORY_MS = 5000
/** Speech is this many times as loud as the quietest sound of late. */
const SPEECH_TO_NOISE = 3
/** What is this many times softer than the loudest sound of late is a breath or an echo. */
const PEAK_TO_SPEECH = 60
/** In perfect silence, anything below this is the last bits of a sample flickering. */
const SOFTEST_SPEECH = 10

/** Shorter sounds are clicks. */
const SHORTEST_SPEECH_MS = 60
/** What is kept of the silence around an utterance, since words begin and end softly. */
const MARGIN_MS = 240
/** Ends an utterance. */
const PAUSE_MS = 600
/** From this length on a shorter pause will do: half of it after some seconds, half of that after some more, and at last none. */
const LONG_UTTERANCE_MS = 8000
const HALVED_EVERY_MS = 3000

/** What somebody says from one pause to the next. */
export interface Utterance {
  startMs: number
  samples: Int16Array
}

/** Finds the utterances in the sound of one track. */
export class UtteranceCutter {
  #heardMs: number
  #rest: Int16Array = new Int16Array(0)
  /** The utterance so far, or else the last moments of silence. */
  #frames: Int16Array[] = []
  #isSpeaking = false
  /** For how long there has been sound in the silence, or silence in the utterance. */
  #changeMs = 0
  /** How loud the latest frames were. */
  readonly #room: number[] = []

  /** All times count from the one at which the track begins. */
  constructor(startMs: number) {
    this.#heardMs = startMs
  }

  /** Where the sound is now. */
  get heardMs(): number {
    return this.#heardMs
  }

  /** Where the utterance began, or else where the sound is now. */
  get settledMs(): number {
    return this.#isSpeaking ? this.#framesStartMs : this.#heardMs
  }

  /** Takes the next samples and answers with the utterances that end in them. */
  push(samples: Int16Array): Utterance[] {
    const sound = new Int16Array(this.#rest.length + samples.length)
    sound.set(this.#rest)
    sound.set(samples, this.#rest.length)
    const ended: Utterance[] = []
    let position = 0
    for (; position + FRAME_LENGTH <= sound.length; position += FRAME_LENGTH) {
      this.#takeFrame(sound.subarray(position, position + FRAME_LENGTH))
      if (this.#isOver()) ended.push(...this.end())
    }
    this.#rest = sound.subarray(position)
    return ended
  }

  /** What has been said so far since the last pause, from this moment on. */
  current(fromMs = 0): Utterance | undefined {
    if (!this.#isSpeaking) return undefined
    const skipped = Math.max(0, Math.ceil((fromMs - this.#framesStartMs) / FRAME_MS))
    return { startMs: this.#framesStartMs + skipped * FRAME_MS, samples: join(this.#frames.slice(skipped)) }
  }

  /** Ends the utterance, if there is one, without waiting for a pause. */
  end(): Utterance[] {
    if (!this.#isSpeaking) return []
    // The next utterance gets its part of a short pause.
    const silentFrames = Math.floor(Math.max(this.#changeMs - MARGIN_MS, this.#changeMs / 2) / FRAME_MS)
    const length = this.#frames.length - silentFrames
    const utterance = { startMs: this.#framesStartMs, samples: join(this.#frames.slice(0, length)) }
    this.#frames = this.#frames.slice(length)
    this.#isSpeaking = false
    this.#changeMs = 0
    return [utterance]
  }

  get #framesStartMs(): number {
    return this.#heardMs - this.#frames.length * FRAME_MS
  }

  #takeFrame(frame: Int16Array): void {
    this.#frames.push(frame)
    this.#heardMs += FRAME_MS
    this.#changeMs = this.#isLoud(frame) === this.#isSpeaking ? 0 : this.#changeMs + FRAME_MS
    if (this.#isSpeaking) return
    if (this.#changeMs >= SHORTEST_SPEECH_MS) {
      this.#isSpeaking = true
      this.#changeMs = 0
    } else {
      this.#frames.splice(0, this.#frames.length - MARGIN_MS / FRAME_MS)
    }
  }

  #isLoud(frame: Int16Array): boolean {
    let energy = 0
    for (const sample of frame) energy += sample * sample
    const loudness = Math.sqrt(energy / frame.length)
    if (this.#room.push(loudness) > ROOM_MEMORY_MS / FRAME_MS) this.#room.shift()
    return loudness > Math.max(Math.min(...this.#room) * SPEECH_TO_NOISE, Math.max(...this.#room) / PEAK_TO_SPEECH, SOFTEST_SPEECH)
  }

  #isOver(): boolean {
    const excessMs = Math.max(0, this.#frames.length * FRAME_MS - LONG_UTTERANCE_MS)
    const pauseMs = PAUSE_MS / 2 ** (excessMs / HALVED_EVERY_MS)
    return this.#isSpeaking && this.#changeMs > pauseMs - FRAME_MS
  }
}

function join(frames: Int16Array[]): Int16Array {
  const samples = new Int16Array(frames.length * FRAME_LENGTH)
  for (const [index, frame] of frames.entries()) samples.set(frame, index * FRAME_LENGTH)
  return samples
}
