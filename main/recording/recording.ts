import * as z from 'zod'
import type { RecordedSoFar, RecordingInterruption, RecordingNeed } from '#shared/recording/recording-events.ts'
import { RECORDING_AUTO_STOP_REASONS, RECORDING_MODES, type RecordingStartRequest } from '#shared/recording/recording-state.ts'
import type { RecordedCall } from '../meetings/call/recorded-call.ts'
import type { Hearing } from '../transcription/hearing.ts'
import type { SoundLog } from '../transcription/sound-log.ts'
import type { RecordingWatch } from './recording-watch.ts'
import { recordedSessionSchema, type Writing } from './writing.ts'

/** Whoever presses Stop sooner has pressed the wrong button before. */
const SHORTEST_WISH_MS = 2000

/** What has to be known to write its sound down, also after the next start of the app. */
export const recordingFactsSchema = z.object({
  /** Whose recording it is; nobody else may hear of it. */
  account: z.string(),
  /** The route id of a note that has no meeting yet, or null while nobody has named one. */
  meetingId: z.string().nullable(),
  meetingTitle: z.string().nullable(),
  mode: z.enum(RECORDING_MODES),
  /** The route id of its note, by which the page may still call it. */
  noteId: z.string().optional(),
  /** Whether some of it is written down already. What an earlier version of the app has left does not say, and is never too little. */
  isPartWritten: z.boolean().default(true),
  /** The session in which that was. There the rest can be dated right. */
  session: recordedSessionSchema.optional(),
  /** Why nothing more is heard for it. */
  end: z.enum(['stop', ...RECORDING_AUTO_STOP_REASONS]).optional()
})
export type RecordingFacts = z.infer<typeof recordingFactsSchema>

/** The page asks as soon as it has the session, but an earlier recording may still have to end. */
export interface RecordingStart extends RecordingStartRequest {
  sessionBeganAt: number
}

/** A start that is under way or waits for its turn. */
interface PendingStart {
  request: RecordingStart
  abort: AbortController
  /** Settles as the start does; whoever asks for the same recording shares it. */
  outcome: Promise<void>
}

/**
 * One recording, from the press on its button until its last word is written down. Whether it is heard and whether it is being written down
 * are two things: it can be both, either or neither.
 */
export class Recording {
  /** When its user pressed the button. Words can be older that still waited. */
  pressedAt = Date.now()
  /** What was heard and is not written down yet. */
  readonly sound: SoundLog
  /** The microphone, from when it is first opened for it. */
  hearing: Hearing | undefined
  start: PendingStart | undefined
  writing: Writing | undefined
  /** Ends it with its meeting. */
  watch: RecordingWatch | undefined

  // The rest only `RecordingNeeds` changes.
  /** What it waits for. Undefined for as long as it is written down, or the page seems to get on with its start. */
  need: RecordingNeed | undefined
  /** How often in a row it had a microphone for moments only, and until when that counts as missing. */
  vainStarts = 0
  muteUntil = 0
  /** Whether it had no microphone since it was last written down. */
  wasMute = false
  /** Since when there is no microphone. */
  muteSince: number | undefined

  #facts: RecordingFacts

  constructor(facts: RecordingFacts, sound: SoundLog) {
    this.#facts = facts
    this.sound = sound
  }

  /** The call in which it is made, if there is one. */
  get call(): RecordedCall | undefined {
    return this.watch?.call
  }

  get facts(): Readonly<RecordingFacts> {
    return this.#facts
  }

  /** Why nothing more is heard for it. */
  get end(): RecordingFacts['end'] {
    return this.#facts.end
  }

  set end(end: RecordingFacts['end']) {
    this.note({ end })
  }

  note(news: Partial<RecordingFacts>): void {
    this.sound.about = this.#facts = { ...this.#facts, ...news }
  }

  isOf(meetingId: string | null): boolean {
    return meetingId !== null && (this.#facts.meetingId === meetingId || this.#facts.noteId === meetingId)
  }

  get recorded(): RecordedSoFar {
    if (this.#facts.isPartWritten) return 'text'
    return this.sound.isEmpty ? 'nothing' : 'sound'
  }

  /** Whether too little was heard for it to be worth anything. */
  get isMistake(): boolean {
    return this.recorded !== 'text' && this.sound.lengthMs < SHORTEST_WISH_MS
  }

  /** Whether there is nothing to write down, at least until more of what was said is heard. */
  get isVoid(): boolean {
    return this.isMistake || this.sound.isEmpty
  }

  withdrawStart(): void {
    this.start?.abort.abort()
    this.start = undefined
  }

  /** Nothing of its own accord happens any more. */
  close(): void {
    this.withdrawStart()
    this.watch?.stop()
    this.hearing?.close()
  }

  /** What its page says of it. */
  get interruption(): RecordingInterruption {
    const { meetingId, meetingTitle } = this.#facts
    const isRefused = this.need === 'meeting' || this.need === 'turn'
    const need = this.end && !isRefused ? 'connection' : this.need
    return { meetingId, meetingTitle, waitsFor: need ?? null, recorded: this.recorded, isOver: this.end !== undefined }
  }
}
