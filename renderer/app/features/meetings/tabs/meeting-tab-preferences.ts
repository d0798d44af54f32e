/*
 * Keeps the tab chosen last for each pair of organization and user, in a zustand store that starts
 * from what localStorage holds. The stored JSON goes through the sanitizer once, as the module
 * loads, so that readers of the store meet known tabs only. A choice runs from the hook to the
 * store, which writes the whole map back and then hands it to the components that listen.
 */
import { useCallback } from 'react'
import { create } from 'zustand'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { membersOf, readStoredJson, storeText } from '../../../base/storage/page-storage.ts'
import { isMeetingTab, type MeetingTab } from '../meeting-search.ts'

const MEETING_TAB_PREFERENCE_STORAGE_KEY = 'kiroa-desktop.meeting-tab-preferences'

interface MeetingTabPreferences {
  tabByIdentity: Record<string, MeetingTab>
  rememberTab(identityKey: string, tab: MeetingTab): void
}

/** The tab that each user chose last, on whichever meeting. */
export const useMeetingTabPreferenceStore = create<MeetingTabPreferences>((set, get) => ({
  tabByIdentity: sanitizeMeetingTabPreferences(readStoredJson(localStorage, MEETING_TAB_PREFERENCE_STORAGE_KEY)),
  rememberTab(identityKey, tab) {
    // The sanitizer would drop an empty key at the next start, and an unchanged tab needs neither
    // a write nor a render.
    if (!identityKey || get().tabByIdentity[identityKey] === tab) return
    const tabByIdentity = { ...get().tabByIdentity, [identityKey]: tab }
    storeText(localStorage, MEETING_TAB_PREFERENCE_STORAGE_KEY, JSON.stringify(tabByIdentity))
    set({ tabByIdentity })
  }
}))

/** The signed-in user's last tab, and the way to remember another. */
export function useRememberedTab(): [MeetingTab | undefined, (tab: MeetingTab) => void] {
  const { id, organization_id } = useCurrentUser()
  const identityKey = `${organization_id}:${id}`
  return [
    useMeetingTabPreferenceStore(({ tabByIdentity }) => tabByIdentity[identityKey]),
    useCallback((tab) => useMeetingTabPreferenceStore.getState().rememberTab(identityKey, tab), [identityKey])
  ]
}

/**
 * Bad entries go one by one, so a single unknown tab does not cost the others theirs.
 */
export function sanitizeMeetingTabPreferences(stored: unknown): Record<string, MeetingTab> {
  const entries = Object.entries(membersOf(stored))
  return Object.fromEntries(entries.filter((entry): entry is [string, MeetingTab] => entry[0] !== '' && isMeetingTab(entry[1])))
}
