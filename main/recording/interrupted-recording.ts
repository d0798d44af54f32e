import type { FailedRecordingStart, RecordingInterruption, RecordingNeed, RecordingResumption } from '#shared/recording/recording-events.ts'
import type { RecordingAutoStopReason } from '#shared/recording/recording-state.ts'
import { detach } from '../core/detach.ts'
import type { DetectionUpdate } from '../meetings/detection/detection-update.ts'
import type { ActiveRecording } from './active-recording.ts'
import type { CallWatch } from './call-watch.ts'
import type { PageDelivery } from './page-delivery.ts'
import { type MeetingDetection, type RecordingWatch, watchUnrecorded } from './recording-watch.ts'

const LOOK_INTERVAL_MS = 15_000
/** What is said until the next look is lost. A microphone comes back without a word, and looking for it costs little. */
const INTERVALS_MS: Record<RecordingNeed, number> = {
  microphone: 2000,
  connection: 5000,
  'sign-in': LOOK_INTERVAL_MS
}
/** A microphone can be there and deliver nothing. After a recording that was shorter than this, it is given ever more time. */
const STEADY_RECORDING_MS = 60_000
/** But no more than this: somebody mends it in mid-call, and looks at the call. */
const LONGEST_MUTE_MS = 120_000

export interface InterruptedRecordingParts {
  detection: MeetingDetection
  page: Pick<PageDelivery, 'sendToRenderer' | 'sendIfReady'>
  /** Who is signed in; empty when nobody is. */
  account: () => string
  hasMicrophone: () => Promise<boolean>
  /** What a recording would lack that began now. */
  findNeed: () => Promise<RecordingNeed | undefined>
  /** It waits for something else now, or no longer. */
  onChange: () => void
}

/** What runs for as long as a recording is waited for. */
interface Wait {
  resumption: RecordingResumption
  /** Whose recording it is. */
  account: string
  waitsFor: RecordingNeed
  /** Until then the microphone that delivered nothing counts as missing. */
  muteUntil: number
  watch: RecordingWatch
  nextLook: NodeJS.Timeout
}

/**
 * The recording that broke off in the midst of its meeting, or could not start, and is to go on. It looks whether all that a recording
 * needs is back, and then has the page do what the user's "Resume" does. It gives up when it is told to, and when the meeting is over by the rules
 * that end a recording.
 */
export class InterruptedRecording {
  readonly #parts: InterruptedRecordingParts
  #wait: Wait | undefined
  /** Recordings in a row that had a microphone for moments only. */
  #vainStarts = 0

  constructor(parts: InterruptedRecordingParts) {
    this.#parts = parts
  }

  get isWaiting(): boolean {
    return this.#wait !== undefined
  }

  /** What is said meanwhile is kept where only the connection is missing. */
  get wantsToHear(): boolean {
    return this.#wait?.waitsFor === 'connection' && this.#wait.account === this.#parts.account()
  }

  get meetingId(): string | undefined {
    return this.#wait?.resumption.meetingId
  }

  /** That of its meeting. */
  get call(): CallWatch | undefined {
    return this.#wait?.watch.call
  }

  /** A recording broke off: for want of something that can come back, or for good. */
  begin(recording: ActiveRecording, lacked: RecordingNeed | null): void {
    const { details, speech, scheduledEndAt, call } = recording
    const { meetingId, meetingTitle, recordingMode: mode, startedAt } = details
    if (!lacked || !meetingId) return this.#tell({ meetingId, hasBegun: true }, null)
    const isSteady = Date.now() - startedAt >= STEADY_RECORDING_MS
    this.#vainStarts = lacked === 'microphone' && !isSteady ? this.#vainStarts + 1 : 0
    const muteUntil = this.#vainStarts && Date.now() + Math.min(LOOK_INTERVAL_MS * 2 ** (this.#vainStarts - 1), LONGEST_MUTE_MS)
    const resumption = { meetingId, meetingTitle, mode, hasBegun: true }
    if (lacked === 'microphone') call.noteMicrophone(false)
    this.#waitFor({ resumption, account: speech.account, waitsFor: lacked }, { muteUntil, scheduledEndAt, call })
  }

  /** A recording could not start for want of something that can come back. It takes the place of another that was waited for. */
  beginStart({ meetingId, meetingTitle, mode }: FailedRecordingStart, lacked: RecordingNeed, call: CallWatch | undefined): void {
    if (meetingId === this.meetingId) return
    this.#stop()
    const resumption = { meetingId, meetingTitle, mode, hasBegun: false }
    this.#waitFor({ resumption, account: this.#parts.account(), waitsFor: lacked }, { call })
  }

  /** Something may just have come back, be it the page. */
  look(): void {
    if (this.#wait) detach(this.#look(this.#wait), 'look whether the recording can go on')
  }

  /** The user has decided otherwise, or it records again. */
  forget(): void {
    if (!this.#wait) return
    this.#stop()
    this.#parts.page.sendToRenderer('recording:interruption', null)
    this.#parts.onChange()
  }

  /** Somebody may be speaking while it waits. */
  noteAudioLevel(level: number): void {
    this.#wait?.watch.noteAudioLevel(level)
  }

  /** Another user must not hear of it. The same one may be back. */
  accountChanged(): void {
    const account = this.#parts.account()
    if (account !== '' && account !== this.#wait?.account) this.forget()
  }

  /** A page that has just begun to listen learns what is waited for. */
  pageReady(): void {
    if (!this.#wait) return
    this.#tell(this.#wait.resumption, this.#wait.waitsFor)
    this.look()
  }

  #waitFor(
    what: Pick<Wait, 'resumption' | 'account' | 'waitsFor'>,
    { muteUntil = 0, scheduledEndAt, call }: { muteUntil?: number; scheduledEndAt?: number | undefined; call: CallWatch | undefined }
  ): void {
    this.#wait = { ...what, muteUntil, watch: this.#watchMeeting(what.resumption, scheduledEndAt, call), nextLook: this.#lookAfter(0) }
    this.#tell(what.resumption, what.waitsFor)
  }

  async #look(wait: Wait): Promise<void> {
    clearTimeout(wait.nextLook)
    wait.watch.check()
    if (wait !== this.#wait) return
    const need = await this.#findNeed(wait)
    if (wait !== this.#wait) return
    clearTimeout(wait.nextLook)
    // Also when it can go on, since the page may fail to resume it.
    wait.nextLook = this.#lookAfter(need ? INTERVALS_MS[need] : LOOK_INTERVAL_MS)
    if (!need) return void this.#parts.page.sendIfReady('recording:resume', wait.resumption)
    if (need === wait.waitsFor) return
    wait.waitsFor = need
    this.#tell(wait.resumption, need)
  }

  async #findNeed(wait: Wait): Promise<RecordingNeed | undefined> {
    const { account, hasMicrophone, findNeed } = this.#parts
    if (account() !== wait.account) return 'sign-in'
    if (Date.now() < wait.muteUntil) {
      if (await hasMicrophone()) return 'microphone'
      // It was pulled out, and is as good as new when it is back.
      this.#vainStarts = 0
      wait.muteUntil = 0
    }
    // An app that has let go may take the microphone again in a moment, and else its call counts as over.
    return (await findNeed()) ?? (wait.watch.call.isAway && !wait.watch.call.isOver ? wait.waitsFor : undefined)
  }

  #lookAfter(delayMs: number): NodeJS.Timeout {
    return setTimeout(() => this.look(), delayMs)
  }

  /** Follows the meeting as if it were being recorded. */
  #watchMeeting(resumption: RecordingResumption, scheduledEndAt: number | undefined, call: CallWatch | undefined): RecordingWatch {
    const { detection, hasMicrophone } = this.#parts
    const onAutoStop = (reason: RecordingAutoStopReason) => {
      // What was said until now still waits for its connection, and nothing more is heard for it.
      if (reason !== 'max_duration' && this.wantsToHear && this.call) {
        this.call.isOver = true
        return this.#parts.onChange()
      }
      this.#stop()
      this.#tell(resumption, null)
    }
    const watch = watchUnrecorded(detection, { onAutoStop, hasMicrophone }, call)
    if (scheduledEndAt !== undefined) watch.setScheduledEnd(scheduledEndAt)
    detection.on('update', this.#noteUpdate)
    return watch
  }

  /** Without a microphone nobody listens, so silence proves nothing while a meeting app or a browser holds one. */
  readonly #noteUpdate = ({ processes }: DetectionUpdate): void => {
    if (processes.length === 0) return
    this.noteAudioLevel(1)
  }

  #stop(): void {
    clearTimeout(this.#wait?.nextLook)
    this.#wait?.watch.stop()
    this.#parts.detection.off('update', this.#noteUpdate)
    this.#wait = undefined
  }

  #tell({ meetingId, hasBegun }: Pick<RecordingInterruption, 'meetingId' | 'hasBegun'>, waitsFor: RecordingNeed | null): void {
    this.#parts.page.sendToRenderer('recording:interruption', { meetingId, waitsFor, hasBegun })
    this.#parts.onChange()
  }
}
