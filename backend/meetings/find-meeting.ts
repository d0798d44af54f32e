import type { BackendParts } from '../backend-parts.ts'
import { notFound, Problem } from '../http/problem.ts'
import { findObject } from '../lists/list-objects.ts'
import { objectType } from '../lists/object-types.ts'
import type { MeetingRecord, UserRecord } from '../storage/object-records.ts'

/** A meeting that this person may see; a hidden one is missing like one that doesn't exist. */
export function findMeeting(parts: BackendParts, user: UserRecord, id: string): MeetingRecord {
  const meeting = findObject(parts, user, 'meeting', id)
  if (!meeting) throw notFound('No meeting found')
  return meeting
}

export function findEditableMeeting(parts: BackendParts, user: UserRecord, id: string): MeetingRecord {
  const meeting = findMeeting(parts, user, id)
  if (!objectType('meeting').isEditable?.(meeting, user)) throw new Problem(403, 'Only its participants can change a meeting')
  return meeting
}
