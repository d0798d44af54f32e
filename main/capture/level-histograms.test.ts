/*
 * Checks the level figures and list statistics against small inputs whose results can be worked
 * out by hand.
 */
import { expect, it } from 'vitest'
import type { LevelHistogram } from './echo-canceller-stats.ts'
import { echoCancellerLevels, histogramPercentile, levelHistogramsDelta } from './level-histograms.ts'
import { median, percentile } from './medians.ts'

const histogram = (minDb: number, ...counts: number[]): LevelHistogram => ({ minDb, counts })

it('finds the level up to which a share of the frames lies', () => {
  // Half of ten frames is 5, reached in the second step: -70 + 1 + 0.5 = -68.5. A share of 0.51
  // needs 5.1 frames and so the third step.
  expect(histogramPercentile(histogram(-70, 0, 5, 5), 0.5)).toBe(-68.5)
  expect(histogramPercentile(histogram(-70, 0, 5, 5), 0.51)).toBe(-67.5)
  expect(histogramPercentile(histogram(-70, 0, 0, 1), 0.05)).toBe(-67.5)
  expect(histogramPercentile(histogram(-70, 0, 0), 0.5)).toBeUndefined()
})

it('summarises what the echo canceller did, as far as it knows', () => {
  // The noise floor is -69.5 and the echo's median -59.5, hence 10 dB between them. One
  // double-talk frame beside two far-end frames gives 1 / 3.
  expect(
    echoCancellerLevels({
      micLevel: histogram(-70, 1, 1),
      farEndOutputLevel: histogram(-60, 4),
      farEndAttenuation: histogram(20, 2),
      doubleTalkChange: histogram(-3, 1)
    })
  ).toMatchObject({
    noiseFloorDbfs: -69.5,
    echoOverNoiseDb: 10,
    echoMarginDb: undefined,
    farEndAttenuationP50Db: 20.5,
    farEndFrames: 2,
    nearEndFrames: 0,
    doubleTalkShare: 0.333
  })
  expect(echoCancellerLevels({}).doubleTalkShare).toBe(0)
})

it('tells the frames since the last reading, and all of them when the scale has changed', () => {
  const current = { micLevel: histogram(-70, 5, 1), nearEndChange: histogram(0, 4) }
  // The second microphone count would be 1 - 3, so it is held at 0. The other histogram starts at
  // another level and is taken whole.
  expect(levelHistogramsDelta(current, { micLevel: histogram(-70, 2, 3), nearEndChange: histogram(-1, 2) })).toEqual({
    micLevel: histogram(-70, 3, 0),
    nearEndChange: histogram(0, 4)
  })
})

it('finds the middle and the upper end of a list', () => {
  expect([median([3, 1, 2]), median([4, 1, 3, 2]), median([])]).toEqual([2, 2.5, undefined])
  const oneToTen = [10, 2, 3, 4, 5, 6, 7, 8, 9, 1]
  expect([percentile(oneToTen, 0.9), percentile(oneToTen, 0), percentile([], 0.9)]).toEqual([9, 1, undefined])
})
