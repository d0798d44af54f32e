import { create } from 'zustand'
import { omitKeys } from '../../../base/lists/omit-keys.ts'
import { membersOf, readStoredJson, storeText } from '../../../base/storage/page-storage.ts'

const STORAGE_KEY = 'kiroa-desktop.own-recordings'
/** Years of calls. */
const MAX_MEETINGS = 2000

interface OwnRecording {
  userId: string
  /** False from the start until the end. Who finds it so after a quit or a crash knows that the recording was broken off. */
  hasEnded: boolean
}

interface OwnRecordings {
  /** In the order in which they began or ended. */
  byMeetingId: Record<string, OwnRecording>
  noteStart(userId: string, meetingId: string): void
  noteEnd(meetingId: string): void
  /** What was noted for a new note is its meeting's from now on. */
  meetingMade(noteId: string, meetingId: string): void
}

/** The meetings that were recorded on this computer. The backend knows who organised a meeting, and not who recorded it. */
export const useOwnRecordingsStore = create<OwnRecordings>((set, get) => {
  function keep(meetingId: string, recording: OwnRecording): void {
    const others = Object.entries(omitKeys(get().byMeetingId, [meetingId])).slice(1 - MAX_MEETINGS)
    const byMeetingId = { ...Object.fromEntries(others), [meetingId]: recording }
    set({ byMeetingId })
    storeText(localStorage, STORAGE_KEY, JSON.stringify(byMeetingId))
  }

  return {
    byMeetingId: readOwnRecordings(),
    noteStart: (userId, meetingId) => keep(meetingId, { userId, hasEnded: false }),
    noteEnd(meetingId) {
      const recording = get().byMeetingId[meetingId]
      if (recording && !recording.hasEnded) keep(meetingId, { ...recording, hasEnded: true })
    },
    meetingMade(noteId, meetingId) {
      const { [noteId]: recording, ...others } = get().byMeetingId
      if (!recording) return
      set({ byMeetingId: others })
      keep(meetingId, recording)
    }
  }
})

function readOwnRecordings(): Record<string, OwnRecording> {
  const recordings = Object.entries(membersOf(readStoredJson(localStorage, STORAGE_KEY))).flatMap(([meetingId, recording]) => {
    const { userId, hasEnded } = membersOf(recording)
    return typeof userId === 'string' && typeof hasEnded === 'boolean' ? [[meetingId, { userId, hasEnded }] as const] : []
  })
  return Object.fromEntries(recordings)
}
