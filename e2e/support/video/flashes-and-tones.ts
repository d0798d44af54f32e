import { execFileSync } from 'node:child_process'

const STEPS_A_SECOND = 100
const SAMPLES_A_STEP = 160

/** When in a video file the picture turns white, and when a sound sets in, in milliseconds. */
export function flashesAndTones(file: string): { flashes: number[]; tones: number[] } {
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
