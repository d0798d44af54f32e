import { translate } from '#packages/i18n/index.ts'
import { laneKeyOf } from '#packages/transcription-protocol/index.ts'
import { announce } from '#packages/ui/index.ts'
import type {
  RecordingErrorEvent,
  RecordingInterruption,
  RecordingResumption,
  RecordingStartedEvent,
  RecordingTranscriptEvent,
  WantedRecording
} from '#shared/recording/recording-events.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { refreshMeetingLists } from '../../meeting-records/meeting-caches.ts'
import { refreshMeetingTranscripts } from '../../meeting-records/use-meeting-transcript.ts'
import {
  captureRecordingTelemetryHandleForWindow,
  durationSecOf,
  trackRecordingFailed,
  trackRecordingPermissionsMissingSurfaced,
  trackRecordingReconnecting,
  trackRecordingStarted,
  trackRecordingStopped,
  type RecordingFailureStage
} from '../analytics/recording-events.ts'
import { endLiveState } from '../ending/end-live-state.ts'
import { endLeftSession } from '../ending/end-left-session.ts'
import { onAutoStopped } from '../ending/on-auto-stopped.ts'
import { appendEntry, clearPendingEntries } from '../live-entries/live-entry-cache.ts'
import {
  keepNoticesTrue,
  showMissingWords,
  showReconnected,
  showRecordingGivenUp,
  showRecordingGoesOn,
  showRecordingReplaced,
  showTranscriptGap
} from '../interruption-notices.ts'
import { findOwnLocalSession } from '../local-sessions.ts'
import { SpeechSaver } from '../saving/speech-saver.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { isDelayedFinal } from '../state/live-transcript.ts'
import { interruptionOf, isNativeCaptureActive } from '../state/native-capture.ts'
import { useOwnRecordingsStore } from '../state/own-recordings-store.ts'
import { heldRecordingOf, isRecordingLive, useRecordingStore } from '../state/recording-store.ts'
import { isUnsaved, runAsEnding } from '../state/recording-work-store.ts'
import { until } from '../state/until.ts'
import {
  applyRecordingDiagnosticsSnapshot,
  nextDiagnosticsApplyGeneration,
  transcriptionDiagnostics
} from '../telemetry/transcription-diagnostics.ts'
import { tellFailure } from '../tell-failure.ts'
import type { KeytermResolution } from '../keyterms/keyterm-resolution.ts'
import { isPressedSince, stopPress } from '../starting/presses.ts'
import { resumeByItself } from '../starting/resume-by-itself.ts'
import { restoreRecordingState, signalReadyWhenRestored, startSessionIdentityMirror } from './restore-recording.ts'

const DIAGNOSTICS_INTERVAL_MS = 1000

const FAILURE_STAGES: Record<RecordingErrorEvent['type'], RecordingFailureStage> = {
  'recording-start-failed': 'start',
  'recording-stop-failed': 'stop',
  'gateway-stream-failed': 'transcription',
  'gateway-finalize-failed': 'transcription'
}

const store = useRecordingStore.getState

interface ListenerParts {
  userId: string
  openMeeting: (meetingId: string) => void
  resolveKeyterms: (meetingId: string) => KeytermResolution
  makeMeetingOf: (noteId: string) => Promise<void>
}

/** Turns what the main process says of the recording into the page's state, and has the speech saved, until it is stopped. */
export class RecordingListener {
  readonly #parts: ListenerParts
  readonly #saver: SpeechSaver
  readonly #leaving = new AbortController()
  readonly #cleanUps: (() => void)[]
  #hasDiagnosticsFailed = false
  #diagnosticsAskedAt = 0

  constructor(parts: ListenerParts) {
    this.#parts = parts
    this.#saver = new SpeechSaver(parts.userId)
    // The main process then looks at once whether what waits for a connection can go on.
    addEventListener('online', () => window.desktopBridge.reportOnline(), { signal: this.#leaving.signal })
    this.#cleanUps = [...this.#subscribe(), this.#pollDiagnostics(), dropPendingLinesAtEnd(), keepNoticesTrue(), this.#followInterrupted()]
    detach(signalReadyWhenRestored(this.#restore(), this.#leaving.signal), 'tell the main process that the page listens')
  }

  /** The user has left, and the main process ends their recording unheard. */
  stop(): void {
    this.#leaving.abort()
    for (const cleanUp of this.#cleanUps) cleanUp()
    this.#saver.stop()
    clearPendingEntries(store().meetingId ?? '')
    endLiveState()
    // The main process tells the next listener what it still waits for.
    store().setInterruptions([])
  }

  #subscribe(): (() => void)[] {
    const { recording } = window.desktopBridge
    return [
      recording.onPermissionsGranted(() => store().setPermissionsGranted()),
      recording.onPermissionsMissing(() => {
        store().setPermissionsMissing()
        trackRecordingPermissionsMissingSurfaced()
      }),
      recording.onRecordingStarted((event) => this.#onRecordingStarted(event)),
      recording.onRecordingEnding(({ windowId, endedMeetingId }) => {
        if (endedMeetingId) {
          // The app may quit before the last words are here.
          useOwnRecordingsStore.getState().noteEnd(endedMeetingId)
          this.#tellIfReplaced({ meetingId: endedMeetingId, meetingTitle: heldRecordingOf(endedMeetingId)?.meetingTitle ?? null })
        }
        // A recording that ends lacks nothing any more.
        store().setInterruptions([])
        detach(showEnding(windowId), 'show that a recording ends')
      }),
      recording.onRecordingEnded(() => this.#onRecordingEnded()),
      recording.onInterruption((interruptions) => this.#onInterruption(interruptions)),
      recording.onResume((resumption) => this.#resume(resumption)),
      recording.onUnwanted(({ meetingId, meetingTitle }) => {
        if (isPressedSince(meetingId)) return
        stopPress(meetingId)
        this.#tellIfReplaced({ meetingId, meetingTitle })
        const { meetingId: shownId, currentWindowId } = store()
        if (shownId === meetingId) detach(showEnding(currentWindowId), 'show that a start is given up')
      }),
      recording.onRecordingQuietChanged(({ windowId, isQuiet }) => store().setTranscriptQuiet(windowId, isQuiet)),
      recording.onAudioLevel((levels) => store().setAudioLevelReadings(levels)),
      recording.onRealtimeTranscript((event) => this.#onRealtimeTranscript(event)),
      recording.onError(onError),
      recording.onSpeakerUnavailable(({ message, windowId }) => {
        if (isOfAnotherRecording(windowId)) return
        console.warn('Speaker capture unavailable:', message)
        store().setSpeakerUnavailable(message)
      }),
      recording.onRecordingReconnecting(onRecordingReconnecting),
      recording.onRecordingReconnected((event) => {
        store().setReconnecting(false)
        showReconnected(event)
      }),
      recording.onAutoStopped((event) => detach(onAutoStopped(event), 'finish the meeting'))
    ]
  }

  async #restore(): Promise<void> {
    await restoreRecordingState(this.#leaving.signal)
    if (this.#leaving.signal.aborted) return
    if (store().isReconnecting) showTranscriptGap()
    this.#cleanUps.push(startSessionIdentityMirror())
    detach(this.#recoverSession(), 'find the session of the recording')
  }

  #onRecordingStarted(event: RecordingStartedEvent): void {
    const { windowId, startedAt, meetingId, recordingMode, meetingTitle, sessionId, isOver } = event
    this.#saver.beginRecording()
    transcriptionDiagnostics.endCapture()
    transcriptionDiagnostics.prepareCapture(meetingId, windowId)
    this.#refreshMainDiagnostics()
    trackRecordingStarted({ mode: recordingMode, meeting_id: meetingId, window_id: windowId, has_meeting_title: Boolean(meetingTitle) })
    if (meetingId && !isOver) {
      useActiveRecordingStore.getState().confirmStarting({ meetingId, title: meetingTitle, startedAt })
      useOwnRecordingsStore.getState().noteStart(this.#parts.userId, meetingId)
      announce(translate('desktop:recording.live', 'Recording live'))
    }
    store().setRecordingStarted(windowId, startedAt, meetingId, recordingMode, meetingTitle)
    if (sessionId) store().setSessionSynced(sessionId)
    else detach(this.#recoverSession(), 'find the session of the recording')
    // No page may say that it records.
    if (isOver) store().setProcessingStarted()
  }

  /** A reload in the midst of a start can leave a recording without the session that was opened for it. */
  async #recoverSession(): Promise<void> {
    const { currentWindowId, meetingId, sessionId: known } = store()
    if (!meetingId || known) return
    const sessionId = await findOwnLocalSession(meetingId, this.#parts.userId).catch(() => null)
    if (this.#leaving.signal.aborted || store().currentWindowId !== currentWindowId || store().sessionId) return
    if (sessionId) {
      store().setSessionSynced(sessionId)
      return this.#saver.askAgain()
    }
    const message = translate(
      'desktop:recording.noSession.description',
      'It is kept on this computer and will be saved after the recording.'
    )
    store().setFailed(message, 'session_sync')
    tellFailure(translate('desktop:recording.noSession.title', 'The transcript is not being saved yet'), undefined, message)
  }

  #onRecordingEnded(): void {
    transcriptionDiagnostics.beginFinalize()
    transcriptionDiagnostics.endCapture()
    this.#refreshMainDiagnostics()
    const { recordingMode: mode, meetingId, startedAt, transcriptSegments, sessionId } = store()
    if (mode) {
      const counts = { duration_sec: durationSecOf(startedAt), transcript_segments: transcriptSegments.length }
      trackRecordingStopped({ mode, meeting_id: meetingId, ...counts, had_session_sync: sessionId !== null })
    }
    endLiveState()
    this.#saver.askAgain()
    refreshMeetingTranscripts()
    detach(refreshMeetingLists(), 'read the meetings anew')
  }

  /** A recording that ends while another one starts was ended by that, be it by mistake. */
  #tellIfReplaced(ended: Pick<WantedRecording, 'meetingId' | 'meetingTitle'>): void {
    const { status, meetingId } = useActiveRecordingStore.getState()
    if (status === 'starting' && meetingId !== ended.meetingId) showRecordingReplaced(ended, this.#parts.openMeeting)
  }

  #onInterruption(interruptions: RecordingInterruption[]): void {
    store().setInterruptions(interruptions.filter(({ waitsFor }) => waitsFor))
    const givenUp = interruptions.find(({ waitsFor }) => !waitsFor)
    if (givenUp) showRecordingGivenUp(givenUp, this.#parts.openMeeting)
  }

  /**
   * A recording that waits is under way all the same, so that a quit breaks it off. It may also give way to another recording, or end.
   * Answers with the way to stop watching.
   */
  #followInterrupted(): () => void {
    const { noteStart, noteEnd } = useOwnRecordingsStore.getState()
    const isAwaited = ({ isOver }: RecordingInterruption) => !isOver
    return useRecordingStore.subscribe((now, { interruptions }) => {
      if (now.interruptions === interruptions) return
      for (const { meetingId } of now.interruptions.filter(isAwaited)) if (meetingId) noteStart(this.#parts.userId, meetingId)
      for (const { meetingId } of interruptions.filter(isAwaited)) {
        const next = interruptionOf(meetingId, now)
        if (!meetingId || (next && isAwaited(next))) continue
        if (next || now.meetingId !== meetingId) noteEnd(meetingId)
        // While kept words wait to be written down, their recording needs the session, and ends it.
        if (!next) detach(endLeftSession(meetingId, this.#parts.userId), 'end the session of an interrupted recording')
      }
    })
  }

  #resume(resumption: RecordingResumption): void {
    const { meetingId, wasMute } = resumption
    // What was said while only the connection was lacking is kept.
    const isWhole = !wasMute && interruptionOf(meetingId)?.waitsFor === 'connection'
    resumeByItself({
      ...resumption,
      ...this.#parts,
      onResumed: () => !isWhole && showRecordingGoesOn()
    })
  }

  #onRealtimeTranscript(event: RecordingTranscriptEvent): void {
    const { origin } = event
    // What an earlier recording has left is saved, but is no part of the running one.
    const isOfThisOne = !origin || origin.windowId === store().currentWindowId
    // Without a window the transcript would take one that comes again for another.
    const isRepeated = !event.window && origin && isUnsaved(origin)
    if (isOfThisOne && !isRepeated) {
      mergeIntoLiveTranscript(event)
      // Words come several times a second, and each question is two more messages between the processes.
      if (!transcriptionDiagnostics.isCapturing && Date.now() - this.#diagnosticsAskedAt >= DIAGNOSTICS_INTERVAL_MS)
        this.#refreshMainDiagnostics()
    }
    if (origin) this.#saver.save({ ...event, origin })
  }

  #pollDiagnostics(): () => void {
    this.#refreshMainDiagnostics()
    const timer = setInterval(() => {
      // A start that the page only expects would count as a capture of its own.
      if (!transcriptionDiagnostics.isCapturing) return
      this.#refreshMainDiagnostics()
      this.#saver.publishAttachAndPersistence()
    }, DIAGNOSTICS_INTERVAL_MS)
    return () => clearInterval(timer)
  }

  #refreshMainDiagnostics(): void {
    this.#diagnosticsAskedAt = Date.now()
    const generation = nextDiagnosticsApplyGeneration()
    window.desktopBridge.recording
      .getDiagnostics()
      .then((snapshot) => applyRecordingDiagnosticsSnapshot(snapshot, generation))
      .catch((error: unknown) => {
        if (!this.#hasDiagnosticsFailed) console.warn('[diagnostics] getDiagnostics failed:', error)
        this.#hasDiagnosticsFailed = true
      })
  }
}

function mergeIntoLiveTranscript(event: RecordingTranscriptEvent): void {
  const { segment, isPartial, window } = event
  const heldInterim = window ? store().liveInterims[laneKeyOf(window)] : undefined
  const isAccepted = store().addTranscriptSegment(segment, isPartial, window)
  // Here and not in the widget: a widget that was away would keep half a sentence and lack those that are not saved yet.
  const { meetingId } = store()
  if (isAccepted && meetingId) appendEntry(meetingId, event)
  // A final that comes once more says nothing about the stream.
  if (isPartial || isAccepted) store().setReconnecting(false)
  if (isPartial && isAccepted) transcriptionDiagnostics.recordInterimPresented()
  transcriptionDiagnostics.recordIngest({
    streamId: window?.streamId ?? 'legacy',
    sequence: window?.windowSequence ?? 0,
    isFinal: !isPartial,
    kind: isPartial ? 'interim_updated' : 'final_accepted',
    delayed: !isPartial && Boolean(window && isDelayedFinal(heldInterim, window))
  })
}

/** No final follows a half-said line when its recording is over. Answers with the way to stop watching. */
function dropPendingLinesAtEnd(): () => void {
  return useRecordingStore.subscribe((now, before) => {
    const goesOn = isRecordingLive(now) && now.meetingId === before.meetingId
    if (before.meetingId && !goesOn) clearPendingEntries(before.meetingId)
  })
}

/** The recording was stopped elsewhere, as on the nub or by the call's end. Until its last words are here, no page may say that it runs. */
function showEnding(windowId: string | null): Promise<void> {
  const hasEnded = () => store().currentWindowId !== windowId || !isNativeCaptureActive(store())
  return runAsEnding(() => until(useRecordingStore, hasEnded), store().meetingId)
}

function onRecordingReconnecting({ attempt, maxAttempts }: { attempt: number; maxAttempts: number }): void {
  const { recordingMode: mode, meetingId, setReconnecting } = store()
  transcriptionDiagnostics.recordRetry()
  setReconnecting(true)
  trackRecordingReconnecting({ mode, meeting_id: meetingId, attempt, max_attempts: maxAttempts })
  if (attempt === 1) showTranscriptGap()
}

function onError({ type, message, windowId }: RecordingErrorEvent): void {
  // A recording that never began is not the page's yet.
  if (windowId && windowId !== store().currentWindowId) return
  console.error('Recording IPC error:', message)
  transcriptionDiagnostics.recordError({ code: type, retryable: false })
  const { recordingMode: mode, meetingId, setFailed } = store()
  setFailed(message, 'ipc')
  const failure = { stage: FAILURE_STAGES[type], mode, meeting_id: meetingId, error_message: message }
  trackRecordingFailed(failure, captureRecordingTelemetryHandleForWindow(windowId))
  // A failed start is told where the button was pressed.
  if (type !== 'recording-start-failed') showMissingWords(message)
}

function isOfAnotherRecording(windowId: string | null | undefined): boolean {
  const { currentWindowId } = store()
  return Boolean(windowId && currentWindowId && windowId !== currentWindowId)
}
