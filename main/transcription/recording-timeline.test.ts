/*
 * Checks the arithmetic of the saved watermark and of a recording's clock across stream changes,
 * with plain numbers and no gateway stream.
 */
import { expect, it } from 'vitest'
import { RecordingCoverage } from './recording-coverage.ts'
import { RecordingTimeline } from './recording-timeline.ts'

it('covers what is saved on every track', () => {
  const coverage = new RecordingCoverage()
  expect(coverage.resumeOffsetMs).toBe(0)
  coverage.beginStream({ channels: 2, timelineOffsetMs: 0 })
  coverage.recordPersistedFinal({ track: 0 }, 42_000)
  // Track 1 has nothing saved and counts as 0, which holds the minimum there although track 0 is
  // at 42,000.
  expect(coverage.resumeOffsetMs).toBe(0)
  coverage.recordPersistedFinal({ track: 1 }, 39_500)
  coverage.recordPersistedFinal({ track: 1 }, 30_000)
  expect(coverage.resumeOffsetMs).toBe(39_500)

  // There are still two channels, so both ends are kept, but 42,000 and 39,500 lie below the new
  // offset.
  coverage.beginStream({ channels: 2, timelineOffsetMs: 61_250 })
  expect(coverage.resumeOffsetMs).toBe(61_250)
  coverage.recordPersistedFinal({ track: 0 }, 70_000)
  coverage.recordPersistedFinal({ track: 1 }, 64_000)
  expect(coverage.resumeOffsetMs).toBe(64_000)

  coverage.beginStream({ channels: 1, timelineOffsetMs: 65_000 })
  // One channel means the single track null. Track 0 is still noted but does not move the
  // watermark.
  coverage.recordPersistedFinal({ track: 0 }, 90_000)
  expect(coverage.resumeOffsetMs).toBe(65_000)
  coverage.recordPersistedFinal({ track: null }, 66_000)
  expect(coverage.snapshot()).toEqual({
    tracks: [null],
    persisted: [
      [0, 90_000],
      [null, 66_000]
    ],
    watermarkMs: 66_000
  })
})

it('moves on with the time between two streams, never back, and counts once what the gateway had not handed on', () => {
  const timeline = new RecordingTimeline()
  timeline.coverage.beginStream({ channels: 2, timelineOffsetMs: 0 })
  timeline.noteDelivered(1001.5625)
  expect([timeline.deliveredPcmMs, timeline.positionMs]).toEqual([1001.5625, 1001.5625])
  // 900 lies behind 1001.5625, so the clock only loses its fraction. Without a handoff the loss
  // cannot be measured.
  timeline.noteReplacement(900)
  expect(timeline.positionMs).toBe(1001)
  expect(timeline.coverageSnapshot()).toMatchObject({ lastHandoffMs: null, unhandedAudioMsTotal: 0, resumeBoundUnavailableCount: 1 })

  timeline.noteDelivered(500)
  timeline.observeHandoff(1300)
  timeline.observeHandoff(1200)
  timeline.observeHandoff(undefined)
  // The clock stands at 1501 and the handoff at 1300, which leaves 201. The next two replacements
  // add nothing, as no audio came between.
  timeline.noteReplacement(20_000)
  timeline.noteReplacement(30_000)
  expect(timeline.noteReplacement(41_000)).toBe(41_000)
  expect(timeline.coverageSnapshot()).toMatchObject({ lastHandoffMs: 1300, unhandedAudioMsTotal: 201, resumeBoundUnavailableCount: 1 })
  timeline.noteDelivered(100)
  // 41,100 less the 41,000 already counted adds 100 to the 201.
  timeline.noteReplacement(41_050)
  expect([timeline.deliveredPcmMs, timeline.positionMs]).toEqual([1601.5625, 41_100])
  expect(timeline.coverageSnapshot().unhandedAudioMsTotal).toBe(301)
})
