import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { EchoFreeMicrophone } from './echo-free-microphone.ts'

const SECOND = 16_000
const LENGTH = 12 * SECOND

const speak = (voice: string, text: string): Int16Array => {
  const file = join(mkdtempSync(join(tmpdir(), 'speech-')), 'speech.wav')
  execFileSync('flite', ['-voice', voice, '-t', text, '-o', file])
  return new Int16Array(Uint8Array.from(readFileSync(file).subarray(44)).buffer)
}
const other = [speak('kal16', 'We would like to see the price for twenty people.'), speak('slt', 'Is that all?')] as const
/** Soft and low at first, so that little of it tells the way. */
const first = speak('slt', 'We have a budget of ten thousand dollars.')
const own = speak('rms', 'I will send you the contract on Monday morning.')

/** Silence in which these sounds begin at these seconds. */
function track(...sounds: [second: number, samples: Int16Array][]): Float64Array {
  const all = new Float64Array(LENGTH)
  for (const [second, samples] of sounds) for (const [i, sample] of samples.entries()) all[second * SECOND + i]! += sample
  return all
}

/** What a microphone hears of a sound: so many milliseconds later, softer by so many decibels, and with the echo of a room that fades within `fadingMs`. */
function across(
  sound: Float64Array,
  { delayMs, softerDb, fadingMs }: { delayMs: number; softerDb: number; fadingMs: number }
): Float64Array {
  let seed = 1
  const random = () => (seed = (seed * 48_271) % 0x7fff_ffff) / 0x7fff_ffff - 0.5
  const room = Float64Array.from({ length: 16 * fadingMs }, (_, i) => (i === 0 ? 2 : random()) * 10 ** ((-3 * i) / (16 * fadingMs)))
  const strength = 10 ** (-softerDb / 20) / Math.hypot(...room)
  const heard = new Float64Array(LENGTH)
  for (const [at, sample] of sound.entries()) {
    if (sample === 0) continue
    const from = at + 16 * delayMs
    for (let i = 0; i < room.length && from + i < LENGTH; i++) heard[from + i]! += strength * room[i]! * sample
  }
  return heard
}

function add(...sounds: Float64Array[]): Float64Array {
  return Float64Array.from({ length: LENGTH }, (_, i) => Math.round(sounds.reduce((sum, sound) => sum + sound[i]!, 0)))
}

/** Both sounds come in pieces of their own length, some of which end within a sample. */
function listen(heard: Float64Array, played: Float64Array): Float64Array {
  const [microphone, computer] = [heard, played].map((sound) => Buffer.from(Int16Array.from(sound).buffer))
  const chunks: Buffer[] = []
  const clean = new EchoFreeMicrophone((chunk) => {
    chunks.push(chunk)
    const ahead = computerBytes - chunks.reduce((sum, { length }) => sum + length, 0)
    // The microphone's pieces are 100 ms long.
    expect(Math.abs(ahead) / 32).toBeLessThanOrEqual(100)
  })
  let [recorded, given, computerBytes, ms] = [0, 0, 0, 0]
  vi.spyOn(performance, 'now').mockImplementation(() => ms)
  for (ms = 20; recorded < microphone!.length; ms += 20) {
    if (ms % 40 === 0)
      clean.hearComputer(computer!.subarray(given, (given = 32 * ms + (ms % 3))), ({ length }) => void (computerBytes += length))
    if (ms % 100 === 0) clean.hear(microphone!.subarray(recorded, (recorded = 32 * ms + (ms % 7))))
  }
  clean.end()
  const pcm = Buffer.concat(chunks)
  expect(pcm).toHaveLength(microphone!.length)
  return Float64Array.from(new Int16Array(Uint8Array.from(pcm).buffer))
}

const power = (sound: Float64Array) => sound.reduce((sum, sample) => sum + sample ** 2, 0) / sound.length
/** By how many decibels a voice is stronger than what was done to it. */
const purity = (voice: Float64Array, sound: Float64Array) =>
  10 * Math.log10(power(voice) / power(sound.map((sample, i) => sample - voice[i]!)))

/** How long something is louder than a breath, at most, in milliseconds. */
function longestSound(sound: Float64Array): number {
  let [longest, length] = [0, 0]
  for (let at = 0; at < sound.length; at += 320) {
    length = power(sound.subarray(at, at + 320)) > 100 ** 2 ? length + 20 : 0
    longest = Math.max(longest, length)
  }
  return longest
}

const rooms = [
  { delayMs: 30, softerDb: 10, fadingMs: 20 },
  { delayMs: 190, softerDb: 20, fadingMs: 20 },
  { delayMs: 100, softerDb: 10, fadingMs: 300 },
  { delayMs: 60, softerDb: 20, fadingMs: 300 },
  { delayMs: 30, softerDb: 30, fadingMs: 300 }
]

it.each(rooms)('hears nothing of the loudspeakers from the first word on, and the user as before: %j', (room) => {
  const played = track([1, first], [9, other[1]])
  const voice = track([5, own])
  const clean = listen(add(across(played, room), voice), played)
  const [before, during, after] = [clean.subarray(0, 5 * SECOND), clean.subarray(5 * SECOND, 9 * SECOND), clean.subarray(9 * SECOND)]
  // A shorter sound is no syllable.
  expect(Math.max(longestSound(before), longestSound(after))).toBeLessThan(100)
  expect(purity(voice.subarray(5 * SECOND, 9 * SECOND), during)).toBeGreaterThan(25)
})

it.each(rooms)('lets the user through while the other side speaks: %j', (room) => {
  const played = track([1, other[0]], [5, other[0]])
  const voice = track([5, own])
  const heard = add(across(played, room), voice)
  const part = (sound: Float64Array) => sound.subarray(5 * SECOND, 9 * SECOND)
  expect(purity(part(voice), part(listen(heard, played)))).toBeGreaterThan(Math.min(15, purity(part(voice), part(heard))))
})

it('changes nothing where the user wears a headset', () => {
  const voice = track([1, own], [6, own])
  const played = track([1, other[0]], [5, other[1]], [7, other[0]])
  expect(purity(voice, listen(voice, played))).toBeGreaterThan(40)
  expect(listen(voice, track())).toEqual(voice)
})

it('hears the user as before once a headset is plugged in, and nothing of what it plays', () => {
  const played = track([1, other[0]], [5, other[0]])
  const echo = across(played, rooms[0]!).map((sample, i) => (i < 5 * SECOND ? sample : 0))
  const voice = track([9, own])
  const clean = listen(add(echo, voice), played)
  expect(longestSound(clean.subarray(5 * SECOND, 9 * SECOND))).toBe(0)
  expect(purity(voice.subarray(9 * SECOND), clean.subarray(9 * SECOND))).toBeGreaterThan(25)
})

it('adds no echo to the voice of a user who plugs in a headset while both speak', () => {
  const played = track([1, other[0]], [5, other[0]])
  const echo = across(played, rooms[0]!).map((sample, i) => (i < 5.5 * SECOND ? sample : 0))
  const voice = track([5, own])
  const part = (sound: Float64Array) => sound.subarray(5.5 * SECOND, 6.5 * SECOND)
  expect(purity(part(voice), part(listen(add(echo, voice), played)))).toBeGreaterThan(23)
})

it("leaves the room's hum where there is only an echo, since its return would be taken for a voice", () => {
  const played = track([1, first])
  const hum = track().map((_, i) => 100 * Math.sin(i * i))
  const clean = listen(add(across(played, rooms[0]!), hum), played)
  for (let at = 0; at < LENGTH; at += SECOND / 4) expect(power(clean.subarray(at, at + SECOND / 4)) / power(hum)).toBeGreaterThan(1 / 3)
})

const changes = {
  'another room': [rooms[0], rooms[2]],
  'a busy machine that has lost a moment of sound': [rooms[2], { ...rooms[2]!, delayMs: 79 }],
  'loudspeakers after a headset': [{ ...rooms[0]!, softerDb: 100 }, rooms[0]]
} as const

it.each(Object.entries(changes))('learns another way within a sentence, also just after the user has spoken: %s', (_, [way, next]) => {
  const played = track([1, other[0]], [8, other[0]])
  const [before, after] = [across(played, way!), across(played, next!)]
  const heard = before.map((sample, i) => (i < 8 * SECOND ? sample : after[i]!))
  const clean = listen(add(heard, track([4, own])), played)
  expect(longestSound(clean.subarray(9 * SECOND))).toBeLessThan(100)
})
