import { useEffect } from 'react'
import { acquireLocalNoteDraft, releaseLocalNoteDraftHold, scheduleLocalNoteDraftEviction } from './draft-registry.ts'
import type { LocalNoteDraft } from './local-note-draft.ts'

/** Keeps a draft in memory while the page shows it, and for a little while after. */
export function useLocalNoteDraftLifecycle(draft: LocalNoteDraft): void {
  useEffect(() => {
    acquireLocalNoteDraft(draft)
    return () => {
      releaseLocalNoteDraftHold(draft)
      scheduleLocalNoteDraftEviction(draft.orgId, draft.ownerId, draft.draftId)
    }
  }, [draft])
}
