import { join } from 'node:path'
import { app } from '#native/shell/app.ts'
import type {
  GatewayLanguagePreference,
  RealtimeTranscriptEvent,
  TranscriptionPath,
  TranscriptPersisted
} from '#packages/transcription-protocol/index.ts'
import type { RecordingDiagnosticsSnapshot } from '#shared/recording/recording-diagnostics.ts'
import {
  NO_RECORDING,
  type RecordingAutoStopReason,
  type RecordingStartRequest,
  type RecordingState,
  START_WITHDRAWN_MESSAGE
} from '#shared/recording/recording-state.ts'
import { detach } from '../core/detach.ts'
import { addRecordingBreadcrumb, captureException, setRecordingTags } from '../core/errors/error-reporting.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { network } from '../core/network/network.ts'
import { preferencesService } from '../core/preferences/preferences-service.ts'
import { AUTH_EVENTS, authEmitter } from '../core/session/auth-events.ts'
import { endBeforeSignOut } from '../core/session/sign-out.ts'
import { getIdentity } from '../core/session/stored-session.ts'
import { withinLimit } from '../core/within-limit.ts'
import { resolveScheduledMeetingEnd } from '../meetings/calendar/find-calendar-event.ts'
import { calls } from '../meetings/call/calls.ts'
import { RecordedCall } from '../meetings/call/recorded-call.ts'
import { speakerIdentification } from '../speakers/speaker-identification.ts'
import { createRecordingProvider } from '../transcription/create-recording-provider.ts'
import { PROVIDER_EVENTS } from '../transcription/provider-events.ts'
import { datedUntil, noteDated } from './dated-ahead.ts'
import { getEchoCancellationWishes } from './echo-cancellation-wishes.ts'
import { RECORDING_SERVICE_EVENTS, RecordingBroadcaster } from './recording-broadcaster.ts'
import { log } from './recording-log.ts'
import { AUDIO_ACTIVITY_LEVEL } from './recording-watch.ts'
import type { Recording, RecordingStart } from './recording.ts'
import { Recordings, type RecordingsParts } from './recordings.ts'
import { joinRequest, SessionIdentity } from './session-identity.ts'
import { UnsavedSpeech } from './unsaved-speech.ts'
import { Writing } from './writing.ts'

/** So long a sign-out waits for the page to save the last sentences. */
const SAVING_LIMIT_MS = 5000

/**
 * The backend dates a sentence from the opening of its session, and none before. When all was said before that, and the first words are
 * older than this, all are dated so much later, and keep their distances.
 */
const LONGEST_SESSION_START_MS = 10_000

export interface RecordingServiceParts extends Pick<RecordingsParts, 'provider' | 'calls' | 'account' | 'readEchoCancellationWishes'> {
  unsavedSpeech: UnsavedSpeech
  readSpeakerNamingPreference: () => boolean
  readQuietWarningPreference: () => boolean
  /** The end of a meeting's calendar event in milliseconds since the epoch, if it has one. */
  scheduledEndResolver: (meetingId: string) => Promise<number | undefined>
}

/**
 * Owns the one recording that the app may run: starts and stops it, ends it when the meeting is over, and tells the main window's
 * page and the listeners in the main process what happens.
 */
export class RecordingService extends RecordingBroadcaster {
  readonly #parts: RecordingServiceParts
  /** All but starts and stops is told to them directly. */
  readonly recordings: Recordings
  readonly #sessions: SessionIdentity

  constructor(parts: RecordingServiceParts) {
    super()
    this.#parts = parts
    this.recordings = new Recordings({
      ...parts,
      page: this.delivery,
      write: (recording, request, signal) => this.#write(recording, request, signal),
      onHeard: () => this.emitToAll(RECORDING_SERVICE_EVENTS.HEARD),
      onWriting: (writing) => this.#onWriting(writing),
      finish: (writing) => this.#finish(writing),
      onWritten: (writing, end) => this.#onWritten(writing, end)
    })
    const { provider } = parts
    this.#sessions = new SessionIdentity({
      ...parts,
      recordings: this.recordings,
      transcriptPositionMs: () => provider.transcriptPositionMs()
    })
    this.#setupProviderListeners()
  }

  /** Follows who is signed in, and looks whether the microphone may be used. */
  async initialize(): Promise<void> {
    this.recordings.restore()
    this.#accountChanged()
    for (const event of Object.values(AUTH_EVENTS)) authEmitter.on(event, () => this.#accountChanged())
    network.on('back', () => this.recordings.networkBack())
    endBeforeSignOut('stop the recording', (hasExpired) => this.#stopBeforeSignOut(hasExpired), {
      isUnderWay: () => (this.recordings.writing ?? this.recordings.heard) !== undefined,
      afterExpiry: 'Your recording then goes on by itself.'
    })
    const { provider } = this.#parts
    await provider.initialize()
    log.info('Recording service initialized with provider: %s', provider.name)
  }

  /**
   * Resolves when it records, which is at once when this meeting is being recorded already. While an earlier recording is being
   * stopped, the new one waits for its end. It fails when it is stopped before it records: then it has written down what was said.
   */
  async startMeetingRecording(request: RecordingStartRequest): Promise<void> {
    const { starting, running } = this.recordings
    if (starting?.start) {
      joinStart(starting.start.request, request)
      return await starting.start.outcome
    }
    if (running && this.#parts.provider.isRecordingActive()) return this.#joinRecording(running, request)

    const { meetingId, mode, meetingTitle = null } = request
    const pressed = this.recordings.findToStart(meetingId)
    // Its call may have ended, or the user has pressed otherwise, since the page sent this.
    if (!pressed && meetingId !== null) throw new Error(START_WITHDRAWN_MESSAGE)
    const sessionId = this.#sessions.takeNext(request.sessionId)
    // A start that no press has announced is one itself.
    const recording = pressed ?? this.recordings.press({ meetingId, meetingTitle, mode })
    // An earlier one may still have to end, and its session has begun now.
    await this.recordings.start(recording, { ...request, sessionId, sessionBeganAt: Date.now() })
  }

  /**
   * Ends the recording of this meeting, or the one that has the microphone, whether it runs, starts or waits. What was said and is not
   * written down by then is kept. It never fails: what goes wrong comes as an event. The button can have been pressed long ago.
   */
  async stopRecording(meetingId?: string, pressedAt?: number): Promise<void> {
    const isWritten = this.recordings.writing !== undefined
    const stopped = this.recordings.stop(meetingId, pressedAt)
    if (!isWritten) this.broadcast('recording:ended', { windowId: null })
    await stopped
  }

  /** Ends the recording of a session that the backend has ended. Answers false when that session is not being recorded. */
  async stopExpiredSession(sessionId: string): Promise<boolean> {
    if (this.recordings.running?.localSessionId !== sessionId) return false
    await this.handleAutoStop('session_expired')
    return true
  }

  /** Ends the running recording, if there is one, for a reason of the app's own. */
  async handleAutoStop(reason: RecordingAutoStopReason): Promise<void> {
    const { written, running } = this.recordings
    if (!written || !running) return
    const { meetingId, windowId } = running.details
    log.warn('Auto-stopping recording (reason=%s, meetingId=%s)', reason, meetingId)
    addRecordingBreadcrumb({ message: `auto_stop_${reason}`, data: { meeting_id: meetingId, window_id: windowId } })
    await this.recordings.endByItself(written, reason)
  }

  replaceLostSession(lostSessionId: string, sessionId: string): number | undefined {
    return this.#sessions.replaceLost(lostSessionId, sessionId)
  }

  noteLocalSessionId(sessionId: string | null): void {
    this.#sessions.note(sessionId)
  }

  getState(): RecordingState {
    const { writing, heard } = this.recordings
    const speech = this.#sessions.speechToSave
    if (writing && speech) return writing.state
    const noRecording = { ...NO_RECORDING, isInterrupted: heard?.need !== undefined }
    if (!speech || (speech.sentences.length === 0 && !this.delivery.isHolding)) return noRecording
    // The page needs to know them to save the last sentences, and to end the session when it hears of the end.
    return { ...noRecording, recordingMode: speech.recordingMode, sessionId: speech.sessionId }
  }

  /** How far a meeting's recording is, in whole milliseconds of its session, as the backend counts; undefined unless it is recorded. */
  transcriptPositionMsForMeeting(meetingId: string): number | undefined {
    const { writing } = this.recordings
    if (writing?.details.meetingId !== meetingId) return undefined
    return Math.max(0, this.#parts.provider.transcriptPositionMs() - writing.speech.sessionBeganMs)
  }

  /** The backend has this sentence. */
  noteTranscriptPersisted(persisted: TranscriptPersisted): void {
    this.#parts.provider.notePersistedFinal(persisted)
    this.#parts.unsavedSpeech.noteSaved(persisted.window, this.#parts.account())
  }

  setTranscriptionPath(path: TranscriptionPath | null): void {
    this.#parts.provider.setTranscriptionPath(path)
  }

  setGatewayLanguagePreference(preference: GatewayLanguagePreference | null): void {
    this.#parts.provider.setGatewayLanguagePreference(preference)
  }

  /** The user doesn't want to hear of silence any more. */
  clearQuietWarning(): void {
    this.recordings.running?.handleQuietStateChanged(false)
  }

  /** Notices offer to extend a recording, though none needs it. */
  extendRecording(): void {}

  /** The page hears recording events from now on, and gets whatever its user's recordings have left unsaved. */
  markRendererReady(): void {
    this.delivery.flushPendingRendererEvents(this.#parts.unsavedSpeech.allOf(this.#parts.account()))
    const { writing } = this.recordings
    // A recording that only ends must not look as if it ran: the microphone may be open for the next.
    if (writing?.lastWords) this.#tellOfEnding(writing)
    this.recordings.pageReady()
  }

  diagnosticsSnapshot(): RecordingDiagnosticsSnapshot {
    return { ...this.#parts.provider.diagnosticsSnapshot(), ...this.delivery.rendererDeliverySnapshot() }
  }

  /** Ends everything at once, for the end of the app. What was said and not written down or saved comes back with the next start. */
  async cleanup(): Promise<void> {
    this.emitToAll(RECORDING_SERVICE_EVENTS.CLEANUP)
    this.recordings.isClosed = true
    this.recordings.writing?.close()
    // With its last breath it brings what is half said, which still belongs to the recording.
    await this.#parts.provider.cleanup()
    this.recordings.close()
    this.#parts.unsavedSpeech.writeAgain()
    this.removeAllListeners()
    log.info('Cleaned up')
  }

  async #write(recording: Recording, request: RecordingStart, signal: AbortSignal): Promise<Writing> {
    const { provider, readSpeakerNamingPreference } = this.#parts
    const { meetingId, keyterms, sessionId = null } = request
    log.info('Starting recording with %d transcription keyterms', keyterms?.length ?? 0)
    let started: { windowId: string; heardSince: number } | undefined
    try {
      const identifySpeakersByName = readSpeakerNamingPreference()
      // Of one that is over there is nobody left to see.
      if (!recording.end) speakerIdentification.beginRecording({ identifySpeakersByName, meetingId, recordingSessionId: sessionId })
      started = await provider.startRecording({ keyterms, log: recording.sound, hearing: recording.hearing }, signal)
      return this.#open(recording, started, request)
    } catch (error) {
      speakerIdentification.endRecording()
      // What records already must not go on without anybody who could stop it.
      if (started) await provider.stopRecording(started)
      if (signal.aborted) throw error
      log.error('Failed to start recording:', error)
      // A recording that waits is tried again, and whoever has pressed "Resume" hears of the failure from the page.
      if (!recording.need)
        this.broadcast('recording:error', { type: 'recording-start-failed', message: messageOf(error, 'Failed to start recording') })
      throw error
    }
  }

  #open(
    recording: Recording,
    { windowId, heardSince }: { windowId: string; heardSince: number },
    { meetingId, mode, meetingTitle, sessionId, sessionBeganAt: askedAt }: RecordingStart
  ): Writing {
    const { calls, unsavedSpeech, readQuietWarningPreference } = this.#parts
    const { session: known, account } = recording.facts
    const startedAt = Math.max(heardSince, recording.pressedAt)
    const details = { windowId, meetingId, meetingTitle: meetingTitle ?? null, recordingMode: mode, startedAt }
    const session = known?.id === sessionId ? known : undefined
    const sessionBeganAt = session?.beganAt ?? askedAt
    const isLate = recording.end !== undefined && sessionBeganAt - heardSince > LONGEST_SESSION_START_MS
    const datedFrom = Math.max(isLate ? sessionBeganAt : heardSince, datedUntil(meetingId), session?.until ?? 0)
    const sessionBeganMs = sessionBeganAt - datedFrom
    const speech = unsavedSpeech.begin({ ...details, account, sessionId: sessionId ?? null, sessionBeganMs })
    speech.heardCount = session?.sentenceCount ?? 0
    return new Writing({ ...details, datedFrom }, speech, {
      isOver: recording.end !== undefined,
      call: recording.call ?? new RecordedCall(calls),
      readQuietWarningPreference,
      tell: (channel, data) => this.broadcast(channel, data),
      onAutoStop: (reason) => detach(this.handleAutoStop(reason), 'stop the recording by itself'),
      isBehind: () => recording.sound.isBehind
    })
  }

  #onWriting(writing: Writing): void {
    const { localSessionId: sessionId, details, isOver } = writing
    const { windowId, meetingId, recordingMode } = details
    this.#sessions.forgetEarlier()
    if (sessionId) speakerIdentification.bindRecordingSession(sessionId)
    setRecordingTags({ recordingMode })
    if (recordingMode === 'calendar_event' && meetingId)
      detach(writing.resolveScheduledEnd(this.#parts.scheduledEndResolver(meetingId)), 'follow the calendar')
    this.delivery.beginRecording()
    this.broadcast('recording:started', { ...details, sessionId, isOver })
    log.info('Recording started for window:', windowId, 'meetingId:', meetingId, 'mode:', recordingMode)
  }

  async #finish(writing: Writing): Promise<void> {
    writing.close()
    this.#sessions.retire(writing)
    this.#tellOfEnding(writing)
    try {
      await this.#parts.provider.stopRecording(writing.details)
    } catch (error) {
      log.error('Failed to stop recording:', error)
      captureException(error, { tags: { recording_phase: 'stop' } })
      writing.stopFailure = messageOf(error, 'Failed to stop recording')
    }
  }

  #tellOfEnding({ details: { windowId, meetingId }, isOver }: Writing): void {
    const isEnd = this.recordings.written?.end !== undefined && !isOver
    this.broadcast('recording:ending', { windowId, endedMeetingId: isEnd ? meetingId : null })
  }

  #onWritten(writing: Writing, end: Recording['end']): void {
    const { stopFailure: message, reference, isOver } = writing
    const { windowId } = reference
    writing.close()
    speakerIdentification.endRecording()
    this.#sessions.retire(writing)
    if (end && end !== 'stop') this.broadcast('recording:auto-stopped', { reason: end, ...reference, isOver })
    else if (message) this.broadcast('recording:error', { type: 'recording-stop-failed', message, windowId })
    else this.broadcast('recording:ended', { windowId })
  }

  /** The last sentences are saved while their user is still signed in. */
  async #stopBeforeSignOut(hasExpired: boolean): Promise<void> {
    const { writing } = this.recordings
    await (hasExpired ? this.recordings.interruptForSignIn() : this.recordings.stop())
    if (writing?.localSessionId) await withinLimit(SAVING_LIMIT_MS, this.#parts.unsavedSpeech.whenSaved(writing.speech))
  }

  #joinRecording(running: Writing, { meetingId, mode, sessionId }: RecordingStartRequest): void {
    const { details } = running
    if (meetingId !== details.meetingId || mode !== details.recordingMode) throw new Error('Another recording is already active')
    log.info('Ignoring duplicate start request — already recording window: %s', details.windowId)
    if (sessionId) this.#sessions.join(running, sessionId, 'The active recording is bound to a different session')
  }

  #accountChanged(): void {
    this.delivery.forgetUser()
    this.recordings.accountChanged()
    this.#sessions.findUnsaved()
  }

  /** The next page sets its own wishes, and learns of an earlier recording that has still to be saved. */
  protected override pageGone(): void {
    const { provider } = this.#parts
    this.recordings.pageGone()
    provider.setTranscriptionPath(null)
    provider.setGatewayLanguagePreference(null)
    // What is held belongs to the recording that has ended last.
    if (!this.delivery.isHolding) this.#sessions.findUnsaved()
  }

  #setupProviderListeners(): void {
    const { provider } = this.#parts
    provider.on(PROVIDER_EVENTS.PERMISSIONS_GRANTED, () => this.broadcast('recording:permissions-granted', {}))
    provider.on(PROVIDER_EVENTS.PERMISSIONS_MISSING, () => this.broadcast('recording:permissions-missing', {}))
    provider.on(PROVIDER_EVENTS.RECORDING_ENDED, (event) => {
      if (this.recordings.writing) this.recordings.breakOff(event.lacked)
      // A recording may end before its start was done, too.
      else this.broadcast('recording:ended', { windowId: event.windowId })
    })
    provider.on(PROVIDER_EVENTS.REALTIME_TRANSCRIPT, (event) => this.#noteTranscript(event))
    let isSilenceTold = false
    provider.on(PROVIDER_EVENTS.AUDIO_LEVEL, (levels) => {
      this.recordings.noteAudioLevel(levels.level)
      this.recordings.running?.noteAudioLevel(levels.level)
      // Silence is told until the page has heard it once. The user listens for most of a call, and each reading would wake the page.
      const isSilent = levels.level < AUDIO_ACTIVITY_LEVEL
      if (!isSilent || !isSilenceTold) isSilenceTold = this.broadcastEphemeral('recording:audio-level', levels) && isSilent
    })
    provider.on(PROVIDER_EVENTS.ERROR, (event) => {
      const account = this.#parts.account()
      const { writing } = this.recordings
      // What the gateway refuses of an earlier recording is kept and tried again.
      if (writing?.isOver && event.type === 'gateway-stream-failed') return
      // After an expired sign-in a recording can still be ending when somebody else is there, who has lost nothing.
      if (!account || account === (writing?.speech.account ?? account)) this.broadcast('recording:error', event)
    })
    provider.on(PROVIDER_EVENTS.SPEAKER_UNAVAILABLE, (event) => this.broadcast('recording:speaker-unavailable', event))
    provider.on(PROVIDER_EVENTS.SPEAKER_RECOVERED, (event) => this.broadcast('recording:speaker-recovered', event))
    provider.on(PROVIDER_EVENTS.RECONNECTING, (event) => {
      const { attempt, maxAttempts } = event
      log.info('Provider reconnecting: attempt %d/%d', attempt, maxAttempts)
      addRecordingBreadcrumb({ message: 'reconnect_attempt', level: 'warning', data: { attempt, max_attempts: maxAttempts } })
      this.recordings.running?.noteConnection(false)
      this.broadcast('recording:reconnecting', event)
    })
    provider.on(PROVIDER_EVENTS.RECONNECTED, (event) => {
      this.recordings.running?.noteConnection(true)
      // A microphone that was gone meanwhile may be back, too.
      this.broadcast('recording:interruption', [])
      this.broadcast('recording:reconnected', event)
    })
    provider.on(PROVIDER_EVENTS.RECONNECT_FAILED, ({ windowId, lacked }) => {
      const { meetingId = null, meetingTitle = null } = this.recordings.writing?.details ?? {}
      log.warn('Provider reconnect failed for window: %s (meetingId=%s)', windowId, meetingId)
      this.broadcast('recording:reconnect-failed', { windowId, meetingId, meetingTitle, lacked })
      const isMute = lacked === 'microphone'
      this.broadcast('recording:interruption', isMute ? [{ meetingId, meetingTitle, waitsFor: lacked, recorded: 'text' }] : [])
    })
  }

  #noteTranscript(event: RealtimeTranscriptEvent): void {
    const { writing } = this.recordings
    const kept = writing && !event.isPartial && this.#parts.unsavedSpeech.add(writing.speech, event)
    writing?.noteTranscript(event)
    if (kept) {
      this.recordings.noteSession()
      noteDated(writing.details.meetingId, writing.details.datedFrom + event.segment.endTime)
    }
    if (!writing || this.#sessions.speechToSave) this.broadcast('recording:realtime-transcript', kept || event)
  }
}

/** A request for the very recording that is starting may bring the session that it lacks. */
function joinStart(pending: RecordingStartRequest, { meetingId, mode, sessionId }: RecordingStartRequest): void {
  if (meetingId !== pending.meetingId || mode !== pending.mode) throw new Error('Another recording is already starting')
  if (sessionId) joinRequest(pending, sessionId, 'Another recording session is already starting')
}

function signedInAccount(): string {
  const identity = getIdentity()
  return identity ? `${identity.userId}/${identity.orgId}` : ''
}

export const recordingService = new RecordingService({
  provider: createRecordingProvider(),
  calls,
  unsavedSpeech: new UnsavedSpeech(() => join(app.getPath('userData'), 'unsaved-speech')),
  readSpeakerNamingPreference: () => preferencesService.getNotificationPreferences().identifySpeakersByName,
  readQuietWarningPreference: () => preferencesService.getNotificationPreferences().quietRecordingWarning,
  readEchoCancellationWishes: getEchoCancellationWishes,
  account: signedInAccount,
  scheduledEndResolver: resolveScheduledMeetingEnd
})
