import type { RecordingStartRequest } from '#shared/recording/recording-state.ts'
import { speakerIdentification } from '../speakers/speaker-identification.ts'
import { log } from './recording-log.ts'
import type { Recordings } from './recordings.ts'
import type { RecordedSpeech, UnsavedSpeech } from './unsaved-speech.ts'
import type { Writing } from './writing.ts'

export interface SessionIdentityParts {
  recordings: Pick<Recordings, 'running' | 'writing' | 'starting' | 'noteSession'>
  unsavedSpeech: UnsavedSpeech
  account: () => string
  transcriptPositionMs: () => number
}

/**
 * Knows to which of the page's meeting sessions each recording belongs. The page names a session before its recording starts, while it
 * runs, and once more after its end. What was said stays with its first session, unless the backend has lost that.
 */
export class SessionIdentity {
  readonly #parts: SessionIdentityParts
  /** What the page has named for its next recording. */
  #next: string | null = null
  /** The last recording's speech. The page may still name its session, but never means the next recording. */
  #retired: RecordedSpeech | undefined
  /** The speech of an earlier recording whose session a newly loaded page is told. */
  #pendingPersistence: RecordedSpeech | undefined

  constructor(parts: SessionIdentityParts) {
    this.#parts = parts
  }

  /** What the page has to save, now or after its next start. Whoever has signed in since then must not read it. */
  get speechToSave(): RecordedSpeech | undefined {
    const speech = this.#latestSpeech
    return speech?.account === this.#parts.account() ? speech : undefined
  }

  /** Takes over the page's word for its session. Null forgets it, but not that of a recording about to start. */
  note(sessionId: string | null): void {
    const { running, starting } = this.#parts.recordings
    if (sessionId === null) {
      this.#next = null
      if (running) running.localSessionId = null
    } else if (running) {
      this.join(running, sessionId, 'Cannot replace the session identity of an active recording')
    } else if (sessionId === this.#retired?.sessionId || sessionId === this.#pendingPersistence?.sessionId) {
      log.info('Ignoring the retired session identity echoed back after its recording ended')
    } else if (starting?.start) {
      joinRequest(starting.start.request, sessionId, 'Cannot replace the session identity of a recording that is starting')
    } else {
      this.#next = sessionId
    }
  }

  /** The session of a recording that is about to start: its own, or the one that the page has named for it. */
  takeNext(sessionId = this.#next ?? undefined): string | undefined {
    if (this.#next && sessionId !== this.#next) throw new Error('Another recording session is already starting')
    this.#next = null
    return sessionId
  }

  /** Fails with the complaint when the recording has another session, also while the page has forgotten that and names the next one's. */
  join(writing: Writing, sessionId: string, complaint: string): void {
    const { sessionId: first } = writing.speech
    if (first !== null && first !== sessionId) throw new Error(complaint)
    this.#bind(writing, sessionId)
  }

  /** The backend has lost the session of a recording, and the page saves its speech to this one instead. Answers how far the recording is. */
  replaceLost(lostSessionId: string, sessionId: string): number | undefined {
    const speech = this.#latestSpeech
    if (speech?.sessionId !== lostSessionId) return undefined
    const { recordings, unsavedSpeech, transcriptPositionMs } = this.#parts
    speech.sessionBeganMs = transcriptPositionMs()
    if (recordings.writing) this.#bind(recordings.writing, sessionId)
    else unsavedSpeech.bindSession(speech, sessionId)
    return speech.sessionBeganMs
  }

  /** Another recording has begun. */
  forgetEarlier(): void {
    this.#retired = undefined
    this.#pendingPersistence = undefined
  }

  /** This recording is ending, or has ended. */
  retire({ speech }: Writing): void {
    this.#retired = speech
    this.#pendingPersistence = speech
  }

  /** Another page, or another user's, is told of what is really unsaved. */
  findUnsaved(): void {
    const { unsavedSpeech, account } = this.#parts
    this.#pendingPersistence = unsavedSpeech.latestOf(account())
  }

  get #latestSpeech(): RecordedSpeech | undefined {
    return this.#parts.recordings.writing?.speech ?? this.#pendingPersistence
  }

  #bind(writing: Writing, sessionId: string): void {
    writing.localSessionId = sessionId
    this.#parts.unsavedSpeech.bindSession(writing.speech, sessionId)
    this.#parts.recordings.noteSession()
    speakerIdentification.bindRecordingSession(sessionId)
  }
}

/** Names the session of a recording that is starting, or fails with the complaint when it has another one. */
export function joinRequest(request: RecordingStartRequest, sessionId: string, complaint: string): void {
  if (request.sessionId && request.sessionId !== sessionId) throw new Error(complaint)
  request.sessionId = sessionId
}
