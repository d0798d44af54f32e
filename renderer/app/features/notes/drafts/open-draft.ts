import { detach } from '../../../base/error-reporting/detach.ts'
import { desktopDraftPersistence } from './desktop-draft-persistence.ts'
import { bindLocalDraftToMeeting, getLoadedLocalNoteDraft, getLocalDraftIdForMeeting, registerLocalNoteDraft } from './draft-registry.ts'
import { draftIdOfRoute } from './draft-route.ts'
import { LocalNoteDraft } from './local-note-draft.ts'

/** A new, empty note; its first record is written at once. */
export function createLocalNoteDraft(orgId: string, ownerId: string, draftId: string = crypto.randomUUID()): LocalNoteDraft {
  const draft = new LocalNoteDraft({ orgId, ownerId, draftId }, true)
  registerLocalNoteDraft(draft)
  draft.initializeNew()
  return draft
}

/** The draft in memory, else one that is on its way from the device. */
export function getOrRestoreLocalNoteDraft(orgId: string, ownerId: string, draftId: string): LocalNoteDraft {
  const key = { orgId, ownerId, draftId }
  const loaded = getLoadedLocalNoteDraft(key)
  if (loaded) return loaded
  const draft = new LocalNoteDraft(key)
  registerLocalNoteDraft(draft)
  detach(draft.hydrate(), 'restore a note draft')
  return draft
}

/**
 * The draft of a "new-note-" address, or the one in memory that is bound to a meeting. A meeting's draft that has left the memory
 * may have been pruned from the device since, so only `restoreLocalNoteDraftForCanonicalRoute` brings it back.
 */
export function getLocalNoteDraftForMeetingRoute(orgId: string, ownerId: string, routeId: string): LocalNoteDraft | null {
  const newDraftId = draftIdOfRoute(routeId)
  if (newDraftId !== undefined) return getOrRestoreLocalNoteDraft(orgId, ownerId, newDraftId)
  const draftId = getLocalDraftIdForMeeting(orgId, ownerId, routeId)
  return (draftId !== undefined && getLoadedLocalNoteDraft({ orgId, ownerId, draftId })) || null
}

/** The draft, if the device has it and it belongs to this meeting. Fails when its record cannot be read. */
export async function restoreLocalNoteDraftForCanonicalRoute(
  orgId: string,
  ownerId: string,
  draftId: string,
  meetingId: string
): Promise<LocalNoteDraft | null> {
  const record = await desktopDraftPersistence.load({ orgId, ownerId, draftId })
  if (record?.meetingId !== meetingId) return null
  const draft = getOrRestoreLocalNoteDraft(orgId, ownerId, draftId)
  await draft.hydrate()
  bindLocalDraftToMeeting(draft, meetingId)
  return draft
}
