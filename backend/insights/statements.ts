import { speakerOf, transcriptOf } from '../meetings/transcript.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { isQuestion, splitSentences } from '../summary/summarise.ts'

/** One sentence, as the agents hear it. */
export interface Statement {
  /** It stays the same when an earlier sentence is saved late. */
  id: string
  text: string
  speaker: string | null
  /** Not said by one of the team. */
  isBuyer: boolean
  isQuestion: boolean
  /** From the start of the call to the end of the speech that it is part of. */
  endMs: number
}

export function statementsOf(records: Records, meeting: MeetingRecord): Statement[] {
  const transcript = transcriptOf(records, meeting.id)
  const beginning = Date.parse(meeting.started_at ?? transcript[0]?.start_timestamp ?? '')
  return transcript.flatMap((saved) => {
    const startMs = Math.max(0, Date.parse(saved.start_timestamp) - beginning)
    const sentences = splitSentences({ speaker: speakerOf(records, meeting, saved), text: saved.text, startMs })
    return sentences.map(({ speaker, text }, index) => ({
      id: `${saved.id}/${index}`,
      text,
      speaker,
      isBuyer: saved.speaker_user_id === null,
      isQuestion: isQuestion(text),
      endMs: startMs + (saved.duration_ms ?? 0)
    }))
  })
}
