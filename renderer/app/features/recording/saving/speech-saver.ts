import { windowKeyOf } from '#packages/transcription-protocol/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { refreshMeetingTranscripts } from '../../meeting-records/use-meeting-transcript.ts'
import { currentSessionOf, findOwnLocalSession, replaceLostSession, startLocalSession, tryToEndLocalSession } from '../local-sessions.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { interruptionOf, isRecordingOffline } from '../state/native-capture.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import {
  changeUnsavedFinals,
  runAsEnding,
  useRecordingWorkStore,
  type RecordedFinal,
  type SaveFailure
} from '../state/recording-work-store.ts'
import { transcriptionDiagnostics } from '../telemetry/transcription-diagnostics.ts'
import { finalPersistenceDrain } from './final-persistence-drain.ts'
import { createFinalPersistenceGate, type FinalPersistenceGate } from './final-persistence-gate.ts'
import { rememberOwnSentence } from './own-sentences.ts'
import { persistFinalSegment, type SaveOutcome } from './persist-final-segment.ts'
import { askForUnsavedSpeech } from './unsaved-speech.ts'
import { showUnsavedSpeech } from './unsaved-speech-notice.tsx'
import { createSerialAttachQueue, type SerialAttachQueue } from './serial-attach-queue.ts'

const ASK_AGAIN_MS = 60_000
/** When the backend knows neither a recording's session nor its meeting, one question does for all its sentences of a round. */
const HOPELESS_MS = 5000

/** How far the saving of one recording has come. */
interface RecordingSaves {
  gate: FinalPersistenceGate
  /** Its own, so that its sentences wait for no other recording's. */
  queue: SerialAttachQueue
  isRetrying: boolean
  /** The search for a session, when the recording had none. */
  foundSession?: Promise<string>
  /** By the clock that nobody sets. */
  hopelessUntil: number
}

/**
 * Brings every final to the session of its own recording, for as long as one user is signed in. The main process keeps a final
 * until it is acknowledged, so what cannot be saved now is only asked for again later.
 */
export class SpeechSaver {
  readonly #userId: string
  readonly #leaving = new AbortController()
  readonly #stopWatching: () => void
  /** By window id. */
  readonly #recordings = new Map<string, RecordingSaves>()
  /** By window key: a final that comes again is still one. */
  #counted = { enqueued: new Set<string>(), attached: new Set<string>() }
  #hasToldOfDelay = false
  #askTimer: ReturnType<typeof setTimeout> | undefined

  constructor(userId: string) {
    this.#userId = userId
    addEventListener('online', () => this.askAgain(), { signal: this.#leaving.signal })
    // Once sentences are saved or given up, and the others are known to be refused, the next delay is news.
    this.#stopWatching = useRecordingWorkStore.subscribe(({ unsavedFinals }, before) => {
      const hasFewer = unsavedFinals.size < before.unsavedFinals.size
      if (hasFewer && [...unsavedFinals.values()].every(({ failure }) => failure === 'refused')) this.#hasToldOfDelay = false
    })
  }

  save(final: RecordedFinal): void {
    const { windowId, meetingId, sessionId } = final.origin
    // Without either there is no place for it.
    if (sessionId === null && meetingId === null) return
    const recording = this.#recordings.get(windowId) ?? newSaves()
    this.#recordings.set(windowId, recording)
    const key = windowKeyOf(final.origin.receipt)
    changeUnsavedFinals((unsaved) => unsaved.set(key, { ...unsaved.get(key), final }))

    const live = useRecordingStore.getState()
    const isLive = live.currentWindowId === windowId
    const knownSession = sessionId ?? (isLive ? live.sessionId : null)
    if (knownSession) this.#persist(final, recording, knownSession)
    else if (meetingId && !isLive) finalPersistenceDrain.track(final.origin, this.#persistWithoutSession(final, recording, meetingId))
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
    for (const windowId of this.#recordings.keys()) if (unsavedKeysOf(windowId).length === 0) this.#recordings.delete(windowId)
  }

  /** Tells the diagnostics how the saving stands. */
  publishAttachAndPersistence(): void {
    const [enqueued, attached] = [this.#counted.enqueued.size, this.#counted.attached.size]
    transcriptionDiagnostics.observePersistence({ enqueued, attached, backlog: Math.max(0, enqueued - attached) })
    const recordings = [...this.#recordings.values()]
    const depth = recordings.reduce((sum, { queue }) => sum + queue.depth(), 0)
    transcriptionDiagnostics.observeAttachQueue({ depth, retrying: recordings.some(({ isRetrying }) => isRetrying) })
  }

  /** The user has left. What is unsaved comes again when they are back. */
  stop(): void {
    this.#leaving.abort()
    clearTimeout(this.#askTimer)
    this.#stopWatching()
    changeUnsavedFinals((unsaved) => unsaved.clear())
  }

  #persist(final: RecordedFinal, recording: RecordingSaves, sessionId: string): void {
    const { signal } = this.#leaving
    this.#counted.enqueued.add(windowKeyOf(final.origin.receipt))
    persistFinalSegment({
      final,
      sessionId,
      gate: recording.gate,
      queue: recording.queue,
      signal,
      isHopeless: () => performance.now() < recording.hopelessUntil,
      replaceSession: () => this.#replaceSession(final, recording, currentSessionOf(sessionId)),
      onRetryLadder: (isRetrying) => {
        recording.isRetrying = isRetrying
        this.publishAttachAndPersistence()
      },
      onSettled: (outcome) => {
        if (!signal.aborted) this.#settled(final, recording, sessionId, outcome)
      }
    })
    this.publishAttachAndPersistence()
  }

  /** The session that was opened for it is most likely still open. If not, the meeting gets one for the purpose. */
  async #persistWithoutSession(final: RecordedFinal, recording: RecordingSaves, meetingId: string): Promise<void> {
    try {
      recording.foundSession ??= findOwnLocalSession(meetingId, this.#userId).then((open) => open ?? startLocalSession(meetingId))
      this.#persist(final, recording, await recording.foundSession)
    } catch (error) {
      console.warn('[Recording] Found no session for unsaved speech:', error)
      recording.foundSession = undefined
      if (!this.#leaving.signal.aborted) this.#givenUp()
    }
  }

  async #replaceSession({ origin }: RecordedFinal, recording: RecordingSaves, lostSessionId: string): Promise<boolean> {
    if (!origin.meetingId) return false
    try {
      const successor = await replaceLostSession(lostSessionId, origin.meetingId, this.#userId)
      if (!successor) return false
      if (useRecordingStore.getState().currentWindowId === origin.windowId)
        successor.beganMs = (await goOnInSession(successor.sessionId, lostSessionId)) ?? successor.beganMs
      return true
    } catch (error) {
      console.warn('[Recording] Found no other session for unsaved speech:', error)
      recording.hopelessUntil = performance.now() + HOPELESS_MS
      return false
    }
  }

  #settled({ origin, segment }: RecordedFinal, recording: RecordingSaves, sessionId: string, outcome: SaveOutcome): void {
    const key = windowKeyOf(origin.receipt)
    if (outcome === 'refused' || outcome === 'dropped') return this.#notSaved(key, outcome)
    if (outcome === 'attached' && segment.isHost && origin.meetingId) rememberOwnSentence(this.#userId, origin.meetingId, segment)
    if (this.#counted.enqueued.has(key)) this.#counted.attached.add(key)
    this.publishAttachAndPersistence()

    const [onlyKey, ...otherKeys] = unsavedKeysOf(origin.windowId)
    const isLast = onlyKey === key && otherKeys.length === 0
    const live = useRecordingStore.getState()
    if (isLast && origin.windowId !== live.currentWindowId) {
      const currentSessionId = currentSessionOf(sessionId)
      const isNobodysSession = origin.isAbandoned || recording.foundSession !== undefined || currentSessionId !== sessionId
      // A start may have opened it a moment ago, and what is still to be written down belongs to it, too.
      const isAwaited = useActiveRecordingStore.getState().status === 'starting' || interruptionOf(origin.meetingId, live) !== undefined
      const isInUse = isAwaited || (live.currentWindowId !== null && live.sessionId === currentSessionId)
      if (isNobodysSession && !isInUse)
        detach(
          runAsEnding(() => tryToEndLocalSession(sessionId)).then(() => invalidateMeetingCaches()),
          'end a session'
        )
      refreshMeetingTranscripts()
    }
    changeUnsavedFinals((unsaved) => unsaved.delete(key))
  }

  #notSaved(key: string, failure: SaveFailure): void {
    const known = useRecordingWorkStore.getState().unsavedFinals.get(key)
    // Its user has given it up meanwhile.
    if (!known) return
    changeUnsavedFinals((unsaved) => unsaved.set(key, { ...known, failure }))
    this.#givenUp(known.failure !== 'refused')
  }

  /** What the backend refuses again and again is no news, and neither is a delay to whoever is told that the connection is down. */
  #givenUp(isNews = true): void {
    if (isNews && !isRecordingOffline() && !this.#hasToldOfDelay) {
      this.#hasToldOfDelay = true
      showUnsavedSpeech()
    }
    this.#askLater()
  }

  #askLater(): void {
    this.#askTimer ??= setTimeout(() => this.askAgain(), ASK_AGAIN_MS)
  }
}

function newSaves(): RecordingSaves {
  return { gate: createFinalPersistenceGate(), queue: createSerialAttachQueue(), isRetrying: false, hopelessUntil: 0 }
}

function unsavedKeysOf(windowId: string): string[] {
  return [...useRecordingWorkStore.getState().unsavedFinals].flatMap(([key, { final }]) => (final.origin.windowId === windowId ? key : []))
}

/**
 * The backend knows a running recording by another session from now on. The main process hears of it before the store's mirror
 * tells, and knows how far the recording is.
 */
async function goOnInSession(sessionId: string, lostSessionId: string): Promise<number | undefined> {
  const answer = await window.desktopBridge.recording.noteLocalSessionId(sessionId, lostSessionId).catch((error: unknown) => {
    console.warn('[Recording] Failed to tell of another session:', error)
  })
  if (useRecordingStore.getState().sessionId === lostSessionId) useRecordingStore.setState({ sessionId })
  return answer?.success ? answer.sessionBeganMs : undefined
}
