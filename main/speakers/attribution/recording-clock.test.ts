/*
 * Feeds a RecordingClock short lists of anchors and checks the times it maps to and the number of
 * runs it keeps.
 */
import { expect, it } from 'vitest'
import { RecordingClock } from './recording-clock.ts'

function clockOf(...anchors: ([wallMs: number, recordingMs: number] | 'break')[]): RecordingClock {
  const clock = new RecordingClock()
  for (const anchor of anchors) {
    if (anchor === 'break') clock.markDiscontinuity()
    else clock.anchor({ wallMs: anchor[0], recordingMs: anchor[1] })
  }
  return clock
}

it('maps between its anchors and beyond them', () => {
  expect(clockOf().toWallMs(0)).toBeUndefined()
  expect([0, 500].map((ms) => clockOf([700, 400]).toWallMs(ms))).toEqual([300, 800])
  // 500 lies halfway between the first two anchors, hence 700 of 1400.
  expect([500, 1500].map((ms) => clockOf([0, 0], [1400, 1000], [2400, 2000]).toWallMs(ms))).toEqual([700, 1900])
})

it('begins a new run where audio was lost, and puts what starts at a break after it', () => {
  // The wall clock gained 700 ms more than the audio, above the tolerance of 500.
  expect(clockOf([0, 0], [1700, 1000]).runCount()).toBe(2)
  expect(clockOf([0, 500], [100, 0]).runCount()).toBe(2)
  expect(clockOf([0, 0], 'break', [100, 100], [200, 200]).runCount()).toBe(2)
  // Counting back 100 ms from the anchor after the break gives 2900.
  const clock = clockOf([0, 0], [1000, 1000], 'break', [3000, 1100])
  expect([clock.toWallMs(1000, 'start'), clock.toWallMs(1000, 'end')]).toEqual([2900, 1000])
})

it('forgets what is two hours old', () => {
  // The cutoff is 4000, so only the run at 0 goes.
  expect(clockOf([0, 0], [5000, 100], [7_204_000, 200]).runCount()).toBe(2)
})
