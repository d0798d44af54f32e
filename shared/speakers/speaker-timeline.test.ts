/*
 * Drives `SpeakerTimeline` with a clock set by hand and checks its turns and its choice of
 * speaker. Each test starts with an empty timeline at 3000 ms, and that clock closes the turn
 * still open.
 */
import { beforeEach, expect, it } from 'vitest'
import { SpeakerTimeline } from './speaker-timeline.ts'

let now: number
let timeline: SpeakerTimeline
const speaks = (participantName: string, eventTimeMs: number, detectionLagMs = 0) =>
  timeline.observe({ participantName, eventTimeMs, detectionLagMs, source: 'zoom' })
const spans = () => timeline.intervals(0, Infinity).map(({ startMs, endMs }) => [startMs, endMs])

beforeEach(() => {
  now = 3000
  timeline = new SpeakerTimeline(() => now)
})

// Up to 2000, Ana has 500 ms inside and 500 in the padding: 500 + 125 = 625. Bo has 500 and 300:
// 575. Each further millisecond inside gives Bo one point, so he ties at 2050 and leads at 2051.
it('weighs the padding at a quarter, and on a tie takes who came first', () => {
  speaks('Ana', 0)
  speaks('Bo', 1500)
  expect(timeline.dominantSpeaker(1000, 2000)).toMatchObject({ name: 'Ana', score: 625, runnerUpScore: 575, intervalStartMs: 0 })
  expect(timeline.dominantSpeaker(1000, 2050)).toMatchObject({ name: 'Ana', score: 625, runnerUpScore: 625 })
  expect(timeline.dominantSpeaker(1000, 2051)).toMatchObject({ name: 'Bo' })
})

it('takes a name in another case for the same turn, which ends ten seconds after it was last seen', () => {
  speaks('Ana Ruiz', 0)
  speaks('  ana  RUIZ ', 1000)
  now = 60_000
  // The second sighting extends the turn to 1000 + 10,000 instead of opening another.
  expect(spans()).toEqual([[0, 11_000]])
  expect(timeline.dominantSpeaker(10_000, 11_000)).toMatchObject({ name: 'Ana Ruiz' })
  expect(timeline.dominantSpeaker(11_500, 13_000)).toBeUndefined()
})

it('gives nobody the time in which nothing was seen, though the same person speaks before and after it', () => {
  speaks('Ana', 0)
  speaks('Ana', 59_000)
  now = 60_000
  expect(timeline.dominantSpeaker(50_000, 58_000)).toBeUndefined()
  expect(timeline.dominantSpeaker(59_000, 60_000)).toMatchObject({ name: 'Ana' })
})

// Bo's first turn would begin at 700 but is held at 1000, which leaves Ana's with no length. Cy's
// lasts only from 2000 to 2150, below the 200 ms minimum.
it('moves a turn back by its lag, but not before the last one, and ignores flickers', () => {
  speaks('Ana', 1000)
  speaks('Bo', 1200, 500)
  speaks('Cy', 2000)
  speaks('Bo', 2650, 500)
  expect(spans()).toEqual([
    [1000, 2000],
    [2150, 3000]
  ])
})

it('puts any other speaker before the user, whom it may learn of later', () => {
  timeline.observeSelf({ source: 'zoom', eventTimeMs: 0 })
  speaks('Ana', 1700)
  expect(timeline.dominantSpeaker(0, 2000)).toMatchObject({ name: 'Ana' })
  timeline.setSelf({ displayName: 'ana' })
  // The user's 1700 and the 375 that were Ana's are now added up.
  expect(timeline.dominantSpeaker(0, 2000)).toEqual({ kind: 'self', score: 2075 })
})

it('keeps the last ten thousand events', () => {
  for (let turn = 0; turn < 10_005; turn++) speaks(turn % 2 ? 'Ana' : 'Bo', turn * 1000)
  expect(timeline.eventCount()).toBe(10_000)
  // The first five turns have been dropped, so the oldest left is the one begun at 5000.
  expect(spans()[0]).toEqual([5000, 6000])
})
