import { isDeepStrictEqual } from 'node:util'
import { settings } from '../core/storage.ts'
import type { RecordingList } from './recording-list.ts'
import type { Recording } from './recording.ts'

const KEY = 'recording.meetings'
const MAX_REMEMBERED = 50
/** By then its user has seen which meeting they have begun, which may not be the one whose call is on. */
const LONGEST_MISTAKE_MS = 30_000

/** What is remembered of a meeting's last recording here, also after a restart. The backend never hears of the app, and may not know of the end. */
interface RecordedMeeting {
  /** Whose recording it was. */
  account: string
  /** The app in which its call was, if there was one. */
  app?: string | undefined
  /** When its user left it, in milliseconds since the epoch. Missing when the app was closed before. */
  leftAt?: number | undefined
}

/** What is remembered of meetings after their recordings. */
export class RecordedMeetings {
  readonly #recordings: Pick<RecordingList, 'account' | 'heard'>
  /** They were refused in their first moments. What was said until then waits for the next press for its meeting, or the app's next start. */
  #refusedStarts: Recording[] = []

  constructor(recordings: Pick<RecordingList, 'account' | 'heard'>) {
    this.#recordings = recordings
  }

  /** The app in which a meeting was recorded last. */
  readonly apps = {
    get: (meetingId: string) => this.find(meetingId)?.app,
    set: (meetingId: string, app: string) => {
      const { account, heard } = this.#recordings
      if (heard && Date.now() - heard.pressedAt >= LONGEST_MISTAKE_MS) this.#note(meetingId, { account, app })
    }
  }

  /** What is known of the user's last recording of this meeting, also of one in an earlier run of the app. */
  find(meetingId: string, account = this.#recordings.account): RecordedMeeting | undefined {
    const meeting = remembered()[meetingId]
    return meeting?.account === account ? meeting : undefined
  }

  /** It is over, or the app is. */
  remember({ facts: { meetingId, account }, end, call }: Recording): void {
    if (meetingId === null) return
    // Whoever has left the call, too, has not begun this meeting by mistake, however short it was.
    const app = this.find(meetingId, account)?.app ?? (call?.current?.isAway ? call.current.app : undefined)
    this.#note(meetingId, { account, app, leftAt: end && Date.now() })
  }

  keepRefusedStart(start: Recording): void {
    this.#refusedStarts.push(start)
    // The app may end before that press. A moment without words is not worth a request at its next start.
    if (!start.isMistake) start.sound.keep()
  }

  takeRefusedStart(meetingId: string | null): Recording | undefined {
    const { account } = this.#recordings
    const refused = this.#refusedStarts.find((start) => start.isOf(meetingId) && start.facts.account === account)
    this.#refusedStarts = this.#refusedStarts.filter((start) => start !== refused)
    return refused
  }

  #note(meetingId: string, { account, ...news }: RecordedMeeting): void {
    const known = this.find(meetingId, account)
    const meeting = { ...known, account, ...news }
    if (isDeepStrictEqual(meeting, known)) return
    const others = Object.entries(remembered()).filter(([other]) => other !== meetingId)
    settings().set(KEY, { ...Object.fromEntries(others.slice(1 - MAX_REMEMBERED)), [meetingId]: meeting })
  }
}

function remembered(): Record<string, RecordedMeeting> {
  return (settings().get(KEY) ?? {}) as Record<string, RecordedMeeting>
}
