import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'

/** Where the records of drafts are kept: the main process's store on this device. A write that is refused fails. */
export const desktopDraftPersistence = {
  load: ({ orgId, ownerId, draftId }: LocalNoteDraftKey) => window.desktopBridge.noteDraft.load({ orgId, ownerId, draftId }),
  async save(record: LocalNoteDraftRecord): Promise<void> {
    const answer = await window.desktopBridge.noteDraft.save(record)
    if (!answer.success) throw new Error(answer.error)
  }
}
