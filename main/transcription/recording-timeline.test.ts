import { expect, it, vi } from 'vitest'
import { addRecordingBreadcrumb } from '../core/errors/error-reporting.ts'
import { RecordingCoverage } from './recording-coverage.ts'
import { RecordingTimeline } from './recording-timeline.ts'

vi.mock('../core/errors/error-reporting.ts')

it('covers what is saved on every track', () => {
  const coverage = new RecordingCoverage()
  expect(coverage.watermarkMs).toBe(0)
  coverage.beginStream({ channels: 2, timelineOffsetMs: 0 })
  coverage.notePersistedFinal(0, 42_000)
  expect(coverage.watermarkMs).toBe(0)
  coverage.notePersistedFinal(1, 39_500)
  coverage.notePersistedFinal(1, 30_000)
  expect(coverage.watermarkMs).toBe(39_500)

  coverage.beginStream({ channels: 2, timelineOffsetMs: 61_250 })
  expect(coverage.watermarkMs).toBe(61_250)
  coverage.notePersistedFinal(0, 70_000)
  coverage.notePersistedFinal(1, 64_000)
  expect(coverage.watermarkMs).toBe(64_000)

  coverage.beginStream({ channels: 1, timelineOffsetMs: 65_000 })
  coverage.notePersistedFinal(0, 90_000)
  expect(coverage.watermarkMs).toBe(65_000)
  coverage.notePersistedFinal(null, 66_000)
  expect(coverage.watermarkMs).toBe(66_000)
})

it('begins each next stream after all audio that was sent, and counts once what the gateway had not handed on', () => {
  const timeline = new RecordingTimeline()
  const lastBreadcrumb = () => vi.mocked(addRecordingBreadcrumb).mock.lastCall?.[0]
  timeline.coverage.beginStream({ channels: 2, timelineOffsetMs: 0 })
  timeline.noteDelivered(64_100, 2)
  expect(timeline.deliveredMs).toBe(1001.5625)
  expect(timeline.replacementOffsetMs()).toBe(1001)
  expect(lastBreadcrumb()?.message).toBe('stream_resume_bound_unavailable')

  timeline.noteHandoff(800)
  timeline.noteHandoff(600)
  timeline.noteHandoff(undefined)
  timeline.replacementOffsetMs()
  expect(lastBreadcrumb()?.data).toMatchObject({ gateway_handoff_ms: 800, unhanded_audio_ms: 201, unhanded_audio_ms_total: 201 })
  timeline.noteDelivered(3200, 1)
  expect(timeline.replacementOffsetMs()).toBe(1101)
  expect(lastBreadcrumb()?.data).toMatchObject({ unhanded_audio_ms: 100, unhanded_audio_ms_total: 301 })
})
