import type { InsightAgents } from '../insights/insight-agents.ts'
import type { LocalSessionRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { unattended } from '../unattended.ts'
import { nameMeeting } from './name-meeting.ts'
import { transcriptOf } from './transcript.ts'

/** A device that records tells so twice a minute. */
const PATIENCE_MS = 5 * 60_000

interface SessionParts {
  records: Records
  insightAgents: Pick<InsightAgents, 'follow'>
}

/**
 * The sessions in which people's devices record. One that its device leaves open, as after a Stop on the nub, ends by itself. It goes on when
 * the device only had no connection, and what was heard before is taken all the same.
 */
export class DeviceSessions {
  readonly #parts: SessionParts
  readonly #timers = new Map<string, NodeJS.Timeout>()

  constructor(parts: SessionParts) {
    this.#parts = parts
    // Their devices may have waited for this backend.
    for (const session of parts.records.of('local_session').all()) if (isOpen(session)) this.noteSign(session)
  }

  /** A device records in it, maybe again. */
  begin(session: Omit<LocalSessionRecord, 'status' | 'ended_at'>): void {
    const { records, insightAgents } = this.#parts
    const { meeting_id, user_id, started_at } = session
    const meeting = records.of('meeting').get(meeting_id)!
    records.of('meeting').change(meeting_id, {
      meeting_status: 'active',
      is_recorded: true,
      started_at: meeting.started_at ?? started_at,
      ended_at: null,
      attendee_user_id_list: [...new Set([...meeting.attendee_user_id_list, user_id])],
      updated_at: new Date().toISOString()
    })
    this.noteSign(records.of('local_session').put({ ...session, status: 'RECORDING', ended_at: null }))
    insightAgents.follow(meeting_id)
  }

  /** Its device still records in it, though it may have been silent for long. */
  noteSign(session: LocalSessionRecord): void {
    if (!isOpen(session)) return this.begin(session)
    const { id } = session
    clearTimeout(this.#timers.get(id))
    const timer = setTimeout(() => unattended('end a recording that was left', () => this.#endIfLeft(id)), PATIENCE_MS)
    this.#timers.set(id, timer)
  }

  end(session: LocalSessionRecord, status: 'LEFT' | 'COMPLETED' = 'COMPLETED', ended_at = new Date().toISOString()): void {
    const { records, insightAgents } = this.#parts
    leaveMeeting(records, records.of('local_session').change(session.id, { status, ended_at }))
    insightAgents.follow(session.meeting_id)
  }

  stop(): void {
    for (const timer of this.#timers.values()) clearTimeout(timer)
    this.#timers.clear()
  }

  #endIfLeft(id: string): void {
    this.#timers.delete(id)
    const { records } = this.#parts
    const session = records.of('local_session').get(id)
    if (!session || !isOpen(session)) return
    const said = transcriptOf(records, session.meeting_id).at(-1)
    const saidUntilMs = said ? Date.parse(said.start_timestamp) + (said.duration_ms ?? 0) : 0
    this.end(session, 'LEFT', new Date(Math.max(Date.parse(session.started_at), saidUntilMs)).toISOString())
  }
}

/** A meeting ends with its last session. A scheduled one in which nothing was recorded, as after a failed start, is still to come. */
export function leaveMeeting(records: Records, { meeting_id, ended_at }: LocalSessionRecord): void {
  const meeting = records.of('meeting').get(meeting_id)
  const isRecordedOn = records.of('local_session').having('meeting_id', meeting_id).some(isOpen)
  if (meeting?.meeting_status === 'active' && !isRecordedOn) {
    const isUntouched = meeting.origin_platform === null && !meeting.has_transcript
    const fields = isUntouched ? { is_recorded: false, started_at: null } : ({ meeting_status: 'ended', ended_at } as const)
    records.of('meeting').change(meeting_id, { ...fields, updated_at: new Date().toISOString() })
  }
  nameMeeting(records, meeting_id)
}

const isOpen = ({ status }: LocalSessionRecord) => status === 'RECORDING'
