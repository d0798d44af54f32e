import { queryClient } from '#packages/openapi-client/index.ts'
import type { LocalNoteDraftKey } from '#shared/notes/local-note-draft-record.ts'
import { releaseLocalNoteDraft } from './draft-registry.ts'

/** Takes a draft out of the memory and off the device, text and all. */
export async function discardLocalNoteDraft({ orgId, ownerId, draftId }: LocalNoteDraftKey): Promise<void> {
  releaseLocalNoteDraft(orgId, ownerId, draftId)
  await window.desktopBridge.noteDraft.delete({ orgId, ownerId, draftId })
  await queryClient.invalidateQueries({ queryKey: ['note-drafts'] })
}
