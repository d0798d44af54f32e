import { create } from 'zustand'
import {
  addMeetingToRecentlyViewed,
  migrateLegacyRecentlyViewedMeetings,
  readMeetings,
  writeMeetings,
  type RecentlyViewedMeeting,
  type ViewedMeeting
} from './recently-viewed-meetings.ts'

interface RecentlyViewedMeetingsState {
  /** Whose meetings these are. Without it the list is empty and stays so. */
  identityKey: string | undefined
  /** The latest first. */
  meetings: readonly RecentlyViewedMeeting[]
  initializeIdentity(identityKey: string): void
  /** Forgets the user and the list; what is stored stays. */
  unloadIdentity(): void
  addMeeting(meeting: ViewedMeeting): void
  removeMeeting(id: string): void
  /** Drops every meeting whose id is not given. */
  retainMeetings(ids: Iterable<string>): void
  clearMeetings(): void
}

/** The meetings that the signed-in user has looked at lately. */
export const useRecentlyViewedMeetingsStore = create<RecentlyViewedMeetingsState>((set, get) => {
  const change = (next: (meetings: readonly RecentlyViewedMeeting[]) => readonly RecentlyViewedMeeting[]) => {
    const { identityKey, meetings: before } = get()
    if (identityKey === undefined) return
    const meetings = next(before)
    writeMeetings(identityKey, meetings)
    set({ meetings })
  }

  return {
    identityKey: undefined,
    meetings: [],
    initializeIdentity(identityKey) {
      migrateLegacyRecentlyViewedMeetings(identityKey)
      set({ identityKey, meetings: readMeetings(identityKey) })
    },
    unloadIdentity: () => set({ identityKey: undefined, meetings: [] }),
    addMeeting: (meeting) => change((meetings) => addMeetingToRecentlyViewed(meetings, meeting)),
    removeMeeting: (id) => change((meetings) => meetings.filter((meeting) => meeting.id !== id)),
    retainMeetings(ids) {
      const kept = new Set(ids)
      if (get().meetings.some(({ id }) => !kept.has(id))) change((meetings) => meetings.filter(({ id }) => kept.has(id)))
    },
    clearMeetings() {
      writeMeetings(get().identityKey, [])
      set({ meetings: [] })
    }
  }
})
