/*
 * Condenses histograms of levels, counted in 1 dB steps, into a few figures. Percentiles and frame
 * totals are read from each histogram, and the margins are differences between two percentiles. A
 * missing or empty histogram yields undefined, which carries through to each difference built on
 * it, while its frame total is 0. To describe only a stretch of time, take the delta of two
 * readings first and summarise that.
 */
import { LEVEL_HISTOGRAM_KEYS, type LevelHistogram, type LevelHistograms } from './echo-canceller-stats.ts'

/** What the echo canceller did to the sound, in dB; a figure whose histogram is empty has no value. */
export interface EchoCancellerLevels {
  echoOverNoiseDb: number | undefined
  noiseFloorDbfs: number | undefined
  echoMarginDb: number | undefined
  farEndAttenuationP50Db: number | undefined
  farEndAttenuationP10Db: number | undefined
  farEndInputLevelP50Dbfs: number | undefined
  farEndFrames: number
  nearEndChangeP10Db: number | undefined
  nearEndChangeP50Db: number | undefined
  nearEndFrames: number
  doubleTalkChangeP50Db: number | undefined
  doubleTalkChangeP10Db: number | undefined
  /**
   * These frames are counted apart from farEndFrames; the share adds the two to get its divisor.
   */
  doubleTalkFrames: number
  /** Of the frames in which the far end spoke, those in which both did. */
  doubleTalkShare: number
}

export function echoCancellerLevels(histograms: LevelHistograms): EchoCancellerLevels {
  const { farEndAttenuation, nearEndChange, farEndInputLevel, farEndOutputLevel, micLevel, doubleTalkChange } = histograms
  // The quietest twentieth of the microphone's frames stands for the noise, so that speech and
  // echo hardly raise it.
  const noiseFloorDbfs = histogramPercentile(micLevel, 0.05)
  const farEndInputLevelP50Dbfs = histogramPercentile(farEndInputLevel, 0.5)
  // When both totals are 0 the share divides by 1 instead, which gives 0 and not NaN.
  const farEndFrames = histogramTotal(farEndAttenuation)
  const doubleTalkFrames = histogramTotal(doubleTalkChange)
  return {
    echoOverNoiseDb: difference(histogramPercentile(farEndOutputLevel, 0.5), noiseFloorDbfs),
    noiseFloorDbfs,
    echoMarginDb: difference(farEndInputLevelP50Dbfs, noiseFloorDbfs),
    farEndAttenuationP50Db: histogramPercentile(farEndAttenuation, 0.5),
    farEndAttenuationP10Db: histogramPercentile(farEndAttenuation, 0.1),
    farEndInputLevelP50Dbfs,
    farEndFrames,
    nearEndChangeP10Db: histogramPercentile(nearEndChange, 0.1),
    nearEndChangeP50Db: histogramPercentile(nearEndChange, 0.5),
    nearEndFrames: histogramTotal(nearEndChange),
    doubleTalkChangeP50Db: histogramPercentile(doubleTalkChange, 0.5),
    doubleTalkChangeP10Db: histogramPercentile(doubleTalkChange, 0.1),
    doubleTalkFrames,
    doubleTalkShare: Math.round((1000 * doubleTalkFrames) / (farEndFrames + doubleTalkFrames || 1)) / 1000
  }
}

/** The frames that came since an earlier reading. */
export function levelHistogramsDelta(current: LevelHistograms, previous: LevelHistograms): LevelHistograms {
  const deltas: LevelHistograms = {}
  for (const key of LEVEL_HISTOGRAM_KEYS) {
    const histogram = current[key]
    if (histogram) deltas[key] = histogramDelta(histogram, previous[key])
  }
  return deltas
}

/** The middle of the 1 dB step up to which this share of the frames lies. */
export function histogramPercentile(histogram: LevelHistogram | undefined, share: number): number | undefined {
  const total = histogramTotal(histogram)
  if (!histogram || total === 0) return undefined
  let frames = 0
  // The callback keeps a running sum, so the first step at which it reaches the wanted count is
  // found. The share must lie between 0 and 1; above 1 no step would match and the index would be
  // -1.
  const step = histogram.counts.findIndex((count) => (frames += count) >= share * total)
  return histogram.minDb + step + 0.5
}

function histogramTotal(histogram: LevelHistogram | undefined): number {
  return histogram?.counts.reduce((total, count) => total + count, 0) ?? 0
}

function histogramDelta(current: LevelHistogram, previous: LevelHistogram | undefined): LevelHistogram {
  // A missing earlier reading also ends here, as undefined differs from any number. The current
  // histogram itself is returned, not a copy.
  if (previous?.minDb !== current.minDb || previous.counts.length !== current.counts.length) return current
  return { minDb: current.minDb, counts: current.counts.map((count, i) => Math.max(0, count - previous.counts[i]!)) }
}

function difference(a: number | undefined, b: number | undefined): number | undefined {
  // Compares with undefined because 0 dB is a valid level.
  return a === undefined || b === undefined ? undefined : a - b
}
