/*
 * Holds the choice between one's own meetings and everybody's, and turns it into list filters.
 * Storage is read once, when the component mounts; after that the state leads and each choice is
 * written back. Callers share no state, so a second one that is already mounted does not notice a
 * change.
 */
import { useState } from 'react'
import { fieldFilter } from '#packages/list-filter/index.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { readStoredJson, storeText } from '../../../base/storage/page-storage.ts'

const STORAGE_KEY = 'meeting-view-preference'
const DEFAULT_MEETING_VIEW = 'my'

export type MeetingViewType = 'my' | 'all'

export function isMeetingViewType(value: unknown): value is MeetingViewType {
  return value === 'my' || value === 'all'
}

/** Whose meetings are listed, as this device remembers it, with the filters that say so to the backend. */
export function useMeetingViewToggle() {
  const { id: userId } = useCurrentUser()
  const [viewType, setShownViewType] = useState(getStoredViewType)

  function setViewType(chosen: MeetingViewType): void {
    setShownViewType(chosen)
    storeText(localStorage, STORAGE_KEY, JSON.stringify(chosen))
  }

  // "all" means no filter, hence the empty list.
  return { viewType, setViewType, filters: viewType === 'my' ? [fieldFilter('invitee_user_id_list', 'CONTAINS', userId)] : [] }
}

/**
 * A missing or unknown stored value counts as "my".
 */
function getStoredViewType(): MeetingViewType {
  const stored = readStoredJson(localStorage, STORAGE_KEY)
  return isMeetingViewType(stored) ? stored : DEFAULT_MEETING_VIEW
}
