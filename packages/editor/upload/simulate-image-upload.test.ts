/*
 * Runs the simulated upload on a fake clock, so that its waits take no real time, and checks its
 * size limit and its cancelling.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PLACEHOLDER_IMAGE_PATH, simulateImageUpload } from './simulate-image-upload.ts'

const fileOf = (size: number) => ({ size }) as File

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('takes a file of the largest size in eleven steps', async () => {
  const steps: number[] = []
  const upload = simulateImageUpload(fileOf(5_242_880), ({ progress }) => steps.push(progress))
  // Progress runs from 0 to 100 by tens, eleven waits of 500 ms. The async form lets the loop set
  // its next timer between two waits.
  await vi.advanceTimersByTimeAsync(5500)
  expect([await upload, steps.length, steps.at(-1)]).toEqual([PLACEHOLDER_IMAGE_PATH, 11, 100])
})

it('refuses a larger file, and a cancelled upload', async () => {
  await expect(simulateImageUpload(fileOf(5_242_881))).rejects.toThrow('File size exceeds maximum allowed (5MB)')
  // Cancelling is checked before the first wait, so the clock need not move.
  await expect(simulateImageUpload(fileOf(1), undefined, AbortSignal.abort())).rejects.toThrow('Upload cancelled')
})
