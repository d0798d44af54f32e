import { windowKeyOf, type RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { SpeechOrigin } from '#shared/recording/recording-events.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { refreshMeetingTranscripts } from '../../meeting-records/use-meeting-transcript.ts'
import { findOwnLocalSession, startLocalSession, tryToEndLocalSession } from '../local-sessions.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { runAsEnding, useRecordingWorkStore } from '../state/recording-work-store.ts'
import { transcriptionDiagnostics } from '../telemetry/transcription-diagnostics.ts'
import { finalPersistenceDrain } from './final-persistence-drain.ts'
import { createFinalPersistenceGate, type FinalPersistenceGate } from './final-persistence-gate.ts'
import { persistFinalSegment, type SaveOutcome } from './persist-final-segment.ts'
import { askForUnsavedSpeech } from './drain-final-persistence.ts'
import { dismissSpeechDelayed, showSpeechDelayed, showSpeechRefused } from './saving-notices.ts'
import { createSerialAttachQueue } from './serial-attach-queue.ts'

const ASK_AGAIN_MS = 60_000

type Final = RealtimeTranscriptEvent & { origin: SpeechOrigin }

/** How far the saving of one recording has come. */
interface RecordingSaves {
  gate: FinalPersistenceGate
  /** Window keys. */
  unsaved: Set<string>
  /** The search for a session, when the recording had none. */
  foundSession?: Promise<string>
  hasToldOfRefusal?: boolean
}

/**
 * Brings every final to the session of its own recording, for as long as one user is signed in. The main process keeps a final
 * until it is acknowledged, so what cannot be saved now is only asked for again later.
 */
export class SpeechSaver {
  readonly #userId: string
  readonly #queue = createSerialAttachQueue()
  readonly #leaving = new AbortController()
  /** By window id. */
  readonly #recordings = new Map<string, RecordingSaves>()
  /** By window key: a final that comes again is still one. */
  #counted = { enqueued: new Set<string>(), attached: new Set<string>() }
  #isRetrying = false
  #hasToldOfDelay = false
  #askTimer: ReturnType<typeof setTimeout> | undefined

  constructor(userId: string) {
    this.#userId = userId
    addEventListener('online', () => this.askAgain(), { signal: this.#leaving.signal })
  }

  save(final: Final): void {
    const { windowId, meetingId, sessionId } = final.origin
    // Without either there is no place for it.
    if (sessionId === null && meetingId === null) return
    const recording = this.#recordings.get(windowId) ?? { gate: createFinalPersistenceGate(), unsaved: new Set() }
    this.#recordings.set(windowId, recording)
    const key = windowKeyOf(final.window)
    recording.unsaved.add(key)
    changeUnsavedFinals((unsaved) => unsaved.set(key, meetingId))

    const live = useRecordingStore.getState()
    const isLive = live.currentWindowId === windowId
    const knownSession = sessionId ?? (isLive ? live.sessionId : null)
    if (knownSession) this.#persist(final, recording, knownSession)
    else if (meetingId && !isLive) finalPersistenceDrain.track(this.#persistWithoutSession(final, recording, meetingId))
    else this.#askLater()
  }

  /** Tries once more what was given up, or had no session. */
  askAgain(): void {
    clearTimeout(this.#askTimer)
    this.#askTimer = undefined
    if (useRecordingWorkStore.getState().unsavedFinals.size > 0) detach(askForUnsavedSpeech(), 'ask for unsaved speech')
  }

  /** A new recording counts its own saves. The gates of those that are wholly saved can go. */
  beginRecording(): void {
    this.#counted = { enqueued: new Set(), attached: new Set() }
    for (const [windowId, { unsaved }] of this.#recordings) if (unsaved.size === 0) this.#recordings.delete(windowId)
  }

  /** Tells the diagnostics how the saving stands. */
  publishAttachAndPersistence(): void {
    const [enqueued, attached] = [this.#counted.enqueued.size, this.#counted.attached.size]
    transcriptionDiagnostics.observePersistence({ enqueued, attached, backlog: Math.max(0, enqueued - attached) })
    transcriptionDiagnostics.observeAttachQueue({ depth: this.#queue.depth(), retrying: this.#isRetrying })
  }

  /** The user has left. What is unsaved comes again when they are back. */
  stop(): void {
    this.#leaving.abort()
    clearTimeout(this.#askTimer)
    changeUnsavedFinals((unsaved) => unsaved.clear())
    if (this.#hasToldOfDelay) dismissSpeechDelayed()
  }

  #persist(final: Final, recording: RecordingSaves, sessionId: string): void {
    const { signal } = this.#leaving
    this.#counted.enqueued.add(windowKeyOf(final.window))
    persistFinalSegment({
      sessionId,
      segment: final.segment,
      window: final.window,
      position: final.origin.position,
      gate: recording.gate,
      queue: this.#queue,
      signal,
      onRetryLadder: (isRetrying) => {
        this.#isRetrying = isRetrying
        this.publishAttachAndPersistence()
      },
      onSettled: (outcome) => {
        if (!signal.aborted) this.#settled(final, recording, sessionId, outcome)
      }
    })
    this.publishAttachAndPersistence()
  }

  /** The session that was opened for it is most likely still open. If not, the meeting gets one for the purpose. */
  async #persistWithoutSession(final: Final, recording: RecordingSaves, meetingId: string): Promise<void> {
    try {
      recording.foundSession ??= findOwnLocalSession(meetingId, this.#userId).then((open) => open ?? startLocalSession(meetingId))
      this.#persist(final, recording, await recording.foundSession)
    } catch (error) {
      console.warn('[Recording] Found no session for unsaved speech:', error)
      recording.foundSession = undefined
      if (!this.#leaving.signal.aborted) this.#givenUp()
    }
  }

  #settled({ window, origin }: Final, recording: RecordingSaves, sessionId: string, outcome: SaveOutcome): void {
    if (outcome === 'dropped') return this.#givenUp()
    const key = windowKeyOf(window)
    if (outcome !== 'refused' && this.#counted.enqueued.has(key)) this.#counted.attached.add(key)
    if (outcome === 'refused' && !recording.hasToldOfRefusal) {
      recording.hasToldOfRefusal = true
      showSpeechRefused()
    }
    this.publishAttachAndPersistence()

    const isLast = recording.unsaved.delete(key) && recording.unsaved.size === 0
    const live = useRecordingStore.getState()
    if (isLast && origin.windowId !== live.currentWindowId) {
      const isNobodysSession = origin.isAbandoned || recording.foundSession !== undefined
      const isInUse = live.currentWindowId !== null && live.sessionId === sessionId
      if (isNobodysSession && !isInUse)
        detach(
          runAsEnding(() => tryToEndLocalSession(sessionId)).then(() => invalidateMeetingCaches()),
          'end a session'
        )
      refreshMeetingTranscripts()
    }
    if (changeUnsavedFinals((unsaved) => unsaved.delete(key)) === 0 && this.#hasToldOfDelay) {
      this.#hasToldOfDelay = false
      dismissSpeechDelayed()
    }
  }

  #givenUp(): void {
    if (!this.#hasToldOfDelay) showSpeechDelayed()
    this.#hasToldOfDelay = true
    this.#askLater()
  }

  #askLater(): void {
    this.#askTimer ??= setTimeout(() => this.askAgain(), ASK_AGAIN_MS)
  }
}

/** Answers how many are left. */
function changeUnsavedFinals(change: (unsaved: Map<string, string | null>) => void): number {
  const unsavedFinals = new Map(useRecordingWorkStore.getState().unsavedFinals)
  change(unsavedFinals)
  useRecordingWorkStore.setState({ unsavedFinals })
  return unsavedFinals.size
}
