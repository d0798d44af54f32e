import type {
  RecordingAutoStoppedEvent,
  RecordingErrorEvent,
  RecordingNeed,
  RecordingReference
} from '#shared/recording/recording-events.ts'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { logger } from '../../core/log/logger.ts'
import type { RecordingService } from '../../recording/recording-service.ts'
import type { NotificationAdapter } from './notification-manager.ts'
import { viewMeetingAction } from './view-meeting-action.ts'

const log = logger.child({ service: 'RecordingEventsAdapter' })

const NO_MEETING: RecordingReference = { windowId: null, meetingId: null, meetingTitle: null }

export interface RecordingEventsAdapterParts {
  recording: Pick<RecordingService, 'on' | 'off'>
  notify: (notice: NotificationRecord) => void
  dismissById: (notificationId: string) => void
}

/** Warns when a recording breaks off or hears nobody, since the user is in a call and looks elsewhere. */
export class RecordingEventsAdapter implements NotificationAdapter {
  readonly sourceId = 'recording_events'
  readonly #parts: RecordingEventsAdapterParts
  #isRunning = false
  /** The last warning of silence for each recording. */
  readonly #quietWarnings = new Map<string, string>()
  /** The notice that the last recording broke off, or has no connection and goes on without. */
  #interruptionId: string | undefined

  constructor(parts: RecordingEventsAdapterParts) {
    this.#parts = parts
  }

  start(): void {
    if (this.#isRunning) return
    this.#isRunning = true
    this.#parts.recording
      .on('recording:auto-stopped', this.#noteAutoStop)
      .on('recording:max-duration-warning', this.#noteLimitAhead)
      .on('recording:reconnect-failed', this.#noteInterruption)
      .on('recording:reconnected', this.#takeInterruptionBack)
      .on('recording:started', this.#takeInterruptionBack)
      .on('recording:ending', this.#takeInterruptionBack)
      .on('recording:ended', this.#noteEnd)
      .on('recording:error', this.#noteError)
      .on('recording:quiet-warning', this.#noteQuiet)
      .on('recording:quiet-changed', this.#noteQuietChange)
    log.info('Started')
  }

  stop(): void {
    if (!this.#isRunning) return
    this.#isRunning = false
    this.#parts.recording
      .off('recording:auto-stopped', this.#noteAutoStop)
      .off('recording:max-duration-warning', this.#noteLimitAhead)
      .off('recording:reconnect-failed', this.#noteInterruption)
      .off('recording:reconnected', this.#takeInterruptionBack)
      .off('recording:started', this.#takeInterruptionBack)
      .off('recording:ending', this.#takeInterruptionBack)
      .off('recording:ended', this.#noteEnd)
      .off('recording:error', this.#noteError)
      .off('recording:quiet-warning', this.#noteQuiet)
      .off('recording:quiet-changed', this.#noteQuietChange)
    this.#quietWarnings.clear()
    this.#interruptionId = undefined
    log.info('Stopped')
  }

  isRunning(): boolean {
    return this.#isRunning
  }

  /** For the other reasons the page asks for a notice, once it is sure that the meeting is not taken up again. */
  readonly #noteAutoStop = ({ reason, ...recording }: RecordingAutoStoppedEvent): void => {
    if (reason !== 'max_duration') return
    this.#notify('recording-auto-stopped', recording, {
      title: 'Recording interrupted',
      body: "You've reached the four-hour recording limit",
      analyticsKind: 'max_limit',
      actions: viewActions(recording)
    })
  }

  readonly #noteLimitAhead = (recording: RecordingReference): void => {
    this.#notify('recording-max-duration-warning', recording, {
      title: 'Recording approaching max duration',
      body: 'Your recording will stop in 15 minutes at the four-hour limit.',
      analyticsKind: 'max_limit_warning',
      actions: []
    })
  }

  readonly #noteInterruption = ({ lacked, ...recording }: RecordingReference & { lacked: RecordingNeed }): void => {
    this.#takeInterruptionBack()
    const goesOn = lacked === 'connection'
    this.#interruptionId = this.#notify('recording-reconnect-failed', recording, {
      title: goesOn ? 'Recording offline' : 'Recording interrupted',
      body: goesOn ? 'What is said is written down once the connection is back.' : 'Looks like your recording got interrupted',
      analyticsKind: 'recording_interrupted',
      isOnPage: true,
      actions: viewActions(recording)
    })
  }

  readonly #takeInterruptionBack = (): void => {
    if (this.#interruptionId) this.#parts.dismissById(this.#interruptionId)
    this.#interruptionId = undefined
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
    const windowId = recording.windowId ?? 'unknown'
    const id = this.#notify(
      'recording-quiet-warning',
      recording,
      {
        title: 'No speech detected for 60 seconds',
        body: 'If people have joined and are talking, check your mic and system audio.',
        analyticsKind: 'recording_quiet',
        isOnPage: true,
        actions: []
      },
      windowId
    )
    this.#quietWarnings.set(windowId, id)
  }

  readonly #noteQuietChange = ({ windowId, isQuiet }: { windowId: string; isQuiet: boolean }): void => {
    const warning = this.#quietWarnings.get(windowId)
    if (isQuiet || !warning) return
    this.#quietWarnings.delete(windowId)
    this.#parts.dismissById(warning)
  }

  /**
   * Answers with the notice's id. Each kind has a key of its own: with the meeting's alone, the warning of the limit would hide
   * that the recording broke off.
   */
  #notify(
    kind: string,
    { meetingId }: RecordingReference,
    notice: Pick<NotificationRecord, 'title' | 'body' | 'analyticsKind' | 'isOnPage' | 'actions'>,
    subject = meetingId ?? 'unknown'
  ): string {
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
      // Silence and an interruption are worth a word each time, also when a restarted recording breaks off again at once.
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
