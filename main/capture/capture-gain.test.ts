/*
 * Checks the limits of the gain and what it does to samples, odd lengths included.
 */
import { afterEach, expect, it } from 'vitest'
import { applyCaptureGain, getCaptureGain, setCaptureGain } from './capture-gain.ts'
import { pcm } from './test-support/tone.ts'

// The gain is module state, so each test hands back the default.
afterEach(() => setCaptureGain())

it.each([
  [undefined, 2],
  [Number.NaN, 2],
  [Infinity, 2],
  [-1, 0.5],
  [10, 3],
  [1.7, 1.7]
])('takes %s for a gain of %s', (value, gain) => {
  setCaptureGain(value)
  expect(getCaptureGain()).toBe(gain)
})

// Doubling -20,000 gives -40,000, which is held at -32,768. Halves round upwards: 1.5 becomes 2,
// but -1.5 becomes -1.
it.each([
  { gain: 2, samples: [-20_000, 20_000, 100], louder: [-32_768, 32_767, 200] },
  { gain: 0.5, samples: [3, -3, 5], louder: [2, -1, 3] }
])('multiplies by $gain within what a sample can hold', ({ gain, samples, louder }) => {
  const chunk = pcm(...samples)
  expect(applyCaptureGain(chunk, gain)).toEqual(pcm(...louder))
  expect(chunk).toEqual(pcm(...samples))
})

it('leaves half a sample at the end as it is, also in memory that begins at an odd address', () => {
  // Leaves samples 1 and 2, then a lone 7.
  const chunk = Buffer.from([0, 1, 0, 2, 0, 7]).subarray(1)
  expect([...applyCaptureGain(chunk, 2)]).toEqual([2, 0, 4, 0, 7])
  expect(applyCaptureGain(chunk, 1)).toBe(chunk)
})
