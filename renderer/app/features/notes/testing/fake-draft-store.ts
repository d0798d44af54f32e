import { vi } from 'vitest'
import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { wait } from '../../../base/time/wait.ts'

/** The main process's draft store, for the page's bridge. Like the real one it takes a record at once and answers a while later. */
export function fakeDraftStore() {
  const records = new Map<string, LocalNoteDraftRecord>()
  const disk = { isFull: false }
  const noteDraft = {
    load: vi.fn(async ({ draftId }: LocalNoteDraftKey) => records.get(draftId) ?? null),
    listUnsent: vi.fn(async () => [...records.values()].filter(({ syncedAt }) => syncedAt === undefined)),
    save: vi.fn(async (record: LocalNoteDraftRecord) => {
      const { isFull } = disk
      if (!isFull) records.set(record.draftId, record)
      await wait(50)
      return isFull ? { success: false, error: 'No space left on device' } : { success: true, savedAt: record.updatedAt }
    }),
    delete: vi.fn(async ({ draftId }: LocalNoteDraftKey) => void records.delete(draftId))
  }
  Object.assign(window.desktopBridge, { noteDraft })
  return { ...noteDraft, records, disk }
}
