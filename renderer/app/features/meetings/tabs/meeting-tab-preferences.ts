import { useCallback } from 'react'
import { create } from 'zustand'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { readStoredText, storeText } from '../../../base/storage/page-storage.ts'
import { isMeetingTab, type MeetingTab } from '../meeting-search.ts'

const MEETING_TAB_PREFERENCE_STORAGE_KEY = 'kiroa-desktop.meeting-tab-preferences'

interface MeetingTabPreferences {
  tabByIdentity: Record<string, MeetingTab>
  rememberTab(identityKey: string, tab: MeetingTab): void
}

/** The tab that each user chose last, on whichever meeting. */
export const useMeetingTabPreferenceStore = create<MeetingTabPreferences>((set, get) => ({
  tabByIdentity: readPreferences(),
  rememberTab(identityKey, tab) {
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

function readPreferences(): Record<string, MeetingTab> {
  try {
    return sanitizeMeetingTabPreferences(JSON.parse(readStoredText(localStorage, MEETING_TAB_PREFERENCE_STORAGE_KEY) ?? '{}'))
  } catch {
    return {}
  }
}

export function sanitizeMeetingTabPreferences(stored: unknown): Record<string, MeetingTab> {
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return {}
  return Object.fromEntries(Object.entries(stored).filter(([identityKey, tab]) => identityKey && isMeetingTab(tab)))
}
