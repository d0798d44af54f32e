import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import FFT from 'fft.js'
import { EchoFreeMicrophone } from '../echo-free-microphone.ts'

/** Samples of a second. */
export const SECOND = 16_000

/** How a microphone hears the loudspeakers: so many milliseconds later, softer by so many decibels, and with the echo of a room that fades within `fadingMs`. */
export interface Room {
  delayMs: number
  softerDb: number
  fadingMs: number
}

export function speak(voice: string, text: string): Int16Array {
  const folder = mkdtempSync(join(tmpdir(), 'speech-'))
  const file = join(folder, 'speech.wav')
  execFileSync('flite', ['-voice', voice, '-t', text, '-o', file])
  const samples = new Int16Array(Uint8Array.from(readFileSync(file).subarray(44)).buffer)
  rmSync(folder, { recursive: true })
  return samples
}

/** Numbers between -0.5 and 0.5 that are the same in every run. */
export function randomNumbers(): () => number {
  let seed = 1
  return () => (seed = (seed * 48_271) % 0x7fff_ffff) / 0x7fff_ffff - 0.5
}

/** What a microphone in this room hears of a sound from the loudspeakers. */
export function across(sound: Float64Array, { delayMs, softerDb, fadingMs }: Room): Float64Array {
  const random = randomNumbers()
  const echoes = Float64Array.from({ length: 16 * fadingMs }, (_, i) => (i === 0 ? 2 : random()) * 10 ** ((-3 * i) / (16 * fadingMs)))
  const strength = 10 ** (-softerDb / 20) / Math.hypot(...echoes)
  const size = 2 ** Math.ceil(Math.log2(sound.length + echoes.length))
  const fft = new FFT(size)
  const [played, room, heard, samples] = [0, 0, 0, 0].map(() => new Float64Array(2 * size))
  const toSpectrum = (signal: Float64Array, into: Float64Array): void => {
    const whole = new Float64Array(size)
    whole.set(signal)
    fft.realTransform(into, whole)
    fft.completeSpectrum(into)
  }
  toSpectrum(sound, played!)
  toSpectrum(echoes, room!)
  for (let re = 0, im = 1; re < 2 * size; re += 2, im += 2) {
    heard![re] = played![re]! * room![re]! - played![im]! * room![im]!
    heard![im] = played![re]! * room![im]! + played![im]! * room![re]!
  }
  fft.inverseTransform(samples!, heard!)
  return sound.map((_, i) => (i < 16 * delayMs ? 0 : strength * samples![2 * (i - 16 * delayMs)]!))
}

/**
 * What the canceller leaves of what a microphone heard. Both sounds come in pieces of their own length, some of which end within a
 * sample. `onPiece` is told how many bytes of each side have left, and `playedUntil` says how many milliseconds of the computer's sound
 * have come when so many of the microphone's have.
 */
export function withoutEcho(
  heard: Float64Array,
  played: Float64Array,
  onPiece?: (microphone: number, computer: number) => void,
  playedUntil = (ms: number) => ms
): Int16Array {
  const [microphone, computer] = [heard, played].map((sound) => Buffer.from(Int16Array.from(sound).buffer))
  const pieces: Buffer[] = []
  let [recorded, given, microphoneBytes, computerBytes, ms] = [0, 0, 0, 0, 0]
  const clean = new EchoFreeMicrophone((piece) => {
    pieces.push(Buffer.from(piece))
    onPiece?.((microphoneBytes += piece.length), computerBytes)
  })
  const { now } = performance
  performance.now = () => ms
  for (ms = 20; recorded < microphone!.length; ms += 20) {
    if (ms % 40 === 0) {
      const until = Math.max(given, 32 * Math.round(playedUntil(ms)) + (ms % 3))
      if (until > given) clean.hearComputer(computer!.subarray(given, until), ({ length }) => void (computerBytes += length))
      given = until
    }
    if (ms % 100 === 0) clean.hear(microphone!.subarray(recorded, (recorded = 32 * ms + (ms % 7))))
  }
  clean.end()
  performance.now = now
  return new Int16Array(Uint8Array.from(Buffer.concat(pieces)).buffer)
}
