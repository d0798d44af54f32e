/*
 * Builds calls out of turns, mixes each into sound tracks, runs the canceller over them, and has
 * recognisers read the result. `perform` gives the microphone's track, the computer's track and
 * the user's voice without an echo, which serves as the yardstick. `read` assigns the recognised
 * words to turns by time, and `count` adds them up by the turns' names in two maps, one for each
 * side. The processor time is measured last, on separate calls, after the recognisers are closed.
 */
import { availableParallelism } from 'node:os'
import { across, randomNumbers, type Room, SECOND, speak, withoutEcho } from '#native/audio/echo/test-support/made-up-room.ts'
import { Recogniser } from '../backend/gateway/recogniser.ts'
import { wordErrors } from '../backend/gateway/test-support/word-errors.ts'
import { UtteranceCutter } from '../backend/gateway/utterance-cutter.ts'
import { readBook, readPrompts, type Sentence } from './support/recorded-speech.ts'

/*
 * What the echo canceller leaves of the other side, and what it takes from the user, in words that the development backend reads in the
 * microphone's sound; and what it costs. All calls are made up: rooms, a little noise, and people and voices that take turns.
 */

const SILENCE_SECONDS = 1.5
const NOISE = 10
const HUM = 50
/** So much the clocks of two devices can differ. */
const DRIFT = 1e-4
const wave = (hertz: number, at: number) => Math.sin((2 * Math.PI * hertz * at) / SECOND)
/** Somebody knocks on the table. */
const knock = Float64Array.from({ length: SECOND / 4 }, (_, at) => 2000 * wave(70, at) * Math.exp((-30 * at) / SECOND))

/**
 * Order and number matter: neighbours in the list are the rooms before and after a device change,
 * the cost is measured in the fourth, and each room's index also picks a speaker, so there must
 * not be more rooms than speakers.
 */
const rooms: Room[] = [
  { delayMs: 25, softerDb: 0, fadingMs: 150 },
  { delayMs: 30, softerDb: 10, fadingMs: 20 },
  { delayMs: 190, softerDb: 20, fadingMs: 20 },
  { delayMs: 100, softerDb: 10, fadingMs: 300 },
  { delayMs: 60, softerDb: 20, fadingMs: 300 },
  { delayMs: 30, softerDb: 30, fadingMs: 300 }
]

/** A stretch of a call in which one side speaks, or both do. */
interface Turn {
  /** By which its words are counted. */
  name: string
  /**
   * With both `played` and `spoken`, the two start at the same moment, and the turn lasts as long
   * as the longer one.
   */
  played?: Sentence
  spoken?: Sentence
  /** Without one, the user wears a headset. */
  room?: Room
  /** So much later the computer plays what the user says. */
  loopbackMs?: number
  /** The computer's sound comes so much sooner than the microphone's, which takes longer to deliver. */
  aheadMs?: number
  /** In the middle, the computer's sound stops coming for so long, and then comes at once. */
  stallMs?: number
  /** The loudspeakers run by another clock than the microphone. */
  drifts?: boolean
  /** Something hums in the room, and the table is knocked on. */
  rumbles?: boolean
}

const texts = [
  'We have a budget of ten thousand dollars.',
  'I will send you the contract on Monday morning.',
  'We would like to see the price for twenty people.',
  'Can you tell me more about the pilot before the end of the month?',
  'My colleagues need another week to look at the offer.'
]
/**
 * Six speakers, each needing at least five sentences, as the calls pick them by the indexes 0 to
 * 4.
 */
const speakers: Sentence[][] = [
  ...['slt', 'rms', 'kal16', 'awb'].map((voice) => texts.map((text) => ({ text, samples: speak(voice, text) }))),
  readPrompts().slice(0, 5),
  readBook()
]

const calls: Turn[][] = []
for (const [index, room] of rooms.entries()) {
  for (const [speaker, other] of speakers.entries()) {
    const user = speakers[(speaker + 1) % speakers.length]!
    // Each room starts with another sentence: room 4 takes the sentences 4, 0, 1 and 2.
    const [first, second, third, fourth] = [0, 1, 2, 3].map((i) => (index + i) % 5) as [number, number, number, number]
    const nextRoom = rooms[(index + 1) % rooms.length]!
    // The turns of a call go through the canceller in one run, so their order is part of the test:
    // the first has nothing before it to learn from, and the fifth comes right after a change of
    // room.
    calls.push([
      { name: 'in their first sentence', room, played: other[first]! },
      { name: 'alone', room, spoken: user[second]! },
      { name: 'both at once', room, played: other[second]!, spoken: user[third]! },
      { name: 'later', room, played: other[third]! },
      { name: 'as a device changes', room: nextRoom, played: other[fourth]! },
      { name: 'after that', room: nextRoom, played: other[first]! }
    ])
    // Only pairs whose indexes differ in parity go on, so 18 of the 36 also get a call with a
    // headset.
    if (index % 2 === speaker % 2) continue
    const withHeadset = Array.from({ length: 5 }, (_, turn): Turn[] => [
      { name: 'with a headset', played: other[turn]! },
      { name: 'with a headset', spoken: user[turn]! },
      { name: 'with a headset, both at once', played: other[turn]!, spoken: user[(turn + 1) % 5]! }
    ])
    // Fifteen turns without any echo come first, and then the other side is suddenly heard in the
    // room.
    calls.push([
      ...withHeadset.flat(),
      { name: 'as a headset is pulled out', room, played: other[first]! },
      { name: 'after that', room, played: other[second]! }
    ])
  }
}
for (const [index, loopbackMs] of [1, 10, 25, 40, 60, 100].entries()) {
  calls.push(speakers[index]!.map((spoken) => ({ name: 'who hears themselves', spoken, loopbackMs })))
}

for (const [index, room] of rooms.entries()) {
  const [other, user] = [speakers[index]!, speakers[(index + 1) % speakers.length]!]
  // Each list has one entry for each of the five turns below, and an empty one leaves its turn
  // untroubled.
  const troubles: Record<string, Partial<Turn>[]> = {
    'with a fast microphone': Array(5).fill({ aheadMs: -40 }),
    'once a microphone becomes slow': [{}, {}, ...Array(3).fill({ aheadMs: 60 })],
    'once a microphone becomes fast': [{ aheadMs: 60 }, { aheadMs: 60 }, {}, {}, {}],
    'by another clock': Array(5).fill({ drifts: true }),
    'on a busy machine': Array(5).fill({ stallMs: 600 }),
    'in a rumbling room': Array(5).fill({ rumbles: true })
  }
  for (const [name, trouble] of Object.entries(troubles)) {
    const turns = [
      { played: other[0]! },
      { spoken: user[1]! },
      { played: other[2]! },
      { played: other[3]!, spoken: user[4]! },
      { played: other[4]! }
    ]
    // The trouble is spread over the turn last. Turns in which both speak get a name of their own,
    // so they are counted apart.
    calls.push(
      turns.map((turn, at) => ({ name: turn.played && turn.spoken ? `${name}, both at once` : name, room, ...turn, ...trouble[at] }))
    )
  }
}

const recognisers = Array.from({ length: availableParallelism() }, () => new Recogniser('careful'))
const performed = calls.map((turns, index) => {
  const { starts, heard, played, voice, playedUntil } = perform(turns)
  const recogniser = recognisers[index % recognisers.length]!
  // `voice` is rounded and limited already, so the conversion to 16 bits cannot wrap around.
  return { turns, starts, recogniser, clean: withoutEcho(heard, played, undefined, playedUntil), voice: Int16Array.from(voice) }
})
const left = new Map<string, { errors: number; words: number }>()
const lost = new Map<string, { errors: number; words: number; before: number }>()
await Promise.all(
  performed.map(async ({ turns, starts, recogniser, clean, voice }) => {
    // Both maps are changed only inside `count`, which has no await, so calls that finish side by
    // side cannot lose each other's sums.
    count(turns, await read(recogniser, clean, starts), await read(recogniser, voice, starts))
  })
)
await Promise.all(recognisers.map((recogniser) => recogniser.close()))

for (const [name, { errors, words }] of left) console.log(`The other side ${name}: ${errors} of ${words} words are left`)
for (const [name, { errors, words, before }] of lost)
  console.log(`The user ${name}: ${errors} of ${words} words misread, without an echo ${before}`)

const talk = Array.from({ length: 10 }, (_, turn): Turn => {
  const sentence = speakers[0]![turn % 5]!
  // Even turns are the other side's and odd ones the user's, so the two never overlap here.
  return turn % 2 ? { name: '', spoken: sentence } : { name: '', played: sentence }
})
const costs = {
  'with loudspeakers': talk.map((turn) => ({ ...turn, room: rooms[3]! })),
  'with a headset': talk,
  'with a headset in a rumbling room': talk.map((turn) => ({ ...turn, rumbles: true })),
  'while the computer is silent': talk.map((turn) => ({ name: '', spoken: turn.spoken ?? turn.played! }))
}
for (const [name, turns] of Object.entries(costs)) {
  const { heard, played } = perform(turns)
  const before = process.cpuUsage()
  withoutEcho(heard, played)
  const { user, system } = process.cpuUsage(before)
  const seconds = heard.length / SECOND
  // Microseconds over 1000 are milliseconds: 300,000 of them for 60 seconds of sound give 5.0 ms.
  console.log(`A second of sound ${name}: ${((user + system) / 1000 / seconds).toFixed(1)} ms of processor time`)
}

function perform(turns: Turn[]) {
  const starts: number[] = []
  let length = SECOND * SILENCE_SECONDS
  for (const { played, spoken } of turns) {
    starts.push(length)
    // Silence surrounds each turn. At 16 samples a millisecond it is 24,000 samples, so after a
    // first sentence of 32,000 the second turn starts at 80,000.
    length += Math.max(played?.samples.length ?? 0, spoken?.samples.length ?? 0) + SECOND * SILENCE_SECONDS
  }
  const random = randomNumbers()
  const rumbles = turns.some((turn) => turn.rumbles)
  // Uniform numbers from a range of width one deviate by 1/√12, and the factor √12 brings that to
  // NOISE.
  const voice = Float64Array.from(
    { length },
    (_, i) => random() * Math.sqrt(12) * NOISE + (rumbles ? HUM * (wave(50, i) + wave(100, i)) : 0)
  )
  const computer = new Float64Array(length)
  for (const [index, { spoken, played, loopbackMs }] of turns.entries()) {
    if (spoken) add(voice, starts[index]!, spoken.samples)
    if (played) add(computer, starts[index]!, played.samples)
    // A delay of 25 ms is 400 samples. This goes into the computer's track only, and with no
    // `played` in the turn it causes no echo.
    if (spoken && loopbackMs) add(computer, starts[index]! + 16 * loopbackMs, spoken.samples)
    if (rumbles) add(voice, starts[index]! + SECOND, knock)
  }
  // The echo is added to a copy, so `voice` stays free of it.
  const heard = voice.slice()
  for (const [index, { played, room }] of turns.entries()) {
    // A turn's stretch reaches to the next start, so each room shapes only the sound of its own
    // turn.
    const [from, to] = [starts[index]!, starts[index + 1] ?? length]
    if (played && room) add(heard, from, across(computer.slice(from, to), room))
  }
  const clipped = (sound: Float64Array) => sound.map((sample) => Math.max(-32_768, Math.min(32_767, Math.round(sample))))
  // The drift adds up: after a minute, or 960,000 samples, the two tracks are 96 samples apart,
  // which is 6 ms.
  const given = turns.some(({ drifts }) => drifts) ? computer.map((_, i) => sampleAt(computer, i * (1 + DRIFT))) : computer
  // Tells how far the computer's sound has come when the microphone's has reached `ms`. In a turn
  // that starts at 1500 ms with a stall of 600, the answer stands at 2500 from there on, also at
  // 2800, and jumps to 3100 at 3100. Before the first turn its `aheadMs` holds already, but the
  // start is Infinity, so nothing stalls.
  const playedUntil = (ms: number): number => {
    const turn = starts.findLastIndex((start) => start <= 16 * ms)
    const { aheadMs = 0, stallMs = 0 } = turns[Math.max(0, turn)]!
    const stalledAt = (starts[turn] ?? Infinity) / 16 + 1000
    return ms + aheadMs - (ms > stalledAt && ms < stalledAt + stallMs ? ms - stalledAt : 0)
  }
  return { starts, heard: clipped(heard), played: clipped(given), voice: clipped(voice), playedUntil }
}

function sampleAt(sound: Float64Array, at: number): number {
  const [a, b, c, d] = [-1, 0, 1, 2].map((i) => sound[Math.floor(at) + i] ?? 0) as [number, number, number, number]
  const x = at % 1
  // A cubic curve through the four neighbours. At a whole position x is 0 and the sample itself
  // comes back; halfway between 100 and 200, with 0 and 300 beside them, it gives 150.
  return b + (x / 2) * (c - a + x * (2 * a - 5 * b + 4 * c - d + x * (3 * (b - c) + d - a)))
}

function add(track: Float64Array, from: number, sound: ArrayLike<number>): void {
  // Mixes into the track in place, and drops what would reach past its end.
  for (let i = 0; i < sound.length && from + i < track.length; i++) track[from + i]! += sound[i]!
}

/** What is read in each turn. */
async function read(recogniser: Recogniser, sound: Int16Array, starts: number[]): Promise<string[]> {
  const cutter = new UtteranceCutter(0)
  const turns = starts.map(() => '')
  for (const { startMs, samples } of [...cutter.push(sound), ...cutter.end()]) {
    // The middle decides, as a cut can begin in the silence before its turn. With starts at 24,000
    // and 80,000, a cut of 16,000 samples from 4900 ms begins at 78,400, but its middle at 86,400
    // puts it in the second turn. What lies before the first start goes to the first turn.
    const middle = 16 * startMs + samples.length / 2
    const words = await recogniser.recognise(samples, new AbortController().signal)
    turns[
      Math.max(
        0,
        starts.findLastIndex((start) => start <= middle)
      )
    ] += ` ${words.map(({ text }) => text).join(' ')}`
  }
  return turns
}

function count(turns: Turn[], clean: string[], best: string[]): void {
  for (const [index, { name, played, spoken }] of turns.entries()) {
    // A turn in which both speak counts for the user only, so words of the other side that remain
    // there show up as the user's errors.
    if (spoken) {
      const sum = lost.get(name) ?? { errors: 0, words: 0, before: 0 }
      const { errors, words } = wordErrors(clean[index]!, spoken.text)
      lost.set(name, {
        errors: sum.errors + errors,
        words: sum.words + words,
        before: sum.before + wordErrors(best[index]!, spoken.text).errors
      })
    } else if (played) {
      const sum = left.get(name) ?? { errors: 0, words: 0 }
      // Nobody but the other side speaks here, so the cleaned sound is compared with an empty
      // text, and whatever was read is an error. The second call is there only for the number of
      // words played.
      left.set(name, { errors: sum.errors + wordErrors(clean[index]!, '').errors, words: sum.words + wordErrors('', played.text).words })
    }
  }
}
