/*
 * Feeds a loud tone and then silence to one meter on a faked clock, which makes the smoothing
 * factors and the spacing of the readings checkable in exact numbers.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tone } from '../test-support/tone.ts'
import { LevelMeter } from './level-meter.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('jumps up with a voice, sinks back slowly, and is read once in 80 ms', () => {
  const meter = new LevelMeter()
  const read = (samples: Buffer) => {
    vi.advanceTimersByTime(30)
    return meter.read(samples, 1)
  }
  const voice = tone({ samples: 480 })
  const silence = Buffer.alloc(960)
  expect(read(voice)).toEqual({ level: 0.65, rmsLevel: 0.65, peakLevel: 0.9, dbLevel: 0.72 })
  expect([read(silence), read(silence)]).toEqual([undefined, undefined])
  // Comes 90 ms after the first reading; the two unanswered reads sank the levels too, hence the
  // power of 3.
  const { level, peakLevel } = read(silence)!
  expect(level).toBeCloseTo(0.65 * 0.72 ** 3)
  expect(peakLevel).toBeCloseTo(0.9 * 0.82 ** 3)
})
