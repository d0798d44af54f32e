import { execFileSync } from 'node:child_process'
import { expect } from 'vitest'

/** A loaded machine shows a flash late or drops its frames, so each stretch has three. One may be missing, and the soonest counts. */
export const FLASHES = 3
/** The picture comes a moment after the tone, since the window shows it only when it hears that. */
export const IN_STEP = expect.toSatisfy((offsetMs: number) => offsetMs >= -60 && offsetMs <= 200)

const STEPS_A_SECOND = 100
const SAMPLES_A_STEP = 160

/** For each stretch of the file, by how many milliseconds the flash is behind the tone. */
export function offsetsIn(file: string): number[] {
  const { flashes, tones } = flashesAndTones(file)
  expect(tones.length % FLASHES, `tones at ${tones.join()}`).toBe(0)
  return Array.from({ length: tones.length / FLASHES }, () => {
    const ownTones = tones.splice(0, FLASHES)
    // Half a second of silence and darkness lies before each stretch.
    const isOwn = (at: number) => at < (tones[0] ?? Infinity) - 500
    const ownFlashes = flashes.splice(0, flashes.filter(isOwn).length)
    if (ownFlashes.length === FLASHES) return offset(ownFlashes, ownTones)
    expect(ownFlashes, `tones at ${ownTones.join()}`).toHaveLength(FLASHES - 1)
    const withoutOne = ownTones.map((missed) => ownTones.filter((tone) => tone !== missed))
    return withoutOne.map((rest) => offset(ownFlashes, rest)).toSorted((a, b) => Math.abs(a) - Math.abs(b))[0]!
  })
}

function offset(flashes: number[], tones: number[]): number {
  return Math.min(...flashes.map((at, index) => at - tones[index]!))
}

/** When in a video file the picture turns white, and when a sound sets in, in milliseconds. */
function flashesAndTones(file: string): { flashes: number[]; tones: number[] } {
  const brightness = decode(file, `-vf scale=1:1,fps=${STEPS_A_SECOND}:start_time=0 -pix_fmt gray -f rawvideo`)
  return { flashes: onsets([...brightness].map((gray) => gray > 128)), tones: tonesIn(file) }
}

/** The same of a file that may have no picture. */
export function tonesIn(file: string): number[] {
  const samples = [...decode(file, `-af aresample=${SAMPLES_A_STEP * STEPS_A_SECOND}:first_pts=0 -ac 1 -f u8`)]
  const loudness = Array.from({ length: samples.length / SAMPLES_A_STEP }, (_, step) =>
    Math.max(...samples.slice(step * SAMPLES_A_STEP, (step + 1) * SAMPLES_A_STEP))
  )
  return onsets(loudness.map((peak) => peak > 136))
}

function decode(file: string, options: string): Buffer {
  return execFileSync('ffmpeg', ['-v', 'error', '-i', file, ...options.split(' '), '-'], { maxBuffer: Infinity })
}

/** A gap of less than a quarter of a second is a stutter, and begins nothing. */
function onsets(steps: boolean[]): number[] {
  const isOnset = (step: number) => steps[step] && !steps.slice(Math.max(0, step - STEPS_A_SECOND / 4), step).includes(true)
  return [...steps.keys()].filter(isOnset).map((step) => (step * 1000) / STEPS_A_SECOND)
}
