import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { isDraft, isLocalNoteDraftRecord } from './local-note-draft.ts'

export const MAX_STORED_DRAFTS = 200
export const SYNCED_DRAFT_TTL_MS = 14 * 24 * 60 * 60 * 1000

type SyncedDraft = LocalNoteDraftRecord & { syncedAt: number }

/**
 * Bounds the list of drafts. Only what the backend has can go: the drafts synced long ago, and the oldest of the others when
 * there are too many. The kept draft, every unsynced one and whatever cannot be read stay.
 */
export function pruneDrafts(drafts: readonly unknown[], kept: LocalNoteDraftKey, now: number): unknown[] {
  const canGo = (draft: unknown): draft is SyncedDraft =>
    isLocalNoteDraftRecord(draft) && draft.syncedAt !== undefined && !isDraft(draft, kept)
  const survivors = drafts.filter((draft) => !canGo(draft) || now - draft.syncedAt < SYNCED_DRAFT_TTL_MS)
  const excess = Math.max(0, survivors.length - MAX_STORED_DRAFTS)
  const evicted = new Set<unknown>(
    survivors
      .filter(canGo)
      .sort((a, b) => a.syncedAt - b.syncedAt)
      .slice(0, excess)
  )
  return survivors.filter((draft) => !evicted.has(draft))
}
