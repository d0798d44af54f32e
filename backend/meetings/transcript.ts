import type { Said } from '../summary/summarise.ts'
import type { TranscriptSentenceRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** What was said in a meeting, in the order in which it was said. */
export function transcriptOf(records: Records, meetingId: string): TranscriptSentenceRecord[] {
  const sentences = records.of('transcript_sentence').all()
  return sentences
    .filter(({ meeting_id }) => meeting_id === meetingId)
    .sort((one, other) => one.start_timestamp.localeCompare(other.start_timestamp))
}

/** The same with times that count from the first sentence. */
export function spokenIn(records: Records, meetingId: string): Said[] {
  const sentences = transcriptOf(records, meetingId)
  const beginning = Date.parse(sentences[0]?.start_timestamp ?? '')
  return sentences.map(({ speaker, text, start_timestamp }) => ({ speaker, text, startMs: Date.parse(start_timestamp) - beginning }))
}
