/*
 * Checks how the recording store accepts or refuses transcript segments, ends and restarts a
 * recording, and bounds levels and epochs. The tests share one store, so a new start of meeting m1
 * before each clears the transcript and the window marks, while the activation number goes on
 * rising. Segments go in through a helper whose default window the cases override field by field.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'
import { useRecordingStore } from './recording-store.ts'

const store = useRecordingStore.getState

beforeEach(() => store().setRecordingStarted('w1', 1, 'm1', 'adhoc'))

type Heard = Partial<TranscriptWindowIdentity> & { to?: number }

function hear(text: string, isPartial: boolean, { to = 2500, ...window }: Heard = {}): boolean {
  const segment = { id: text, speaker: 'Ann', text, startTime: 1500, endTime: to, isHost: true, words: [] }
  return store().addTranscriptSegment(segment, isPartial, { streamId: 'a', providerEpoch: 1, track: 0, windowSequence: 5, ...window })
}

it.each<[string, boolean, Heard, boolean]>([
  ['the same final', false, {}, false],
  ['one on another track', false, { streamId: 'b', track: null }, true],
  ['its own stream’s next final, though it overlaps', false, { windowSequence: 6 }, true],
  ['a late final of an older epoch', false, { providerEpoch: 0 }, true],
  ['its own interim', true, {}, false],
  ['an interim of an older epoch', true, { providerEpoch: 0, windowSequence: 9 }, false],
  ['the next interim', true, { windowSequence: 6 }, true]
])('after a final, %s', (_, isPartial, heard, isAccepted) => {
  hear('First', false)
  const changed = vi.fn()
  const unsubscribe = useRecordingStore.subscribe(changed)
  expect(hear('Second', isPartial, heard)).toBe(isAccepted)
  unsubscribe()
  expect(store().transcriptSegments).toHaveLength(isAccepted && !isPartial ? 2 : 1)
  // A refused segment still passes through the store's change(), which notifies nobody as long as
  // the merge brings no new values.
  expect(changed).toHaveBeenCalledTimes(isAccepted ? 1 : 0)
})

it('holds one interim a lane, drops those of older epochs, and shows the furthest after a final', () => {
  hear('Old epoch', true, { providerEpoch: 0, to: 9000 })
  hear('Far side', true, { track: 1, windowSequence: 7, to: 5000 })
  hear('Own', true, { windowSequence: 6, to: 5000 })
  expect(Object.keys(store().liveInterims)).toEqual(['a|1|1', 'a|1|0'])
  expect(store().partialSegment?.text).toBe('Own')
  // This final is of window 5, so it leaves the interim of window 6 on its own lane. Both interims
  // end at 5000, and the one that came first is shown.
  hear('Delayed', false)
  expect(store().partialSegment?.text).toBe('Far side')
  hear('Far side.', false, { track: 1, windowSequence: 7 })
  expect(store().partialSegment?.text).toBe('Own')
})

it('keeps the finals at the end, and lets no late end touch a newer recording, even after a reset', () => {
  hear('Words', false)
  const first = store().activationSequence
  expect(store().setRecordingEnded(first)).toBe(true)
  // By now the meeting id is null, so a second end has to keep m1 as the paused meeting. The
  // session then finds the status idle and is ignored.
  store().setRecordingEnded()
  store().setSessionSynced('late')
  expect(store()).toMatchObject({ status: 'idle', sessionId: null, pausedMeetingId: 'm1', transcriptSegments: [{ text: 'Words' }] })

  store().reset()
  store().setRecordingStarted('w2', 2, 'm2', 'adhoc')
  // The reset spared the activation number, so the new start has first + 1 and the old end no
  // longer matches.
  expect(store().setRecordingEnded(first)).toBe(false)
  expect(store()).toMatchObject({ status: 'recording', transcriptSegments: [] })
  expect(hear('Words', false)).toBe(true)
})

it('keeps levels between 0 and 1, and the higher of two epochs', () => {
  store().setAudioLevelReadings({ level: 0.2, peakLevel: 1.4, dbLevel: -1 })
  store().restoreEpochWatermarks({ a: 2 })
  store().restoreEpochWatermarks({ a: 1, b: 0 })
  expect(store()).toMatchObject({ audioLevel: 0.2, audioLevelReadings: { rms: 0.2, peak: 1, db: 0 }, highestEpochSeen: { a: 2, b: 0 } })
})
