/*
 * Checks the resampler on a long tone cut into uneven chunks, on single samples worked out by
 * hand, and on its special cases.
 */
import { expect, it } from 'vitest'
import { samplesOf } from '../core/sound/pcm16.ts'
import { LinearPcm16Resampler } from './linear-pcm16-resampler.ts'
import { pcm, tone } from './test-support/tone.ts'

it.each([48_000, 44_100, 8000])('makes of a tone at %i Hz the same tone at 16 000 Hz, however it is cut', (sampleRate) => {
  const resampler = new LinearPcm16Resampler(sampleRate, 16_000)
  const input = tone({ hz: 300, sampleRate, samples: sampleRate })
  const output: Buffer[] = []
  // Lengths run 2, 14, 98, 686, 806 bytes and so on. They stay even, so no sample is split, and
  // never become 0, so the loop ends.
  for (let start = 0, length = 2; start < input.length; start += length, length = (length * 7) % 1998) {
    output.push(resampler.process(input.subarray(start, start + length)))
  }
  const heard = samplesOf(Buffer.concat(output))
  const ideal = samplesOf(tone({ hz: 300 }))
  expect(Math.abs(heard.length - ideal.length)).toBeLessThanOrEqual(1)
  // Between two chunks the last sample is held, which costs at most one step of the wave.
  const step = (0.5 * 32_767 * 2 * Math.PI * 300) / sampleRate
  expect(Math.max(...heard.map((sample, i) => Math.abs(sample - (ideal[i] ?? sample))))).toBeLessThan(step + 2)
})

it('draws a line between two samples and goes on where the last chunk ended', () => {
  const resampler = new LinearPcm16Resampler(48_000, 16_000)
  // The step is 3 input samples. After the first chunk the next position is 3 - 1 = 2, then 1,
  // then 0, so only the fourth chunk gives output again.
  expect([1, 2, 3, 4].map((sample) => resampler.process(pcm(sample)))).toEqual([pcm(1), pcm(), pcm(), pcm(4)])
  // The step is 0.5: the positions 0, 0.5, 1 and 1.5 give 0, 50, 100 and a held 100.
  expect(new LinearPcm16Resampler(8000, 16_000).process(pcm(0, 100))).toEqual(pcm(0, 50, 100, 100))
})

it('passes on what has the right rate already, and refuses rates that are none', () => {
  const chunk = pcm(1, 2)
  expect(new LinearPcm16Resampler(16_000, 16_000).process(chunk)).toBe(chunk)
  expect(() => new LinearPcm16Resampler(48_000, 0)).toThrow('LinearPcm16Resampler: sample rates must be positive (got 48000 -> 0)')
})
