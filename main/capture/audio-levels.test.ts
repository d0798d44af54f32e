/*
 * Feeds made-up samples and sine tones of a known level into the measuring functions, and compares
 * the results with numbers worked out by hand. Levels of a single chunk come first, then the
 * verdict on a microphone over some time.
 */
import { describe, expect, it } from 'vitest'
import { pcm16AudioLevelVariants, pcm16SignalLevels } from './audio-levels.ts'
import { MicSignalWindow } from './mic-signal-window.ts'
import { pcm, tone } from './test-support/tone.ts'

/** The amplitude of a sine wave with this average level. */
const amplitudeFor = (dbfs: number): number => Math.SQRT2 * 10 ** (dbfs / 20)

describe('levels', () => {
  it('measures the chosen channel only', () => {
    // The first channel holds 16384, -16384 and 16384, each half of 32768, so both readings are
    // 0.5. The second ends with -32768, which is full scale.
    const stereo = pcm(16_384, 0, -16_384, 0, 16_384, -32_768)
    expect(pcm16SignalLevels(stereo, 2)).toEqual({ rms: 0.5, peak: 0.5 })
    expect(pcm16SignalLevels(stereo, 2, 1).peak).toBe(1)
    // The last frame lacks its second sample.
    expect(pcm16SignalLevels(stereo.subarray(0, 10), 2, 1)).toEqual({ rms: 0, peak: 0 })
    // Three bytes are less than one frame of two channels, which takes four.
    expect(pcm16SignalLevels(stereo.subarray(0, 3), 2)).toEqual({ rms: 0, peak: 0 })
  })

  // At -50 dB the rms is 0.00316, and (0.00316 - 0.002) / 0.035 gives 0.033; the decibels give
  // (-50 + 60) / 42 = 0.238. The peak of 0.0045 lies under its floor and becomes 0. Silence has a
  // level of minus infinity, which is clamped to 0 as well.
  it.each([
    { sound: 'silence', chunk: pcm(0, 0, 0), levels: { rms: 0, peak: 0, db: 0 } },
    { sound: 'a whisper', chunk: tone({ amplitude: amplitudeFor(-50) }), levels: { rms: 0.0332, peak: 0, db: 0.238 } },
    { sound: 'quiet speech', chunk: tone({ amplitude: amplitudeFor(-39) }), levels: { rms: 0.263, peak: 0.082, db: 0.5 } },
    { sound: 'loud speech', chunk: tone({ amplitude: amplitudeFor(-15) }), levels: { rms: 1, peak: 1, db: 1 } }
  ])('brings $sound onto the scales of the meter', ({ chunk, levels }) => {
    const measured = pcm16AudioLevelVariants(chunk, 1)
    for (const reading of ['rms', 'peak', 'db'] as const) expect(measured[reading]).toBeCloseTo(levels[reading], 2)
  })
})

describe('the microphone over a while', () => {
  // The two tones lie on either side of the border between near silence and a signal: -50.06 is
  // rounded to -50.1, and -50.04 to -50.
  it.each([
    { sound: 'nothing', chunk: pcm(), expected: { verdict: 'no-data', zeroFraction: 0, peakDbfs: undefined, rmsDbfs: undefined } },
    {
      sound: 'a muted microphone',
      chunk: pcm(...Array<number>(99).fill(0), 9),
      expected: { verdict: 'digital-silence', zeroFraction: 0.99 }
    },
    { sound: 'a quiet room', chunk: tone({ amplitude: amplitudeFor(-50.06) }), expected: { verdict: 'near-silent', rmsDbfs: -50.1 } },
    { sound: 'a little more', chunk: tone({ amplitude: amplitudeFor(-50.04) }), expected: { verdict: 'signal', rmsDbfs: -50 } }
  ])('judges $sound', ({ chunk, expected }) => {
    const window = new MicSignalWindow(1000)
    window.add(chunk, 1)
    expect(window.summarize(61_000)).toMatchObject({ windowMs: 60_000, samples: chunk.length / 2, ...expected })
    window.reset(61_000)
    expect(window.summarize(61_000)).toMatchObject({ windowMs: 0, samples: 0, verdict: 'no-data' })
  })
})
