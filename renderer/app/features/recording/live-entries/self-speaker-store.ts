import { create } from 'zustand'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { membersOf, readStoredJson, storeText } from '../../../base/storage/page-storage.ts'

const STORAGE_KEY = 'kiroa-desktop.self-speakers'
/** Years of meetings, in a tenth of the storage. */
const MAX_RECORDED_MEETINGS = 2000

interface SelfSpeakers {
  /** In the order in which they were recorded. */
  speakerByRecorded: Record<string, string>
  /** This user's own voice is saved under that name in a meeting. */
  remember(userId: string, meetingId: string, speaker: string): void
}

/**
 * Who spoke into the microphone in the meetings that were recorded on this computer. The backend tells no more of a saved sentence
 * than a name, which is "Speaker 1" for everybody's own voice.
 */
export const useSelfSpeakerStore = create<SelfSpeakers>((set, get) => ({
  speakerByRecorded: readSelfSpeakers(),
  remember(userId, meetingId, speaker) {
    const key = keyOf(userId, meetingId)
    const { [key]: known, ...others } = get().speakerByRecorded
    if (known === speaker) return
    const speakerByRecorded = { ...Object.fromEntries(Object.entries(others).slice(1 - MAX_RECORDED_MEETINGS)), [key]: speaker }
    set({ speakerByRecorded })
    storeText(localStorage, STORAGE_KEY, JSON.stringify(speakerByRecorded))
  }
}))

/** The name that the signed-in user's own saved sentences carry in a meeting, if they have recorded it on this computer. */
export function useSelfSpeaker(meetingId: string): string | null {
  const { id: userId } = useCurrentUser()
  return useSelfSpeakerStore(({ speakerByRecorded }) => speakerByRecorded[keyOf(userId, meetingId)] ?? null)
}

export function readSelfSpeakers(): Record<string, string> {
  const stored = Object.entries(membersOf(readStoredJson(localStorage, STORAGE_KEY)))
  return Object.fromEntries(stored.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
}

function keyOf(userId: string, meetingId: string): string {
  return `${userId}/${meetingId}`
}
