import type { LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import type { DraftSync } from './draft-sync.ts'

/** What the backend has made for a draft so far. An attempt is noted before its request goes out, so that nothing is made twice. */
export interface DraftIds {
  meetingId: string | null
  noteId: string | null
  viewId: string | null
  sessionId: string | null
  sessionCreateAttempted: boolean
}

/** Which meeting, note and recording session belong to a draft. Once it has a meeting or a note, it takes no other. */
export class DraftIdentity {
  ids: DraftIds = {
    meetingId: null,
    noteId: null,
    viewId: null,
    sessionId: null,
    sessionCreateAttempted: false
  }
  readonly #sync: DraftSync
  readonly #onChange: () => void

  constructor(sync: DraftSync, onChange: () => void) {
    this.#sync = sync
    this.#onChange = onChange
  }

  /** False when the draft belongs to another meeting. */
  setMeetingId(meetingId: string): boolean {
    if ((this.ids.meetingId ?? meetingId) !== meetingId) return this.#refuse('Conflicting meeting identity')
    this.#change({ meetingId })
    return true
  }

  /** False when the draft belongs to another note or view. */
  setNoteIdentity(noteId: string, viewId: string): boolean {
    const known = this.ids
    if ((known.noteId ?? noteId) !== noteId || (known.viewId ?? viewId) !== viewId) return this.#refuse('Conflicting note identity')
    this.#change({ noteId, viewId })
    this.#sync.markSyncing()
    return true
  }

  setSessionId(sessionId: string): void {
    this.#change({ sessionId })
  }

  clearSessionAfterConfirmedEnd(sessionId: string): void {
    if (this.ids.sessionId === sessionId) this.#change({ sessionId: null, sessionCreateAttempted: false })
  }

  markSessionCreateAttempted(): void {
    this.#change({ sessionCreateAttempted: true })
  }

  /** As a record holds them: without what is not set. */
  toRecord(): Partial<LocalNoteDraftRecord> {
    return Object.fromEntries(Object.entries(this.ids).filter(([, value]) => value))
  }

  restore(record: LocalNoteDraftRecord): void {
    const { meetingId = null, noteId = null, viewId = null, sessionId = null } = record
    const { sessionCreateAttempted = false } = record
    this.ids = { meetingId, noteId, viewId, sessionId, sessionCreateAttempted }
  }

  #change(ids: Partial<DraftIds>): void {
    this.ids = { ...this.ids, ...ids }
    this.#onChange()
  }

  #refuse(reason: string): false {
    this.#sync.markFailed(new Error(reason))
    return false
  }
}
