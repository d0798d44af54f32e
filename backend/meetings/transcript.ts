import type { Said } from '../language/sentences.ts'
import type { MeetingRecord, TranscriptSentenceRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** What was said in a meeting, in the order in which it was said. */
export function transcriptOf(records: Records, meetingId: string): TranscriptSentenceRecord[] {
  const sentences = records.of('transcript_sentence').having('meeting_id', meetingId)
  return sentences.sort((one, other) => one.start_timestamp.localeCompare(other.start_timestamp))
}

/** The same with times that count from the beginning of the meeting, and with the names of those who spoke. */
export function spokenIn(records: Records, meeting: MeetingRecord): Said[] {
  const sentences = transcriptOf(records, meeting.id)
  const beginning = Date.parse(meeting.started_at ?? sentences[0]?.start_timestamp ?? '')
  return sentences.map((sentence) => {
    const startMs = Math.max(0, Date.parse(sentence.start_timestamp) - beginning)
    const speaker = speakerOf(records, meeting, sentence)
    return {
      id: sentence.id,
      speaker,
      isBuyer: !isColleague(records, meeting, sentence, speaker),
      text: sentence.text,
      startMs,
      endMs: sentence.duration_ms === undefined ? undefined : startMs + sentence.duration_ms,
      recordingId: sentence.id.replace(/\/[^/]*$/, '')
    }
  })
}

/** A colleague can be on the other end of a call too, and in a meeting of the team everybody is one. */
function isColleague(
  records: Records,
  { meeting_participants }: MeetingRecord,
  { speaker_user_id }: TranscriptSentenceRecord,
  speaker: string | null
): boolean {
  if (speaker_user_id !== null || records.of('user').find(({ display_name }) => display_name === speaker)) return true
  return speaker === null && meeting_participants.length > 1 && meeting_participants.every(({ user_id }) => user_id)
}

/**
 * Who said a sentence. The app numbers speakers whose names it did not learn, but the one who recorded is known all the same,
 * and so is the other one of two.
 */
function speakerOf(
  records: Records,
  { meeting_participants, attendee_user_id_list }: MeetingRecord,
  { speaker, speaker_user_id }: TranscriptSentenceRecord
): string | null {
  if (!speaker || !/^Speaker \d+$/.test(speaker)) return speaker
  if (speaker_user_id) return records.of('user').get(speaker_user_id)?.display_name ?? null
  const others = meeting_participants.filter(({ user_id }) => !user_id || !attendee_user_id_list.includes(user_id))
  return (others.length === 1 && others[0]?.name) || null
}
