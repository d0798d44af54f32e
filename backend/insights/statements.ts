import { isQuestion, splitSentences, type Said } from '../language/sentences.ts'
import { transcriptOf, voiceOf } from '../meetings/transcript.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** One sentence, as the agents hear it. */
export interface Statement extends Said {
  /** It stays the same when an earlier sentence is saved late. */
  id: string
  isQuestion: boolean
  /** From the start of the call to the end of the speech that it is part of. */
  endMs: number
}

export function statementsOf(records: Records, meeting: MeetingRecord): Statement[] {
  const transcript = transcriptOf(records, meeting.id)
  const beginning = Date.parse(meeting.started_at ?? transcript[0]?.start_timestamp ?? '')
  return transcript.flatMap((saved) => {
    const startMs = Math.max(0, Date.parse(saved.start_timestamp) - beginning)
    const said = { ...voiceOf(records, meeting, saved), text: saved.text, startMs }
    return sentencesOf(said, saved.id, startMs + (saved.duration_ms ?? 0))
  })
}

/** The same of a transcript alone, whose sentences are known by their place. */
export function statementsIn(transcript: Said[]): Statement[] {
  return transcript.flatMap((said, index) => sentencesOf(said, String(index), said.startMs))
}

function sentencesOf(said: Said, id: string, endMs: number): Statement[] {
  return splitSentences(said).map((sentence, index) => ({
    ...sentence,
    id: `${id}/${index}`,
    isQuestion: isQuestion(sentence.text),
    endMs
  }))
}
