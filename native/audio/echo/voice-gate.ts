import { BLOCK, FRAME, newSpectrum, BINS, powerAt, toFrame, toSpectrum } from './spectrum.ts'

/** A frame is judged together with so many before and after it. */
const AROUND = 6
/** By how many blocks the sound leaves later than it came. */
export const GATE_DELAY = AROUND + 1
const KEPT = 2 * AROUND + 1

/** The frequency bins at which the bands begin. Each counts the same: a voice stands out over most of them, and an echo over few. */
const BANDS = [3, 6, 9, 12, 15, 18, 22, 26, 30, 35, 40, 46, 53, 61, 70, 80, 92, 106, 122, 140, 160, 190, 220]
/** How a room's own echo fades from frame to frame, in power. */
const FADING = 0.7
/** What is not this much stronger than the room's hum says nothing. */
const OVER_HUM = 2

/** What is left of an echo before the echo path is known, as the mean of the bands: at first it may be a lot. */
const FIRST_LEFT = 0.6
/** Another voice on the other side sounds at frequencies at which the path is not known yet, so no less is ever expected. */
const LEAST_LEFT = 0.22
/** A voice leaves so much more than that. */
const VOICE_OVER_LEFT = 0.25
/** Of all that was heard, a voice leaves so much at least when it is louder than the echo. An M stands out over a few bands only. */
const LOUD_VOICE = 0.6
/** With less left than this, in the bands and in all, there surely is an echo. */
const SURELY_ECHO = 0.5

/** Fades a frame in and out. The squares of two that overlap add up to one. */
const FADE = Float64Array.from({ length: FRAME }, (_, i) => Math.sin((Math.PI * (i + 0.5)) / FRAME))

function newFrame() {
  return {
    heard: new Float64Array(FRAME),
    rest: new Float64Array(FRAME),
    spectrum: newSpectrum(),
    hum: new Float64Array(BINS),
    /** In how many bands there is a sound, and the sum of what is left of each, from 0 to 1. */
    bands: 0,
    left: 0,
    heardPower: 0,
    restPower: 0,
    /** How much weaker the subtraction made it. Below 0 it added an echo that nobody heard, as once a headset is plugged in. */
    taken: 0
  }
}

/** Lets the user's voice through, and nothing but the room's hum where there is only an echo. */
export class VoiceGate {
  readonly #frames = Array.from({ length: KEPT }, newFrame)
  #count = 0
  readonly #faded = new Float64Array(FRAME)
  readonly #heardSpectrum = newSpectrum()
  /** The second half of the last frame that left. */
  readonly #tail = new Float64Array(BLOCK)
  readonly #echoes = new Float64Array(BANDS.length)
  readonly #power = new Float64Array(BINS)
  readonly #least = new Float64Array(BINS).fill(Infinity)

  #usuallyLeft = FIRST_LEFT
  #isEchoFound = false
  /** For how many more frames a voice is followed through its softest sounds. */
  #voiceLasts = 0

  /** Expects as much to be left of an echo as at first, if there is any. */
  expectMore(): void {
    this.#usuallyLeft = FIRST_LEFT
    this.#isEchoFound = false
  }

  /** Takes a block as it was heard and what is left of it without the echo, and writes the one down that leaves now. */
  pass(heard: Float64Array, rest: Float64Array, into: Float64Array): void {
    const last = this.#frames[(this.#count + KEPT - 1) % KEPT]!
    const newest = this.#frames[this.#count % KEPT]!
    newest.heard.set(last.heard.subarray(BLOCK))
    newest.heard.set(heard, BLOCK)
    newest.rest.set(last.rest.subarray(BLOCK))
    newest.rest.set(rest, BLOCK)
    this.#count++
    this.#judge(newest)

    const leaving = this.#frames[(this.#count + AROUND) % KEPT]!
    const faded = this.#faded
    if (this.#isVoice()) {
      const sound = this.#isEchoFound && leaving.taken > 0 ? leaving.rest : leaving.heard
      for (let i = 0; i < FRAME; i++) faded[i] = sound[i]! * FADE[i]! ** 2
    } else {
      this.#leaveHum(leaving)
      for (let i = 0; i < FRAME; i++) faded[i]! *= FADE[i]!
    }
    for (let i = 0; i < BLOCK; i++) into[i] = this.#tail[i]! + faded[i]!
    this.#tail.set(faded.subarray(BLOCK))
  }

  #judge(frame: ReturnType<typeof newFrame>): void {
    const heard = this.#heardSpectrum
    this.#fade(frame.heard, heard)
    this.#fade(frame.rest, frame.spectrum)
    this.#listenToHum(frame.hum)

    frame.bands = 0
    frame.left = 0
    frame.heardPower = 0
    frame.restPower = 0
    frame.taken = 0
    for (let band = 0; band < BANDS.length - 1; band++) {
      let [heardPower, restPower, echoPower, hum] = [0, 0, 0, 0]
      const [from, to] = [BANDS[band]!, BANDS[band + 1]!]
      for (let bin = from; bin < to; bin++) {
        const [re, im] = [2 * bin, 2 * bin + 1]
        heardPower += powerAt(heard, bin)
        restPower += powerAt(frame.spectrum, bin)
        echoPower += (heard[re]! - frame.spectrum[re]!) ** 2 + (heard[im]! - frame.spectrum[im]!) ** 2
        hum += frame.hum[bin]!
      }
      // The last of an echo comes later than the path is followed.
      const echo = (this.#echoes[band] = Math.max(echoPower, FADING * this.#echoes[band]!))
      if (Math.max(heardPower, restPower) <= OVER_HUM * hum) continue
      heardPower = Math.max(0, heardPower - hum)
      restPower = Math.max(0, restPower - hum)
      frame.heardPower += heardPower
      frame.restPower += Math.min(restPower, heardPower)
      frame.taken += heardPower - restPower
      frame.bands++
      frame.left += Math.min(1, restPower / Math.max(heardPower, echo))
    }
  }

  #fade(sound: Float64Array, into: Float64Array): void {
    for (let i = 0; i < FRAME; i++) this.#faded[i] = sound[i]! * FADE[i]!
    toSpectrum(this.#faded, into)
  }

  /** The hum is what is always there. It wavers, so the least that was heard lately is a third of it. */
  #listenToHum(hum: Float64Array): void {
    for (let bin = 0; bin < BINS; bin++) {
      const power = powerAt(this.#heardSpectrum, bin)
      this.#power[bin] = this.#count === 1 ? power : 0.8 * this.#power[bin]! + 0.2 * power
      this.#least[bin] = Math.min(1.005 * this.#least[bin]! + 1e-3, this.#power[bin]!)
      hum[bin] = 3 * this.#least[bin]!
    }
  }

  /** Whether there is a voice in the frame that leaves, by those around it. */
  #isVoice(): boolean {
    let [left, bands, heardPower, restPower] = [0, 0, 0, 0]
    for (const frame of this.#frames) {
      // Soft frames say less.
      const weight = frame.heardPower ** 0.25
      left += weight * frame.left
      bands += weight * frame.bands
      heardPower += frame.heardPower
      restPower += frame.restPower
    }
    if (bands === 0) return true
    left /= bands
    if (left < SURELY_ECHO && restPower < SURELY_ECHO * heardPower) this.#isEchoFound = true
    if (left > this.#usuallyLeft + VOICE_OVER_LEFT || restPower > LOUD_VOICE * heardPower) {
      this.#voiceLasts = AROUND
      return true
    }
    if (this.#voiceLasts-- > 0 && restPower > this.#usuallyLeft ** 2 * heardPower) return true
    this.#usuallyLeft += 0.05 * (Math.max(LEAST_LEFT, Math.min(left, this.#usuallyLeft)) - this.#usuallyLeft)
    return false
  }

  /** Perfect silence would make the hum's return sound like a voice. */
  #leaveHum({ spectrum, hum }: ReturnType<typeof newFrame>): void {
    for (let bin = 0; bin < BINS; bin++) {
      const gain = Math.min(1, Math.sqrt(hum[bin]! / (powerAt(spectrum, bin) + 1e-9)))
      spectrum[2 * bin]! *= gain
      spectrum[2 * bin + 1]! *= gain
    }
    toFrame(spectrum, this.#faded)
  }
}
