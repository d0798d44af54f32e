import type { ApiFailure } from '#packages/openapi-client/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { noteIdOf } from './meeting-relationship-fields.ts'

/* For a moment after a meeting is created, the backend may not list it yet, or list it without its note. */

export const FRESH_MEETING_POLL_INTERVAL_MS = 500
export const FRESH_MEETING_MAX_WAIT_MS = 5000

export function isFreshMeetingReady(record: MeetingEntry | undefined): boolean {
  return Boolean(noteIdOf(record))
}

/** Whether the failure only says that the backend does not list the meeting yet. */
export function isMeetingPropagationNotFound(error: ApiFailure | null): boolean {
  return error !== null && 'status' in error && error.status === 404
}

/** The newer answer, which keeps the note of the one before it when it comes without. */
export function retainFreshMeetingRecord(current: MeetingEntry | undefined, previous: MeetingEntry | undefined): MeetingEntry | undefined {
  if (!current || !previous) return current ?? previous
  if (isFreshMeetingReady(current) || !isFreshMeetingReady(previous)) return current
  const { dca__note__to__meeting } = previous.related_records ?? {}
  return { ...current, related_records: { ...current.related_records, dca__note__to__meeting } }
}
