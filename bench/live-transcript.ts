/*
 * Feeds 5,000 made-up sentences, each as eight partials and a final, through the recording store
 * and the live entry cache, and times each sentence. Both keep what they were given, so comparing
 * the first 250 sentences with the last 250 shows whether the cost grows with the meeting. The
 * whole is done twice, the second time with the list read after every event.
 */
import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import { appendEntry, getLiveEntries } from '../renderer/app/features/recording/live-entries/live-entry-cache.ts'
import { useRecordingStore } from '../renderer/app/features/recording/state/recording-store.ts'
import { median } from './support/median.ts'

// What one transcript event costs the page's stores at the start and at the end of a four-hour meeting.

const FINALS = 5000
const PARTIALS_PER_FINAL = 8
/**
 * 14,400,000 ms over 5,000 finals give 2,880 ms each, so the 250 compared sentences cover 12
 * minutes.
 */
const SENTENCE_MS = (4 * 3_600_000) / FINALS
const COMPARED_SENTENCES = 250
const ROUNDS = 7

for (const isWatched of [false, true]) {
  // Every round has a meeting id of its own, so that it does not add to the entries of an earlier
  // one.
  const rounds = Array.from({ length: ROUNDS }, (_, round) => holdMeeting(`meeting-${isWatched}-${round}`, isWatched))
  const first = median(rounds.flatMap((costs) => costs.slice(0, COMPARED_SENTENCES)))
  const last = median(rounds.flatMap((costs) => costs.slice(-COMPARED_SENTENCES)))
  const what = isWatched ? 'with the whole list read after each' : 'in the stores'
  console.log(
    `A transcript event ${what}: ${first.toFixed(1)} µs at the start, ${last.toFixed(1)} µs after ${FINALS} finals (${(last / first).toFixed(2)} times)`
  )
}

/** For each sentence, the microseconds that one of its events took. */
function holdMeeting(meetingId: string, isWatched: boolean): number[] {
  const store = useRecordingStore.getState()
  store.setRecordingStarted('window', Date.now(), meetingId, 'adhoc')
  return Array.from({ length: FINALS }, (_, sentence) => {
    // Made before the clock starts, so that building the events is not measured.
    const events = eventsOf(sentence)
    const start = performance.now()
    for (const event of events) {
      if (store.addTranscriptSegment(event.segment, event.isPartial, event.window)) appendEntry(meetingId, event)
      if (isWatched) getLiveEntries(meetingId)
    }
    // From milliseconds for nine events to microseconds for one: 0.09 ms make 10 µs.
    return ((performance.now() - start) * 1000) / events.length
  })
}

function eventsOf(sentence: number): RealtimeTranscriptEvent[] {
  // Sentences alternate between the two tracks. All nine events of one share its window, and the
  // last ends after 2,700 ms, before the next sentence starts.
  const track = sentence % 2 === 0 ? 0 : 1
  const startTime = sentence * SENTENCE_MS
  return Array.from({ length: PARTIALS_PER_FINAL + 1 }, (_, step) => ({
    segment: {
      id: `${sentence}-${step}`,
      speaker: 'Ann',
      text: 'word '.repeat(step + 1),
      startTime,
      endTime: startTime + 300 * (step + 1),
      isHost: track === 0,
      words: []
    },
    isPartial: step < PARTIALS_PER_FINAL,
    window: { streamId: 'stream', providerEpoch: 0, track, windowSequence: sentence }
  }))
}
