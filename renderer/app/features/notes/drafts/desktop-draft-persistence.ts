import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'

/** Where the records of drafts are kept. A write that is refused fails. */
export interface DraftPersistence {
  load(key: LocalNoteDraftKey): Promise<LocalNoteDraftRecord | null>
  save(record: LocalNoteDraftRecord): Promise<void>
}

/** The main process's store on this device. */
export const desktopDraftPersistence: DraftPersistence = {
  load: ({ orgId, ownerId, draftId }) => window.desktopBridge.noteDraft.load({ orgId, ownerId, draftId }),
  async save(record) {
    const answer = await window.desktopBridge.noteDraft.save(record)
    if (!answer.success) throw new Error(answer.error)
  }
}
