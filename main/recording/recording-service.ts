import type { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { app } from '#native/shell/app.ts'
import type {
  GatewayLanguagePreference,
  RealtimeTranscriptEvent,
  TranscriptionPath,
  TranscriptPersisted
} from '#packages/transcription-protocol/index.ts'
import type { RecordingDiagnosticsSnapshot } from '#shared/recording/recording-diagnostics.ts'
import type { FailedRecordingStart, RecordingNeed, WantedRecording } from '#shared/recording/recording-events.ts'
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
import { preferencesService } from '../core/preferences/preferences-service.ts'
import { AUTH_EVENTS, authEmitter } from '../core/session/auth-events.ts'
import { endBeforeSignOut } from '../core/session/sign-out.ts'
import { getIdentity } from '../core/session/stored-session.ts'
import { withinLimit } from '../core/within-limit.ts'
import { resolveScheduledMeetingEnd } from '../meetings/calendar/find-calendar-event.ts'
import { meetingDetectionService } from '../meetings/detection/meeting-detection-service.ts'
import { speakerIdentification } from '../speakers/speaker-identification.ts'
import { createRecordingProvider } from '../transcription/create-recording-provider.ts'
import type { GatewayRecordingProvider } from '../transcription/gateway-recording-provider.ts'
import type { EchoCancellationWishes, Hearing } from '../transcription/hearing.ts'
import { PROVIDER_EVENTS, type ProviderEvents } from '../transcription/provider-events.ts'
import { ActiveRecording } from './active-recording.ts'
import { type AwaitedRecording, isOfMeeting } from './awaited-recording.ts'
import { AwaitedRecordings } from './awaited-recordings.ts'
import { getEchoCancellationWishes } from './echo-cancellation-wishes.ts'
import { RECORDING_SERVICE_EVENTS, RecordingBroadcaster } from './recording-broadcaster.ts'
import { log } from './recording-log.ts'
import { RecordingTurns } from './recording-turns.ts'
import { AUDIO_ACTIVITY_LEVEL, type MeetingDetection } from './recording-watch.ts'
import { joinRequest, SessionIdentity } from './session-identity.ts'
import { UnsavedSpeech } from './unsaved-speech.ts'

/** So long a sign-out waits for the page to save the last sentences. */
const SAVING_LIMIT_MS = 5000

/**
 * The backend dates a sentence from the opening of its session, and none before. When all was said before that, and the first words are
 * older than this, all are dated so much later, and keep their distances.
 */
const LONGEST_SESSION_START_MS = 10_000

/** The provider, or one that plays it in a test. */
export type RecordingProvider = EventEmitter<ProviderEvents> &
  Omit<GatewayRecordingProvider, keyof EventEmitter | 'capabilities' | 'coverageSnapshot' | 'identityForStream'>

export interface RecordingServiceParts {
  provider: RecordingProvider
  detection: MeetingDetection
  unsavedSpeech: UnsavedSpeech
  readSpeakerNamingPreference: () => boolean
  readQuietWarningPreference: () => boolean
  readEchoCancellationWishes: () => EchoCancellationWishes
  /** Who is signed in; empty when nobody is. */
  account: () => string
  /** The end of a meeting's calendar event in milliseconds since the epoch, if it has one. */
  scheduledEndResolver: (meetingId: string) => Promise<number | undefined>
}

/** The page asks as soon as it has the session, but an earlier recording may still have to end. */
interface RecordingStart extends RecordingStartRequest {
  sessionBeganAt: number
  /** What the user wanted, unless nobody was asked. */
  awaited: AwaitedRecording | undefined
}

/**
 * Owns the one recording that the app may run: starts and stops it, ends it when the meeting is over, and tells the main window's
 * page and the listeners in the main process what happens.
 */
export class RecordingService extends RecordingBroadcaster {
  readonly #parts: RecordingServiceParts
  readonly #turns = new RecordingTurns<RecordingStart, ActiveRecording>({
    begin: (request, signal) => this.#doStartRecording(request, signal),
    began: (recording) => this.#began(recording),
    end: (recording) => this.#end(recording),
    ended: (recording) => this.#ended(recording)
  })
  readonly #sessions: SessionIdentity
  readonly #awaited: AwaitedRecordings
  /** When the last sentence of each meeting ends, as the backend dates it. That can be later than now. */
  readonly #datedUntil = new Map<string | null, number>()

  constructor(parts: RecordingServiceParts) {
    super()
    this.#parts = parts
    const { detection, account, provider, unsavedSpeech } = parts
    this.#sessions = new SessionIdentity({
      turns: this.#turns,
      unsavedSpeech,
      account,
      transcriptPositionMs: () => provider.transcriptPositionMs()
    })
    this.#awaited = new AwaitedRecordings({
      detection,
      account,
      page: this.delivery,
      hasMicrophone: () => provider.hasMicrophone(),
      findNeed: () => provider.findNeed(),
      hear: (earlier) => (this.#turns.running ? undefined : this.#hear(earlier?.log)),
      isRecording: () => this.#turns.recording !== undefined,
      isStarting: () => this.#turns.pendingStart !== undefined
    })
    this.#setupProviderListeners()
  }

  /** Follows who is signed in, and looks whether the microphone may be used. */
  async initialize(): Promise<void> {
    this.#accountChanged()
    for (const event of Object.values(AUTH_EVENTS)) authEmitter.on(event, () => this.#accountChanged())
    endBeforeSignOut('stop the recording', (hasExpired) => this.#stopBeforeSignOut(hasExpired), {
      isUnderWay: () => this.#turns.recording !== undefined || this.#awaited.wanted !== undefined,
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
    const { pendingStart, running } = this.#turns
    if (pendingStart) {
      joinStart(pendingStart.request, request)
      return await pendingStart.outcome
    }
    if (running && this.#parts.provider.isRecordingActive()) return this.#joinRecording(running, request)
    // One that broke off may still be waiting for its last sentences.
    if (running) detach(this.#turns.stop(), 'end a recording that broke off')

    const awaited = this.#awaited.mayStart(request.meetingId)
    // Its call may have ended, or the user has pressed otherwise, since the page sent this.
    if (!awaited && request.meetingId !== null) throw new Error(START_WITHDRAWN_MESSAGE)
    // The microphone may be back, and opening it is the surest way to know.
    if (awaited?.waitsFor) awaited.waitsFor = 'connection'
    this.#awaited.update()
    const sessionId = this.#sessions.takeNext(request.sessionId)
    await this.#turns.start({ ...request, sessionId, sessionBeganAt: Date.now(), awaited })
    if (!awaited?.end) return
    await this.#turns.whenEnded()
    throw new Error(START_WITHDRAWN_MESSAGE)
  }

  /** The user wants this recording, and the page still has to prepare it. */
  hearAhead(recording: WantedRecording): void {
    const { running } = this.#turns
    // It may have begun just when this was pressed, so that the page could not stop it.
    if (running && !running.isOf(recording.meetingId)) detach(this.stopRecording(running.details.meetingId ?? undefined), 'make way')
    this.#awaited.press(recording)
    const awaited = this.#turns.pendingStart?.request.awaited
    if (awaited && awaited !== this.#awaited.wanted) detach(this.#turns.stop(), 'make way for another recording')
  }

  meetingMade(noteId: string, meetingId: string): void {
    this.#awaited.meetingMade(noteId, meetingId)
  }

  /** Nobody wants this recording any more, nor what was said for it. */
  discard(meetingId: string): void {
    const unwanted = this.#awaited.find(meetingId)
    if (unwanted) this.#awaited.discard(unwanted)
    const awaited = this.#turns.pendingStart?.request.awaited
    if (awaited && !this.#awaited.has(awaited)) detach(this.#turns.stop(), 'give up a start that nobody wants')
  }

  /** Has a start that failed tried again by itself, at the latest when what it lacked is back. Answers false when the user has to see to it. */
  async startLater({ meetingId, lacked: known }: FailedRecordingStart): Promise<boolean> {
    if (known === 'meeting') return this.#awaited.wait(meetingId, known)
    const isTaken = () => this.#turns.running !== undefined || this.#turns.pendingStart !== undefined
    const start = this.#awaited.find(meetingId)
    // What it lacked may be back since, and it is going to be tried again.
    const reason = known ?? start?.waitsFor
    const need = this.#parts.account() === '' ? 'sign-in' : (reason ?? (isTaken() ? null : await this.#findNeed()))
    // It lacks nothing any more, unless the microphone itself has failed.
    const lacked = need === undefined && start?.hearing?.isOpen ? 'connection' : need
    if (!lacked || isTaken()) return false
    return this.#awaited.wait(meetingId, lacked)
  }

  /**
   * Ends the recording of this meeting, or the one that has the microphone, whether it runs, starts or waits. What was said and is not
   * written down by then is kept. It never fails: what goes wrong comes as an event.
   */
  async stopRecording(meetingId?: string): Promise<void> {
    const { recording, running, pendingStart: start } = this.#turns
    const { wanted } = this.#awaited
    const isWanted = wanted && (meetingId === undefined || isOfMeeting(wanted, meetingId))
    const isRecorded = recording && (meetingId === undefined || recording.isOf(meetingId))
    if (isWanted) this.#awaited.stop()
    // An expired sign-in may be ending it already, after which it would go on by itself.
    if (isRecorded) recording.lacked = undefined
    if (!recording) this.broadcast('recording:ended', { windowId: null })
    if ((isRecorded && running) || (start && !this.#awaited.has(start.request.awaited))) return await this.#turns.stop()
    // A start goes on to write down what was said for it.
    if (isWanted && start?.request.awaited === wanted) await start.outcome.catch(() => undefined)
    else if (!isRecorded) return
    await this.#turns.whenEnded()
  }

  /** Ends the recording of a session that the backend has ended. Answers false when that session is not being recorded. */
  async stopExpiredSession(sessionId: string): Promise<boolean> {
    if (this.#turns.running?.localSessionId !== sessionId) return false
    await this.handleAutoStop('session_expired')
    return true
  }

  /** Ends the running recording, if there is one, for a reason of the app's own. */
  async handleAutoStop(reason: RecordingAutoStopReason): Promise<void> {
    const { running } = this.#turns
    if (!running) return
    const { meetingId, windowId } = running.details
    log.warn('Auto-stopping recording (reason=%s, meetingId=%s)', reason, meetingId)
    addRecordingBreadcrumb({ message: `auto_stop_${reason}`, data: { meeting_id: meetingId, window_id: windowId } })
    running.autoStopReason = reason
    await this.#turns.stop()
  }

  replaceLostSession(lostSessionId: string, sessionId: string): number | undefined {
    return this.#sessions.replaceLost(lostSessionId, sessionId)
  }

  noteLocalSessionId(sessionId: string | null): void {
    this.#sessions.note(sessionId)
  }

  getState(): RecordingState {
    const { recording } = this.#turns
    const speech = this.#sessions.speechToSave
    if (recording && speech) return recording.state
    const noRecording = { ...NO_RECORDING, isInterrupted: this.#awaited.isWaiting, isHoldingSpeech: this.#awaited.hasWords }
    if (!speech || (speech.sentences.length === 0 && !this.delivery.isHolding)) return noRecording
    // The page needs to know them to save the last sentences, and to end the session when it hears of the end.
    return { ...noRecording, recordingMode: speech.recordingMode, sessionId: speech.sessionId }
  }

  /** How far a meeting's recording is, in whole milliseconds of its session, as the backend counts; undefined unless it is recorded. */
  transcriptPositionMsForMeeting(meetingId: string): number | undefined {
    const { recording } = this.#turns
    if (recording?.details.meetingId !== meetingId) return undefined
    return Math.max(0, this.#parts.provider.transcriptPositionMs() - recording.speech.sessionBeganMs)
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
    this.#turns.running?.handleQuietStateChanged(false)
  }

  /** Notices offer to extend a recording, though none needs it. */
  extendRecording(): void {}

  /** The page hears recording events from now on, and gets whatever its user's recordings have left unsaved. */
  markRendererReady(): void {
    this.delivery.flushPendingRendererEvents(this.#parts.unsavedSpeech.allOf(this.#parts.account()))
    const { recording, running } = this.#turns
    // One that only ends must not look as if it ran: the microphone may be open for the next.
    if (recording && !running) this.delivery.sendToRenderer('recording:ending', { windowId: recording.details.windowId })
    this.#awaited.pageReady()
  }

  diagnosticsSnapshot(): RecordingDiagnosticsSnapshot {
    return { ...this.#parts.provider.diagnosticsSnapshot(), ...this.delivery.rendererDeliverySnapshot() }
  }

  /** Gives up everything at once, for the end of the app. What was said and not saved comes back with the next start. */
  async cleanup(): Promise<void> {
    this.emitToAll(RECORDING_SERVICE_EVENTS.CLEANUP)
    this.#awaited.discardAll()
    this.#turns.recording?.close()
    // With its last breath it brings what is half said, which still belongs to the recording.
    const providerIsOver = this.#parts.provider.cleanup()
    this.#turns.close()
    await providerIsOver
    this.#parts.unsavedSpeech.writeAgain()
    this.removeAllListeners()
    log.info('Cleaned up')
  }

  #hear(log = this.#parts.provider.sounds.begin({})): Hearing {
    return this.#parts.provider.hear(this.#parts.readEchoCancellationWishes(), log)
  }

  async #findNeed(): Promise<RecordingNeed | null | undefined> {
    const { provider } = this.#parts
    return (await provider.hasMicrophone()) ? await provider.findNeed() : 'microphone'
  }

  async #doStartRecording(request: RecordingStart, signal: AbortSignal): Promise<ActiveRecording> {
    const { provider, readSpeakerNamingPreference } = this.#parts
    const { meetingId, keyterms, sessionId = null, awaited } = request
    const hearing = awaited?.hearing ?? this.#hear()
    log.info('Starting recording with %d transcription keyterms', keyterms?.length ?? 0)
    let started: { windowId: string; heardSince: number } | undefined
    try {
      const identifySpeakersByName = readSpeakerNamingPreference()
      speakerIdentification.beginRecording({ identifySpeakersByName, meetingId, recordingSessionId: sessionId })
      started = await provider.startRecording({ keyterms, log: hearing.log, hearing }, signal)
      return this.#open(started, request)
    } catch (error) {
      speakerIdentification.endRecording()
      if (hearing !== awaited?.hearing) hearing.close()
      // What records already must not go on without anybody who could stop it.
      if (started) await provider.stopRecording(started)
      if (signal.aborted) throw error
      log.error('Failed to start recording:', error)
      // One that waits is tried again, and whoever has pressed "Resume" hears of the failure from the page.
      if (!awaited?.waitsFor)
        this.broadcast('recording:error', { type: 'recording-start-failed', message: messageOf(error, 'Failed to start recording') })
      throw error
    }
  }

  #open(
    { windowId, heardSince: startedAt }: { windowId: string; heardSince: number },
    { meetingId, mode, meetingTitle, sessionId, sessionBeganAt: askedAt, awaited }: RecordingStart
  ): ActiveRecording {
    const { provider, detection, unsavedSpeech, readQuietWarningPreference, account } = this.#parts
    const recording = { windowId, meetingId, meetingTitle: meetingTitle ?? null, recordingMode: mode, startedAt }
    const session = awaited?.session?.id === sessionId ? awaited?.session : undefined
    const sessionBeganAt = session?.beganAt ?? askedAt
    const isLate = awaited?.end !== undefined && sessionBeganAt - startedAt > LONGEST_SESSION_START_MS
    const datedFrom = Math.max(isLate ? sessionBeganAt : startedAt, this.#datedUntil.get(meetingId) ?? 0)
    const sessionBeganMs = sessionBeganAt - datedFrom
    const speech = unsavedSpeech.begin({ ...recording, account: account(), sessionId: sessionId ?? null, sessionBeganMs })
    speech.heardCount = session?.sentenceCount ?? 0
    return new ActiveRecording({ ...recording, datedFrom }, speech, awaited, {
      detection,
      readQuietWarningPreference,
      tell: (channel, data) => this.broadcast(channel, data),
      onAutoStop: (reason) => detach(this.handleAutoStop(reason), 'stop the recording by itself'),
      hasMicrophone: () => provider.hasMicrophone()
    })
  }

  #began(recording: ActiveRecording): void {
    const { localSessionId: sessionId, details, awaited } = recording
    const { windowId, meetingId, recordingMode } = details
    this.#sessions.forgetEarlier()
    this.#awaited.began(awaited)
    if (sessionId) speakerIdentification.bindRecordingSession(sessionId)
    setRecordingTags({ recordingMode })
    if (recordingMode === 'calendar_event' && meetingId)
      detach(recording.resolveScheduledEnd(this.#parts.scheduledEndResolver(meetingId)), 'follow the calendar')
    this.delivery.beginRecording()
    this.broadcast('recording:started', { ...details, sessionId, isOver: awaited?.end !== undefined })
    log.info('Recording started for window:', windowId, 'meetingId:', meetingId, 'mode:', recordingMode)
    // It only had to write down what was said.
    if (awaited?.end === 'stop') detach(this.#turns.stop(), 'end a recording that is over')
    else if (awaited?.end) detach(this.handleAutoStop(awaited.end), 'end a recording that is over')
  }

  async #end(recording: ActiveRecording): Promise<void> {
    recording.close()
    this.#sessions.retire(recording)
    this.broadcast('recording:ending', { windowId: recording.details.windowId })
    try {
      await this.#parts.provider.stopRecording(recording.details)
    } catch (error) {
      log.error(recording.autoStopReason ? 'Failed to stop recording during auto-stop:' : 'Failed to stop recording:', error)
      captureException(error, { tags: { recording_phase: 'stop' } })
      recording.stopFailure = messageOf(error, 'Failed to stop recording')
    }
  }

  #ended(recording: ActiveRecording): void {
    const { autoStopReason, stopFailure, lacked, reference, awaited } = recording
    const { windowId } = reference
    recording.close()
    speakerIdentification.endRecording()
    this.#sessions.retire(recording)
    const isOver = awaited?.end !== undefined
    if (autoStopReason) this.broadcast('recording:auto-stopped', { reason: autoStopReason, ...reference, isOver })
    else if (stopFailure) this.broadcast('recording:error', { type: 'recording-stop-failed', message: stopFailure, windowId })
    else this.broadcast('recording:ended', { windowId })
    if (lacked === undefined) this.#awaited.keepRest(recording)
    else this.#awaited.goOn(recording, lacked)
    this.#awaited.look()
  }

  /** The last sentences are saved while their user is still signed in. */
  async #stopBeforeSignOut(hasExpired: boolean): Promise<void> {
    const { recording, running } = this.#turns
    if (!hasExpired) this.#awaited.discardAll()
    else if (running) running.lacked = 'sign-in'
    await this.#turns.stop()
    // What could not be written down in time.
    if (!hasExpired) this.#awaited.discardAll()
    if (recording?.localSessionId) await withinLimit(SAVING_LIMIT_MS, this.#parts.unsavedSpeech.whenSaved(recording.speech))
  }

  #joinRecording(running: ActiveRecording, { meetingId, mode, sessionId }: RecordingStartRequest): void {
    const { details } = running
    if (meetingId !== details.meetingId || mode !== details.recordingMode) throw new Error('Another recording is already active')
    log.info('Ignoring duplicate start request — already recording window: %s', details.windowId)
    if (sessionId) this.#sessions.join(running, sessionId, 'The active recording is bound to a different session')
  }

  #accountChanged(): void {
    this.delivery.forgetUser()
    this.#awaited.accountChanged()
    this.#sessions.findUnsaved()
  }

  /** The next page sets its own wishes, and learns of an earlier recording that has still to be saved. */
  protected override pageGone(): void {
    const { provider } = this.#parts
    this.#awaited.pageGone()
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
      const { running, recording } = this.#turns
      if (running) running.lacked = event.lacked ?? null
      this.#turns.endedByItself()
      // It may end before its start was done, too.
      if (!recording) this.broadcast('recording:ended', { windowId: event.windowId })
    })
    provider.on(PROVIDER_EVENTS.REALTIME_TRANSCRIPT, (event) => this.#noteTranscript(event))
    let isSilenceTold = false
    provider.on(PROVIDER_EVENTS.AUDIO_LEVEL, (levels) => {
      this.#awaited.noteAudioLevel(levels.level)
      this.#turns.running?.noteAudioLevel(levels.level)
      // Silence is told until the page has heard it once. The user listens for most of a call, and each reading would wake the page.
      const isSilent = levels.level < AUDIO_ACTIVITY_LEVEL
      if (!isSilent || !isSilenceTold) isSilenceTold = this.broadcastEphemeral('recording:audio-level', levels) && isSilent
    })
    provider.on(PROVIDER_EVENTS.ERROR, (event) => {
      const account = this.#parts.account()
      // After an expired sign-in a recording can still be ending when somebody else is there, who has lost nothing.
      if (!account || account === (this.#turns.recording?.speech.account ?? account)) this.broadcast('recording:error', event)
    })
    provider.on(PROVIDER_EVENTS.SPEAKER_UNAVAILABLE, (event) => this.broadcast('recording:speaker-unavailable', event))
    provider.on(PROVIDER_EVENTS.SPEAKER_RECOVERED, (event) => this.broadcast('recording:speaker-recovered', event))
    provider.on(PROVIDER_EVENTS.RECONNECTING, (event) => {
      const { attempt, maxAttempts } = event
      log.info('Provider reconnecting: attempt %d/%d', attempt, maxAttempts)
      addRecordingBreadcrumb({ message: 'reconnect_attempt', level: 'warning', data: { attempt, max_attempts: maxAttempts } })
      this.#turns.running?.noteConnection(false)
      this.broadcast('recording:reconnecting', event)
    })
    provider.on(PROVIDER_EVENTS.RECONNECTED, (event) => {
      this.#turns.running?.noteConnection(true)
      this.broadcast('recording:reconnected', event)
    })
    provider.on(PROVIDER_EVENTS.RECONNECT_FAILED, ({ windowId, lacked }) => {
      const { meetingId = null, meetingTitle = null } = this.#turns.recording?.details ?? {}
      log.warn('Provider reconnect failed for window: %s (meetingId=%s)', windowId, meetingId)
      this.broadcast('recording:reconnect-failed', { windowId, meetingId, meetingTitle, lacked })
      const isMute = lacked === 'microphone'
      this.broadcast('recording:interruption', isMute ? [{ meetingId, meetingTitle, waitsFor: lacked, hasBegun: true }] : [])
    })
  }

  #noteTranscript(event: RealtimeTranscriptEvent): void {
    const { recording } = this.#turns
    const kept = recording && !event.isPartial && this.#parts.unsavedSpeech.add(recording.speech, event)
    recording?.noteTranscript(event)
    if (kept) this.#datedUntil.set(recording.details.meetingId, recording.details.datedFrom + event.segment.endTime)
    if (!recording || this.#sessions.speechToSave) this.broadcast('recording:realtime-transcript', kept || event)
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
  detection: meetingDetectionService,
  unsavedSpeech: new UnsavedSpeech(() => join(app.getPath('userData'), 'unsaved-speech')),
  readSpeakerNamingPreference: () => preferencesService.getNotificationPreferences().identifySpeakersByName,
  readQuietWarningPreference: () => preferencesService.getNotificationPreferences().quietRecordingWarning,
  readEchoCancellationWishes: getEchoCancellationWishes,
  account: signedInAccount,
  scheduledEndResolver: resolveScheduledMeetingEnd
})
