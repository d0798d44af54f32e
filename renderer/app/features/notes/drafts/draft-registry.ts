// The first page refers to this file, so it knows drafts only as a type: `open-draft.ts` makes them, and brings Yjs with it.

import type { LocalNoteDraftKey } from '#shared/notes/local-note-draft-record.ts'
import { COLLABORATIVE_DOCUMENT_EVICTION_GRACE_MS } from '../eviction-grace.ts'
import { draftIdOfRoute } from './draft-route.ts'
import type { LocalNoteDraft } from './local-note-draft.ts'

const draftsByScopedLocalId = new Map<string, LocalNoteDraft>()
const localIdByScopedCanonicalMeetingId = new Map<string, string>()
const evictionTimersByScopedLocalId = new Map<string, ReturnType<typeof setTimeout>>()

const localScopeKey = ({ orgId, ownerId, draftId }: LocalNoteDraftKey) => `${orgId}:${ownerId}:${draftId}`
const meetingScopeKey = (orgId: string, ownerId: string, meetingId: string) => `${orgId}:${ownerId}:${meetingId}`

export function registerLocalNoteDraft(draft: LocalNoteDraft): void {
  draftsByScopedLocalId.set(localScopeKey(draft), draft)
}

/** The draft if it is in memory. Whoever asks is about to show it, so its eviction is called off. */
export function getLoadedLocalNoteDraft(key: LocalNoteDraftKey): LocalNoteDraft | undefined {
  cancelEviction(key)
  return draftsByScopedLocalId.get(localScopeKey(key))
}

/** The draft that was bound to a meeting in this window, also after it has left the memory. */
export function getLocalDraftIdForMeeting(orgId: string, ownerId: string, meetingId: string): string | undefined {
  return localIdByScopedCanonicalMeetingId.get(meetingScopeKey(orgId, ownerId, meetingId))
}

/** The meeting that a "new-note-" address shows, once its draft has one. */
export function getLoadedLocalNoteDraftMeetingIdForRoute(routeId: string): string | null {
  const draftId = draftIdOfRoute(routeId)
  return loadedSnapshots().find((draft) => draft.draftId === draftId)?.meetingId ?? null
}

export function getLoadedLocalNoteDraftTitleForMeeting(meetingId: string): string | null {
  return loadedSnapshots().find((draft) => draft.meetingId === meetingId)?.title ?? null
}

export function bindLocalDraftToMeeting(draft: LocalNoteDraft, meetingId: string): void {
  if (!draft.identity.setMeetingId(meetingId)) return
  localIdByScopedCanonicalMeetingId.set(meetingScopeKey(draft.orgId, draft.ownerId, meetingId), draft.draftId)
}

/** Keeps a draft in memory while a page shows it. */
export function acquireLocalNoteDraft(draft: LocalNoteDraft): void {
  cancelEviction(draft)
  draft.holdCount++
}

export function releaseLocalNoteDraftHold(draft: LocalNoteDraft): void {
  draft.holdCount--
}

/** Lets go of a draft after the delay, if by then that loses nothing. */
export function scheduleLocalNoteDraftEviction(
  orgId: string,
  ownerId: string,
  draftId: string,
  delayMs = COLLABORATIVE_DOCUMENT_EVICTION_GRACE_MS
): void {
  const key = { orgId, ownerId, draftId }
  cancelEviction(key)
  const evict = () => {
    if (getLoadedLocalNoteDraft(key)?.isEvictable()) releaseLocalNoteDraft(orgId, ownerId, draftId)
  }
  evictionTimersByScopedLocalId.set(localScopeKey(key), setTimeout(evict, delayMs))
}

export function releaseLocalNoteDraft(orgId: string, ownerId: string, draftId: string): void {
  const key = { orgId, ownerId, draftId }
  getLoadedLocalNoteDraft(key)?.release()
  draftsByScopedLocalId.delete(localScopeKey(key))
}

/**
 * Sends the newest state of every draft to the main process at once, also while an earlier one is being written: the page may be
 * about to go. Settles when all are written; false when one holds words that neither the device nor the backend has.
 */
export async function flushAllLocalNoteDraftSaves(): Promise<boolean> {
  const areSafe = [...draftsByScopedLocalId.values()].map(async (draft) => (await draft.flushPendingSave()) || draft.sync.isAcknowledged)
  return (await Promise.all(areSafe)).every(Boolean)
}

/** Lets go of every loaded draft. */
export function evictAllLocalNoteDrafts(): void {
  for (const timer of evictionTimersByScopedLocalId.values()) clearTimeout(timer)
  for (const draft of draftsByScopedLocalId.values()) draft.release()
  evictionTimersByScopedLocalId.clear()
  draftsByScopedLocalId.clear()
  localIdByScopedCanonicalMeetingId.clear()
}

function loadedSnapshots() {
  return [...draftsByScopedLocalId.values()].map((draft) => draft.getSnapshot())
}

function cancelEviction(key: LocalNoteDraftKey): void {
  clearTimeout(evictionTimersByScopedLocalId.get(localScopeKey(key)))
  evictionTimersByScopedLocalId.delete(localScopeKey(key))
}
