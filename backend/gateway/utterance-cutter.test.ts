/*
 * Feeds made-up sound to the cutter and compares the times of the utterances it finds, in silence,
 * noise, distant speech and speech without real pauses.
 */
import { expect, it } from 'vitest'
import { UtteranceCutter } from './utterance-cutter.ts'

type Piece = [ms: number, loudness: number]

/** Hears pieces of sound and answers with where the utterances begin and end. */
function cut(...pieces: Piece[]): [startMs: number, endMs: number][] {
  const cutter = new UtteranceCutter(0)
  // Sixteen samples make a millisecond. The alternating sign keeps the root mean square equal to
  // the given loudness.
  const samples = pieces.flatMap(([ms, loudness]) => Array.from({ length: ms * 16 }, (_, index) => (index % 2 ? loudness : -loudness)))
  const utterances = []
  // Chunks don't end where the cutter's own frames do.
  for (let start = 0; start < samples.length; start += 777)
    utterances.push(...cutter.push(Int16Array.from(samples.slice(start, start + 777))))
  return [...utterances, ...cutter.end()].map((utterance) => [utterance.startMs, utterance.startMs + utterance.samples.length / 16])
}

it('keeps a little of the silence around what is said', () => {
  // Speech counts after 60 ms, at 1060, when 260 ms of frames are held: hence 800. Of the 600 ms
  // pause, 240 are kept: hence 3240.
  expect(cut([1000, 0], [2000, 5000], [1000, 0], [1000, 5000], [1000, 0])).toEqual([
    [800, 3240],
    [3800, 5240]
  ])
})

it('hears no speech in silence, clicks and a fan', () => {
  expect(cut([3000, 0], [40, 9000], [3000, 20])).toEqual([])
  // The fan passes for speech until the silence before it leaves the five-second memory, so only
  // the last utterance is checked.
  const utterances = cut([1000, 0], [60_000, 400], [1000, 5000], [2000, 400])
  expect(utterances.at(-1)).toEqual([60_800, 62_240])
})

it('hears somebody who is far from the microphone in a quiet room, but not the breath of somebody near it', () => {
  expect(cut([1000, 8], [1000, 100], [1000, 8])).toEqual([[800, 2240]])
  // The loud second raises the threshold to 9000 / 60 = 150, above the breath's 100.
  expect(cut([1000, 8], [1000, 9000], [1000, 8], [500, 100], [1000, 8])).toEqual([[800, 2240]])
})

it('does not take the noise of a room for speech when the track begins', () => {
  expect(cut([3000, 400], [1000, 5000], [1000, 400])).toEqual([[2800, 4240]])
})

it('cuts a long speech at a short pause, or at last without one', () => {
  const speech = (ms: number) =>
    Array.from({ length: ms / 200 }, (): Piece[] => [
      [80, 5000],
      [20, 0],
      [100, 5000]
    ]).flat()
  // After 16.2 seconds a pause of about 90 ms is enough, so the second gap is cut, and each side
  // gets 40 ms of the 80 heard by then.
  const [first, second] = cut(...speech(9000), [120, 0], ...speech(7000), [120, 0], ...speech(5000), [1000, 0])
  expect([first, second]).toEqual([
    [0, 16_160],
    [16_160, 21_480]
  ])
  const lengths = cut(...speech(60_000)).map(([start, end]) => end - start)
  expect(Math.max(...lengths)).toBeLessThan(25_000)
  // The lengths add up to the whole, so no sound is lost or doubled at a cut.
  expect(lengths.reduce((sum, length) => sum + length)).toBe(60_000)
})
