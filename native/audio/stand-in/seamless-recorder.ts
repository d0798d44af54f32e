import { recordDevice, type Recorder } from '../sound-server.ts'

const FORMAT = { sampleRate: 16_000, channels: 1 }
const BYTES_PER_MS = 32
/** How much is waited for of a new device's sound. */
const BEGINNING = 600 * BYTES_PER_MS
/** How much of that is looked for in what was heard: the old device may be the later one. */
const COMPARED = 400 * BYTES_PER_MS
/** One sample in this many is enough for that. */
const STEP = 8
const REMEMBERED = 1000 * BYTES_PER_MS
/** Of 1, which two equal sounds have. Without the echo a voice is still the same; two kinds of noise are below 0.2. */
const LEAST_LIKENESS = 0.3

/** Records one after another devices that hear the same, such as a microphone with the echo and without. Nothing is missing or comes twice. */
export class SeamlessRecorder {
  readonly #onAudio: (chunk: Buffer) => void
  readonly #onEnd: () => void
  #device: string | undefined
  #recorder: Recorder | undefined
  /** Takes the place of the recorder when enough of its sound has come. */
  #next: Recorder | undefined
  #heard = Buffer.alloc(0)

  constructor({ onAudio, onEnd }: { onAudio: (chunk: Buffer) => void; onEnd: () => void }) {
    this.#onAudio = onAudio
    this.#onEnd = onEnd
  }

  record(device: string): void {
    if (device === this.#device) return
    this.#device = device
    this.#next?.stop()
    let beginning = Buffer.alloc(0)
    let repeated = 0
    const onAudio = (chunk: Buffer): void => {
      let sound = chunk
      if (this.#recorder !== recorder) {
        sound = beginning = Buffer.concat([beginning, chunk])
        if (this.#heard.length > 0 && beginning.length < BEGINNING) return
        repeated = repeatedBytes(this.#heard, beginning)
        this.#recorder?.stop()
        this.#recorder = recorder
        this.#next = undefined
      }
      const news = sound.subarray(repeated)
      repeated -= sound.length - news.length
      this.#heard = Buffer.concat([this.#heard, news]).subarray(-REMEMBERED)
      this.#onAudio(news)
    }
    const recorder = recordDevice(device, FORMAT, { onAudio, onEnd: this.#onEnd })
    this.#next = recorder
  }

  stop(): void {
    this.#recorder?.stop()
    this.#next?.stop()
  }
}

/** How much of a sound was heard already, and perhaps of what is still to come of it. In silence it counts as heard up to now. */
function repeatedBytes(heard: Buffer, sound: Buffer): number {
  if (heard.length === 0) return 0
  const before = toSamples(heard)
  const pattern = toSamples(sound.subarray(0, COMPARED)).filter((_, i) => i % STEP === 0)
  let best = { likeness: LEAST_LIKENESS * Math.hypot(...pattern), repeated: sound.length }
  for (let start = 0; start + STEP * pattern.length <= before.length; start++) {
    let [product, loudness] = [0, 0]
    for (let i = 0; i < pattern.length; i++) {
      const sample = before[start + STEP * i]!
      product += sample * pattern[i]!
      loudness += sample * sample
    }
    const likeness = product / Math.sqrt(loudness)
    if (likeness > best.likeness) best = { likeness, repeated: heard.length - 2 * start }
  }
  return best.repeated
}

function toSamples(pcm: Buffer): Int16Array {
  return Int16Array.from({ length: pcm.length >> 1 }, (_, i) => pcm.readInt16LE(2 * i))
}
