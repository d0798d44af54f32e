import { isDeepStrictEqual } from 'node:util'
import { settings } from '../core/storage.ts'

const KEY = 'recording.meetings'
const MAX_REMEMBERED = 50

/** What is remembered of a meeting's last recording here, also after a restart. The backend never hears of the app, and may not know of the end. */
export interface RecordedMeeting {
  /** Whose recording it was. */
  account: string
  /** The app in which its call was, if there was one. */
  app?: string | undefined
  /** When its user left it, in milliseconds since the epoch. Missing when the app was closed before. */
  leftAt?: number | undefined
}

export function findRecorded(meetingId: string, account: string): RecordedMeeting | undefined {
  const meeting = remembered()[meetingId]
  return meeting?.account === account ? meeting : undefined
}

export function noteRecorded(meetingId: string, { account, ...news }: RecordedMeeting): void {
  const known = findRecorded(meetingId, account)
  const meeting = { ...known, account, ...news }
  if (isDeepStrictEqual(meeting, known)) return
  const others = Object.entries(remembered()).filter(([other]) => other !== meetingId)
  settings().set(KEY, { ...Object.fromEntries(others.slice(1 - MAX_REMEMBERED)), [meetingId]: meeting })
}

function remembered(): Record<string, RecordedMeeting> {
  return (settings().get(KEY) ?? {}) as Record<string, RecordedMeeting>
}
