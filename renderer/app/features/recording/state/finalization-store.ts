/*
 * Keeps a set of meeting ids as a record, replaced by a copy on each change so that subscribers
 * notice it.
 */
import { create } from 'zustand'
import { omitKeys } from '../../../base/lists/omit-keys.ts'

interface Finalizations {
  finalizingMeetingIds: Record<string, true>
  beginFinalizing(meetingId: string): void
  endFinalizing(meetingId: string): void
}

/** The meetings that are being finished after an automatic stop, or because the user asked for notes. */
export const useFinalizationStore = create<Finalizations>((set, get) => ({
  finalizingMeetingIds: {},
  beginFinalizing(meetingId) {
    // Marks are not counted: after two begins for one meeting, a single end clears it. A repeated
    // begin leaves the state untouched.
    if (!isFinalizingMeeting(get(), meetingId)) set({ finalizingMeetingIds: { ...get().finalizingMeetingIds, [meetingId]: true } })
  },
  endFinalizing(meetingId) {
    if (isFinalizingMeeting(get(), meetingId)) set({ finalizingMeetingIds: omitKeys(get().finalizingMeetingIds, [meetingId]) })
  }
}))

export function isFinalizingMeeting({ finalizingMeetingIds }: Pick<Finalizations, 'finalizingMeetingIds'>, meetingId: string): boolean {
  return finalizingMeetingIds[meetingId] === true
}
