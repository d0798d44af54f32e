import {
  isHeardMeanwhile,
  type RecordingAutoStoppedEvent,
  type RecordingErrorEvent,
  type RecordingInterruption,
  type RecordingNeed,
  type RecordingReference,
  type RecordingStartedEvent,
  type UnwantedRecording
} from '#shared/recording/recording-events.ts'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { logger } from '../../core/log/logger.ts'
import { RECORDING_SERVICE_EVENTS, type RecordingServiceEvents } from '../../recording/recording-broadcaster.ts'
import type { RecordingService } from '../../recording/recording-service.ts'
import { MAX_DURATION_NAME, WARNING_LEAD_MINUTES } from '../../recording/recording-timer-manager.ts'
import type { MeetingClosedNotifierImpl } from './meeting-closed-notifier.ts'
import { ACTIVE_MEETING_ENTITY_ID } from './meeting-detected-notice.ts'
import type { NotificationAdapter } from './notification-manager.ts'
import { viewMeetingAction } from './view-meeting-action.ts'

const log = logger.child({ service: 'RecordingEventsAdapter' })

const NO_MEETING: RecordingReference = { windowId: null, meetingId: null, meetingTitle: null }

export interface RecordingEventsAdapterParts {
  recording: Pick<RecordingService, 'on' | 'off'>
  notify: (notice: NotificationRecord) => void
  dismiss: (entityId: string, sourceId?: string) => void
  dismissById: (notificationId: string) => void
  meetingClosed: Pick<MeetingClosedNotifierImpl, 'schedule' | 'takeBack'>
}

type NoticeContent = Pick<NotificationRecord, 'title' | 'body' | 'analyticsKind' | 'isOnPage' | 'actions' | 'dedupKey'>
type Listeners = { [Event in keyof RecordingServiceEvents]?: (...details: RecordingServiceEvents[Event]) => void }

/** Warns when a recording breaks off or hears nobody, since the user is in a call and looks elsewhere. */
export class RecordingEventsAdapter implements NotificationAdapter {
  readonly sourceId = 'recording_events'
  readonly #parts: RecordingEventsAdapterParts
  #isRunning = false
  /** The last warning of silence. */
  #quietWarningId: string | undefined
  /** The notice that the last recording broke off, or has no connection and goes on without. */
  #interruptionId: string | undefined
  /** The warning that the running recording comes to its limit. */
  #limitWarningId: string | undefined

  constructor(parts: RecordingEventsAdapterParts) {
    this.#parts = parts
  }

  start(): void {
    if (this.#isRunning) return
    this.#isRunning = true
    for (const [event, listener] of this.#listeners) this.#parts.recording.on(event, listener)
    log.info('Started')
  }

  stop(): void {
    if (!this.#isRunning) return
    this.#isRunning = false
    for (const [event, listener] of this.#listeners) this.#parts.recording.off(event, listener)
    this.#quietWarningId = this.#interruptionId = this.#limitWarningId = undefined
    log.info('Stopped')
  }

  isRunning(): boolean {
    return this.#isRunning
  }

  /** Notes are being taken: what offered them, or told of the meeting's last recording, has had its time. */
  readonly #noteStart = ({ meetingId, isOver }: RecordingStartedEvent): void => {
    this.#takeInterruptionBack()
    // The offer to record the next call stays while what was said in the last one is written down.
    if (isOver) return
    this.#parts.dismiss(ACTIVE_MEETING_ENTITY_ID)
    if (meetingId) this.#parts.dismiss(meetingId)
  }

  /** Without a connection they are taken, too, and the start comes later. */
  readonly #noteWaiting = (recordings: RecordingInterruption[]): void => {
    const heard = recordings.find(isHeardMeanwhile)
    if (!heard) return
    this.#parts.dismiss(ACTIVE_MEETING_ENTITY_ID)
    if (heard.meetingId) this.#parts.dismiss(heard.meetingId, 'meeting_poller')
  }

  /** For the other reasons the page asks for a notice, once it is sure that the meeting is not taken up again. */
  readonly #noteAutoStop = ({ reason, isOver, ...recording }: RecordingAutoStoppedEvent): void => {
    if (reason !== 'max_duration' || isOver) return
    this.#notify('recording-auto-stopped', recording, {
      title: 'Recording interrupted',
      body: `You've reached the ${MAX_DURATION_NAME} recording limit`,
      analyticsKind: 'max_limit',
      actions: viewActions(recording)
    })
  }

  /** Without a connection it was only heard, and the page has nothing to finish. */
  readonly #noteUnwanted = ({ reason, wasHeard, meetingId, meetingTitle }: UnwantedRecording): void => {
    this.#takeLimitWarningBack()
    if (reason === 'stop' || !wasHeard) return
    if (reason === 'max_duration') this.#noteAutoStop({ reason, windowId: null, meetingId, meetingTitle })
    else this.#parts.meetingClosed.schedule({ meetingId, meetingTitle: meetingTitle ?? '', delayMs: 0, reason, isUnwritten: true })
  }

  readonly #noteLimitAhead = (recording: RecordingReference): void => {
    this.#limitWarningId = this.#notify('recording-max-duration-warning', recording, {
      title: 'Recording approaching max duration',
      body: `Your recording will stop in ${WARNING_LEAD_MINUTES} minutes at the ${MAX_DURATION_NAME} limit.`,
      analyticsKind: 'max_limit_warning',
      actions: []
    })
  }

  readonly #takeLimitWarningBack = (): void => {
    if (this.#limitWarningId) this.#parts.dismissById(this.#limitWarningId)
    this.#limitWarningId = undefined
  }

  readonly #noteInterruption = ({ lacked, ...recording }: RecordingReference & { lacked: RecordingNeed }): void => {
    this.#takeInterruptionBack()
    const goesOn = lacked === 'connection'
    this.#interruptionId = this.#notify('recording-reconnect-failed', recording, {
      title: goesOn ? 'Recording offline' : 'Recording interrupted',
      body: goesOn ? 'What is said is written down once the connection is back.' : 'Looks like your recording got interrupted',
      analyticsKind: 'recording_interrupted',
      isOnPage: true,
      actions: viewActions(recording),
      // Nothing is lost, and a network that comes and goes would bring it over the call each time.
      ...(goesOn && { dedupKey: `recording-offline:${recording.meetingId}` })
    })
  }

  readonly #takeInterruptionBack = (): void => {
    if (this.#interruptionId) this.#parts.dismissById(this.#interruptionId)
    this.#interruptionId = undefined
  }

  readonly #noteEnding = (): void => {
    this.#takeInterruptionBack()
    this.#takeLimitWarningBack()
  }

  /** Without a recording to end, the user has stopped the one that was to go on. */
  readonly #noteEnd = ({ windowId }: { windowId: string | null }): void => {
    if (windowId === null) this.#takeInterruptionBack()
  }

  /** Words are missing. */
  readonly #noteError = ({ type, message }: RecordingErrorEvent): void => {
    if (!type.startsWith('gateway-')) return
    this.#notify('recording-error', NO_MEETING, {
      title: 'Failing to get transcript',
      body: message,
      analyticsKind: 'recording_interrupted',
      isOnPage: true,
      actions: []
    })
  }

  readonly #noteQuiet = (recording: RecordingReference): void => {
    const notice: NoticeContent = {
      title: 'No speech detected for 60 seconds',
      body: 'If people have joined and are talking, check your mic and system audio.',
      analyticsKind: 'recording_quiet',
      isOnPage: true,
      actions: []
    }
    this.#quietWarningId = this.#notify('recording-quiet-warning', recording, notice, recording.windowId ?? 'unknown')
  }

  readonly #noteQuietChange = ({ isQuiet }: { isQuiet: boolean }): void => {
    if (isQuiet || !this.#quietWarningId) return
    this.#parts.dismissById(this.#quietWarningId)
    this.#quietWarningId = undefined
  }

  readonly #listeners = Object.entries({
    [RECORDING_SERVICE_EVENTS.HEARD]: () => this.#parts.meetingClosed.takeBack(),
    'recording:auto-stopped': this.#noteAutoStop,
    'recording:unwanted': this.#noteUnwanted,
    'recording:max-duration-warning': this.#noteLimitAhead,
    'recording:reconnect-failed': this.#noteInterruption,
    'recording:reconnected': this.#takeInterruptionBack,
    'recording:started': this.#noteStart,
    'recording:interruption': this.#noteWaiting,
    'recording:ending': this.#noteEnding,
    'recording:ended': this.#noteEnd,
    'recording:error': this.#noteError,
    'recording:quiet-warning': this.#noteQuiet,
    'recording:quiet-changed': this.#noteQuietChange
  } satisfies Listeners) as [keyof Listeners, () => void][]

  /**
   * Answers with the notice's id. Each kind has a key of its own: with the meeting's alone, the warning of the limit would hide
   * that the recording broke off.
   */
  #notify(kind: string, { meetingId }: RecordingReference, notice: NoticeContent, subject = meetingId ?? 'unknown'): string {
    const createdAt = Date.now()
    const id = `${kind}-${subject}-${createdAt}`
    const key = `${kind}:${subject}`
    this.#parts.notify({
      id,
      createdAt,
      category: 'recording',
      priority: 1,
      entityType: 'meeting',
      ...(meetingId && { entityId: meetingId }),
      // Silence and a closed microphone are worth a word each time, also when a restarted recording breaks off again at once.
      dedupKey: kind === 'recording-max-duration-warning' ? key : `${key}:${createdAt}`,
      source: 'recording_events',
      ...notice
    })
    return id
  }
}

function viewActions({ meetingId, meetingTitle }: RecordingReference): NotificationRecord['actions'] {
  return meetingId ? [viewMeetingAction({ meetingId, meetingTitle: meetingTitle ?? 'Untitled' })] : []
}
