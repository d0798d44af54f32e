import type { EventEmitter } from 'node:events'
import type { FailedRecordingStart, RecordingNeed } from '#shared/recording/recording-events.ts'
import { detach } from '../core/detach.ts'
import type { RecordedCall } from '../meetings/call/recorded-call.ts'
import type { GatewayRecordingProvider } from '../transcription/gateway-recording-provider.ts'
import type { Hearing } from '../transcription/hearing.ts'
import type { ProviderEvents } from '../transcription/provider-events.ts'
import { RecordedMeetings } from './recorded-meetings.ts'
import { RecordingList, type RecordingListParts } from './recording-list.ts'
import { RecordingNeeds, type RecordingNeedsParts } from './recording-needs.ts'
import { RecordingWriter, type RecordingWriterParts } from './recording-writer.ts'
import { Recording, type RecordingFacts, recordingFactsSchema, type RecordingStart } from './recording.ts'

interface Press extends Pick<RecordingFacts, 'meetingId' | 'meetingTitle' | 'mode'> {
  /** The app may have stood still since. */
  pressedAt?: number
}

/** The provider, or one that plays it in a test. */
export type RecordingProvider = EventEmitter<ProviderEvents> &
  Omit<GatewayRecordingProvider, keyof EventEmitter | 'capabilities' | 'coverageSnapshot' | 'identityForStream'>

export interface RecordingsParts extends RecordingListParts, RecordingNeedsParts, RecordingWriterParts {
  provider: RecordingProvider
}

/**
 * Every recording from the press on its button until its last word is written down. At most one is heard, at most one is written down, and
 * the newest press ends the others.
 */
export class Recordings extends RecordingList {
  readonly #parts: RecordingsParts
  readonly #meetings = new RecordedMeetings(this)
  /** The app in which a meeting was recorded last. */
  readonly apps = this.#meetings.apps
  /** The user has clicked for a recording, in this call, and the page is about to take it. */
  clicked: RecordedCall | undefined
  readonly #needs: RecordingNeeds
  readonly #writer: RecordingWriter

  constructor(parts: RecordingsParts) {
    super(parts)
    this.#parts = parts
    this.#needs = new RecordingNeeds({
      ...parts,
      recordings: this,
      meetings: this.#meetings,
      endByItself: (recording, reason) => detach(this.endByItself(recording, reason), 'end a recording by itself')
    })
    this.#writer = new RecordingWriter({ ...parts, recordings: this, needs: this.#needs })
  }

  /** What is known of the user's last recording of this meeting, also of one in an earlier run of the app. */
  findLast(meetingId: string): ReturnType<RecordedMeetings['find']> {
    return this.#meetings.find(meetingId)
  }

  /** Takes over what earlier runs of the app have left. */
  restore(): void {
    for (const { about, log: sound } of this.#parts.provider.sounds.left()) {
      const { data: facts } = recordingFactsSchema.safeParse(about)
      // Nobody can ask for the rest of one that had no name. What cannot be read may be of a newer version of the app.
      if (facts?.meetingId === null) sound.clear()
      if (!facts?.meetingId) continue
      const recording = new Recording(facts, sound)
      recording.end ??= 'stop'
      this.putLast(recording)
    }
    this.#needs.look()
  }

  /** The user has pressed the button that starts this recording. */
  press({ meetingId, meetingTitle, mode, pressedAt = Date.now() }: Press): Recording {
    const { clicked } = this
    this.clicked = undefined
    const known = this.find(meetingId)
    for (const other of this.all) {
      if (other === known) continue
      other.withdrawStart()
      if (!other.end) this.#end(other, 'stop')
    }
    // A recording that is over may have hours left to write down.
    if (this.written?.end) this.#parts.provider.leaveRest()
    const recording = known ?? this.#begin({ meetingId, meetingTitle, mode })
    const { end, need } = recording
    recording.note({ meetingTitle, mode })
    // The recording runs, or the page is about to start it.
    if (known && !end && !need) return recording
    if (end) {
      recording.withdrawStart()
      recording.end = undefined
    }
    if (end || !known) recording.pressedAt = pressedAt
    this.#needs.notePress(recording, end !== undefined, clicked)
    return recording
  }

  /** Resolves when it records. It fails when it is stopped before: then what was said is written down. */
  start(recording: Recording, request: RecordingStart): Promise<void> {
    return this.#writer.start(recording, request)
  }

  /** Has a start that failed tried again by itself, at the latest when what it lacked is back. Answers false when the user has to see to it. */
  startLater(failed: FailedRecordingStart): Promise<boolean> {
    return this.#needs.startLater(failed)
  }

  /** A new note has got its meeting, or another note has taken its place. */
  meetingMade(noteId: string, meetingId: string): void {
    const recording = this.find(noteId)
    if (!recording) return
    recording.note({ noteId, meetingId })
    this.#needs.noteMeeting(recording)
  }

  /**
   * Ends this meeting's recordings, or the one that has the microphone. What was said and cannot be written down now is kept. Resolves when
   * nothing more is written down for them.
   */
  async stop(meetingId?: string, pressedAt?: number): Promise<void> {
    const isMeant = (recording: Recording) => (meetingId === undefined ? !recording.end || recording.writing : recording.isOf(meetingId))
    const stopped = this.all.filter(isMeant)
    const starts = stopped.map(({ start }) => start?.outcome)
    for (const recording of stopped) if (!recording.end) this.#end(recording, 'stop', pressedAt)
    this.#needs.look()
    await Promise.allSettled([...starts, ...stopped.map(({ writing }) => writing?.lastWords)])
  }

  /** A sentence has come, or the session is another one: there the rest is written down, also after a crash. */
  noteSession(): void {
    this.written?.note({ session: this.writing?.session })
  }

  /** Its meeting is over, or the gateway refuses it, which is the reason "stop". Then its user may still be in the call, and has to know. */
  async endByItself(recording: Recording, reason: NonNullable<Recording['end']>): Promise<void> {
    const { writing, interruption } = recording
    this.#end(recording, reason)
    if (!writing && (reason === 'stop' || !this.all.includes(recording))) this.#needs.tellOfEnd(interruption)
    this.#needs.look()
    await writing?.lastWords
  }

  /** The running recording broke off: for want of something that can come back, or for good. */
  breakOff(lacked: RecordingNeed | undefined): void {
    const { written, running } = this
    if (!written || !running) return
    const isRefused = !lacked && !written.end
    this.#needs.noteBreak(written, lacked)
    // Nobody can mend that in mid-call, and what was said may be taken later.
    if (isRefused) {
      written.end = 'stop'
      this.#meetings.remember(written)
      written.sound.keep()
    }
    this.#writer.noteWritten(written, running)
    if (isRefused) this.#needs.tellOfEnd(written.interruption)
  }

  /** An expired sign-in interrupts it. It goes on after the next one, unless its user stops it. */
  async interruptForSignIn(): Promise<void> {
    const { written, running, starting } = this
    starting?.withdrawStart()
    if (!written || !running) return
    this.#needs.noteBreak(written, 'sign-in')
    await this.#writer.finish(written, running)
  }

  /** Nobody wants this meeting's recording any more, nor what was said for it. */
  discard(meetingId: string): void {
    for (const recording of this.waiting) if (recording.isOf(meetingId)) this.remove(recording)
    // Without sound, its writing down is over.
    const { written } = this
    if (written?.end && written.isOf(meetingId)) {
      written.hearing?.close()
      written.sound.clear()
    }
    this.#meetings.takeRefusedStart(meetingId)?.sound.clear()
    this.#needs.look()
  }

  /** Somebody may be speaking while it waits. */
  noteAudioLevel(level: number): void {
    this.heard?.watch?.noteAudioLevel(level)
  }

  /** Another user must neither hear of a recording nor be heard for it. The same one may be back. */
  accountChanged(): void {
    const { account, heard } = this
    if (heard && account !== '' && account !== heard.facts.account) this.#end(heard, 'stop')
    this.#needs.look()
  }

  /** A recording that waits for the gateway need not wait any longer. */
  networkBack(): void {
    this.#needs.look()
  }

  /** A page that has just begun to listen learns what is waited for. */
  pageReady(): void {
    this.#needs.pageReady()
  }

  /** The next page goes on with what this one prepared. */
  pageGone(): void {
    this.#needs.pageGone()
  }

  /** Nothing begins any more. What waits comes back with the next start of the app. */
  close(): void {
    this.isClosed = true
    if (this.heard) this.#meetings.remember(this.heard)
    this.#needs.close()
    for (const recording of this.all) {
      recording.close()
      recording.sound.keep()
    }
  }

  #begin(wanted: Press): Recording {
    const facts = { ...wanted, account: this.account, isPartWritten: false }
    const recording = new Recording(facts, this.#parts.provider.sounds.begin(facts))
    const refused = this.#meetings.takeRefusedStart(facts.meetingId)
    if (refused) recording.sound.putBefore(refused.sound)
    this.putLast(recording)
    return recording
  }

  /** Nothing that is said since then is part of it. What was said before is written down, now or in its turn. */
  #end(recording: Recording, reason: NonNullable<Recording['end']>, endedAt?: number): void {
    const { hearing, writing, facts } = recording
    const wasHeard = hearing?.isOpen === true
    recording.end = reason
    recording.watch?.stop()
    if (hearing) detach(this.#hearLast(recording, hearing, endedAt), 'hear the last of a recording')
    this.putLast(recording)
    const { meetingId, meetingTitle } = facts
    if (writing) detach(this.#writer.finish(recording, writing), 'end a recording')
    else if (meetingId !== null) this.#parts.page.sendToRenderer('recording:unwanted', { meetingId, meetingTitle, reason, wasHeard })
    this.#keepOrDrop(recording)
  }

  async #hearLast(recording: Recording, hearing: Hearing, endedAt?: number): Promise<void> {
    const isHeard = hearing.finish(endedAt)
    if (!hearing.isListening) return
    await isHeard
    this.#keepOrDrop(recording)
    this.#needs.look()
  }

  /** The app may crash before it is written down. Of too little nothing is made, once all of it is heard. */
  #keepOrDrop(recording: Recording): void {
    const { end, writing, sound, hearing, isMistake, isVoid } = recording
    if (!end || !this.all.includes(recording)) return
    sound.keep()
    if (hearing?.isListening) return
    if (!isMistake) this.#meetings.remember(recording)
    if (!writing && isVoid) this.remove(recording)
  }
}
