import { expect, it, onTestFinished, vi } from 'vitest'
import { EchoFreeMicrophone } from './echo-free-microphone.ts'
import { across, SECOND, speak, withoutEcho } from './test-support/made-up-room.ts'

const LENGTH = 12 * SECOND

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

function add(...sounds: Float64Array[]): Float64Array {
  return Float64Array.from({ length: LENGTH }, (_, i) => Math.round(sounds.reduce((sum, sound) => sum + sound[i]!, 0)))
}

function listen(heard: Float64Array, played: Float64Array): Float64Array {
  const clean = withoutEcho(heard, played, (microphoneBytes, computerBytes) => {
    // The microphone's pieces are 100 ms long.
    expect(Math.abs(computerBytes - microphoneBytes) / 32).toBeLessThanOrEqual(100)
  })
  expect(clean).toHaveLength(LENGTH)
  return Float64Array.from(clean)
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

it.each([1, 30, 60, 100])('keeps the voice of users who hear themselves %i ms later, also while the other side speaks', (ms) => {
  const voice = track([1, own], [6, own])
  const played = track([7, other[0]]).map((sample, i) => sample + (voice[i - 16 * ms] ?? 0) / 2)
  expect(purity(voice, listen(voice, played))).toBeGreaterThan(30)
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

it('hears nothing of the loudspeakers after a microphone was muted for a while', () => {
  const played = track([1, first], [4, first], [6, first], [9, first])
  const heard = across(played, rooms[0]!).map((sample, i) => (i > 4 * SECOND && i < 8.5 * SECOND ? 0 : sample))
  expect(longestSound(listen(heard, played).subarray(8.5 * SECOND))).toBeLessThan(100)
})

it('soon hears no more than a word of the loudspeakers after some of their sound was lost on its way', () => {
  const [lostAtMs, lostMs] = [4000, 600]
  const played = track([1, first], [4, first], [9, first])
  const given = played.map((_, i) => played[i < 16 * lostAtMs ? i : i + 16 * lostMs] ?? 0)
  const clean = withoutEcho(across(played, rooms[0]!), given, undefined, (ms) => (ms < lostAtMs ? ms : Math.max(lostAtMs, ms - lostMs)))
  expect(longestSound(Float64Array.from(clean.subarray(9 * SECOND)))).toBeLessThan(400)
})

it('hears nothing of the other side after their call has rung from the loudspeakers', () => {
  const ring = Int16Array.from({ length: SECOND }, (_, i) => 10_000 * Math.sin((2 * Math.PI * 880 * i) / SECOND))
  const played = track([1, ring], [4, first])
  expect(longestSound(listen(across(played, rooms[0]!), played).subarray(4 * SECOND))).toBeLessThan(200)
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

it('keeps what was said while the app stood still, also when it ends before anything of the silent other side has come', () => {
  let now = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  onTestFinished(() => void vi.restoreAllMocks())
  let deliveredBytes = 0
  const microphone = new EchoFreeMicrophone(({ length }) => void (deliveredBytes += length))
  const piece = Buffer.alloc(3200)
  for (; now < 3000; now += 100) {
    microphone.hearComputer(piece, () => undefined)
    microphone.hear(piece)
  }
  now += 5000
  microphone.hear(Buffer.alloc(64_000))
  microphone.end()
  expect(deliveredBytes).toBe(30 * piece.length + 64_000)
})
