/*
 * Checks the wave's bars by way of the recording store, with a faked clock, so that a pose depends
 * on nothing but the time and the level that the test sets.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { TranscriptSegment } from '#packages/transcription-protocol/index.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { RecordingMark } from './recording-mark.tsx'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
  useRecordingStore.getState().reset()
})

it('moves with each reading of a voice, joins a word to it, and rests however soon the end of a sentence comes', () => {
  vi.useFakeTimers({ now: 1000 })
  render(<RecordingMark state="live" />)
  const bars = [...screen.getByRole('img', { name: 'Recording live' }).children] as HTMLElement[]
  const pose = () => bars.map((bar) => bar.style.scale).join()
  const atRest = pose()
  const poses: string[] = []
  const after = (ms: number, hear: () => void) => {
    vi.advanceTimersByTime(ms)
    hear()
    poses.push(pose())
  }
  const { setAudioLevel } = useRecordingStore.getState()
  const hearWord = () => useRecordingStore.setState({ partialSegment: {} as TranscriptSegment })

  for (let reading = 0; reading < 5; reading++) after(100, () => setAudioLevel(0.9))
  // The pose at rest and one for each of the five readings make six.
  expect(new Set([atRest, ...poses]).size).toBe(6)
  after(100, hearWord)
  // This is 20 ms after the word, less than the 60 ms of a step, so nothing is drawn.
  after(20, () => setAudioLevel(0.9))
  expect(poses.at(-1)).toBe(poses.at(-2))

  // Only 40 ms after the last drawing, but with no partial segment left the step to rest is drawn.
  after(20, () => useRecordingStore.setState({ partialSegment: null, audioLevel: 0 }))
  expect(pose()).toBe(atRest)
})
