import { create } from 'zustand'

export interface ActiveRecording {
  status: 'none' | 'starting' | 'recording'
  meetingId: string | null
  title: string | null
  /** Milliseconds since the epoch. */
  startedAt: number | null
  /** What the user pressed, while it is starting. */
  startingAction: 'start' | 'resume' | null
}

interface RecordedMeeting {
  meetingId: string
  title?: string | null
  startedAt: number
}

interface ActiveRecordingActions {
  setStarting(start: RecordedMeeting & { action: 'start' | 'resume' }): void
  /** Counts only while that very meeting is starting. */
  confirmStarting(meeting: RecordedMeeting): void
  /** The same, or whichever is starting. */
  clearStarting(meetingId?: string): void
  setRecording(meeting: RecordedMeeting): void
  updateTitle(title: string): void
  clearRecording(): void
  reset(): void
}

const NONE: ActiveRecording = { status: 'none', meetingId: null, title: null, startedAt: null, startingAction: null }

/** The meeting that the user sees as being recorded, from the press of the button on. */
export const useActiveRecordingStore = create<ActiveRecording & ActiveRecordingActions>((set, get) => {
  const isStarting = (meetingId: string | null) => get().status === 'starting' && get().meetingId === meetingId
  const clear = () => set((active) => (active.status === 'none' ? active : NONE))
  return {
    ...NONE,
    setStarting: ({ meetingId, title = null, startedAt, action }) =>
      set({ status: 'starting', meetingId, title, startedAt, startingAction: action }),
    confirmStarting(meeting) {
      if (isStarting(meeting.meetingId)) get().setRecording({ ...meeting, title: meeting.title ?? get().title })
    },
    clearStarting(meetingId) {
      if (isStarting(meetingId ?? get().meetingId)) clear()
    },
    setRecording: ({ meetingId, title = null, startedAt }) =>
      set({ status: 'recording', meetingId, title, startedAt, startingAction: null }),
    updateTitle: (title) => set((active) => (active.status === 'none' || active.title === title ? active : { title })),
    clearRecording: clear,
    reset: clear
  }
})
