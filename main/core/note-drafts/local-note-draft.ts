/*
 * Checks values of unknown origin before they are used as drafts or draft keys. Two schemas share
 * the three ids, and the guards built on them answer only yes or no; `isDraft` compares ids
 * without checking the rest of the entry.
 */
import * as z from 'zod'
import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'

/** The longest document a draft can hold, as base64 text. */
export const MAX_STATE_BYTES_BASE64 = 12 * 1024 * 1024

const identifier = z.string().min(1).max(200)

const draftKey = z.object({ orgId: identifier, ownerId: identifier, draftId: identifier })

/**
 * `version` admits 1 alone, so a record of any other version is refused. The limit on the state
 * counts base64 characters: 12,582,912 of them hold 9 MiB of document. An empty state passes.
 */
const draftRecord = draftKey.extend({
  version: z.literal(1),
  title: z.string(),
  syncedTitle: z.string().optional(),
  syncedTitleServerUpdatedAt: z.number().optional(),
  createdAt: z.number(),
  updatedAt: z.number(),
  yjsStateBase64: z.string().max(MAX_STATE_BYTES_BASE64),
  meetingId: identifier.optional(),
  noteId: identifier.optional(),
  viewId: identifier.optional(),
  sessionId: identifier.optional(),
  sessionCreateAttempted: z.boolean().optional(),
  syncedAt: z.number().optional()
})

export function isLocalNoteDraftRecord(value: unknown): value is LocalNoteDraftRecord {
  // The parsed copy is thrown away, so unknown fields don't fail the check and stay on the
  // caller's value.
  return draftRecord.safeParse(value).success
}

export function isLocalNoteDraftKey(value: unknown): value is LocalNoteDraftKey {
  return draftKey.safeParse(value).success
}

/** Whether an entry of the list, which may be damaged, is the draft that the key names. */
export function isDraft(entry: unknown, { orgId, ownerId, draftId }: LocalNoteDraftKey): boolean {
  if (typeof entry !== 'object' || entry === null) return false
  // The cast proves nothing. A missing id is undefined and equals no string, so a damaged entry
  // simply doesn't match.
  const ids = entry as Partial<LocalNoteDraftKey>
  return ids.orgId === orgId && ids.ownerId === ownerId && ids.draftId === draftId
}
