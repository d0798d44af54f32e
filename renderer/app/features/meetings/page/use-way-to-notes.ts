import { useEffect, useEffectEvent } from 'react'
import { offerWayToNote } from '../../notes/editing/type-ahead.ts'

/** Whoever starts the recording writes in the notes, also from another tab of the meeting. */
export function useWayToNotes(meetingId: string | null, showNotes: () => unknown): void {
  const show = useEffectEvent(showNotes)
  useEffect(() => (meetingId === null ? undefined : offerWayToNote(meetingId, () => show())), [meetingId])
}
