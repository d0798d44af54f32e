import { detach } from '../../../base/error-reporting/detach.ts'
import { pressOn } from './presses.ts'

/** How the notes of this page get their meeting, by their route id. */
const waysToMeetings = new Map<string, () => Promise<unknown>>()

export function keepWayToMeeting(noteId: string, make: () => Promise<unknown>): void {
  waysToMeetings.set(noteId, make)
}

/** Answers whether the note's meeting was made, or may still be. A note that an earlier page has begun is gone with that. */
export async function makeMeetingOf(noteId: string): Promise<boolean> {
  const make = waysToMeetings.get(noteId)
  try {
    await make?.()
    return make !== undefined
  } catch {
    return false
  }
}

/** What was said for the note belongs to its meeting from now on. */
export function noteMeetingMade(noteId: string, meetingId: string): void {
  waysToMeetings.set(noteId, async () => undefined)
  const press = pressOn(noteId)
  if (press) Object.assign(press, { meetingId, noteId })
  detach(window.desktopBridge.recording.meetingMade({ noteId, meetingId }), 'name the meeting of a new note')
}
