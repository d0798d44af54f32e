import type { Records } from '../storage/records.ts'
import { unattended } from '../unattended.ts'
import { nameMeeting } from './name-meeting.ts'
import { transcriptOf } from './transcript.ts'
import { writeSummary } from './write-summary.ts'

const STAGES = ['transcribing', 'correcting_transcript', 'generating_summary', 'extracting_insights'] as const

/** Turns recorded meetings into finished ones with a summary, by the stages that the app shows meanwhile. */
export class MeetingAnalysis {
  readonly #records: Records
  /** A summary takes no time here, but its reader should see it come. */
  readonly #stageMs: number
  readonly #timers = new Map<string, NodeJS.Timeout>()

  constructor(records: Records, stageMs: number) {
    this.#records = records
    this.#stageMs = stageMs
    // The end of the program may have interrupted some, and closed the notes of others.
    for (const { id, meeting_status } of records.of('meeting').all()) {
      if (meeting_status === 'analyzing') this.#enter(id, 0)
      else unattended('name a meeting', () => nameMeeting(records, id))
    }
  }

  /** Of a meeting in which nothing was said there are only the notes. Whoever asks again may have said more, so that it begins anew. */
  begin(meetingId: string): void {
    if (transcriptOf(this.#records, meetingId).length === 0) return nameMeeting(this.#records, meetingId)
    clearTimeout(this.#timers.get(meetingId))
    this.#enter(meetingId, 0)
  }

  stop(): void {
    for (const timer of this.#timers.values()) clearTimeout(timer)
    this.#timers.clear()
  }

  #enter(meetingId: string, index: number): void {
    const meeting = this.#records.of('meeting').get(meetingId)
    this.#timers.delete(meetingId)
    if (!meeting) return
    const stage = STAGES[index]
    // Without its summary, too, a meeting is completed in the end: its reader can ask again.
    if (stage === 'extracting_insights') unattended('write a summary', () => writeSummary(this.#records, meeting))
    // Whoever resumes the recording meanwhile still gets the summary that was asked for, and an active meeting.
    const isResumed = index > 0 && meeting.meeting_status !== 'analyzing'
    const status = isResumed ? meeting.meeting_status : stage ? 'analyzing' : 'completed'
    this.#records.of('meeting').change(meetingId, { meeting_status: status, analysis_stage: (!isResumed && stage) || null })
    if (stage)
      this.#timers.set(
        meetingId,
        setTimeout(() => this.#enter(meetingId, index + 1), this.#stageMs)
      )
  }
}
