import * as z from 'zod'
import { epochScopeKeyOf, type RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { RecordingReference } from '#shared/recording/recording-events.ts'
import type { RecordingAutoStopReason, RecordingMode, RecordingState } from '#shared/recording/recording-state.ts'
import { addRecordingBreadcrumb } from '../core/errors/error-reporting.ts'
import { messageOf } from '../core/errors/message-of.ts'
import type { RecordedCall } from '../meetings/call/recorded-call.ts'
import type { RecordingChannel, RecordingPayload } from './page-delivery.ts'
import { log } from './recording-log.ts'
import { RecordingWatch } from './recording-watch.ts'
import type { RecordedSpeech } from './unsaved-speech.ts'

export interface RecordingDetails extends RecordingReference {
  windowId: string
  recordingMode: RecordingMode
  startedAt: number
  /** When it began, as the backend dates its sentences. */
  datedFrom: number
}

export interface RecordingSurroundings {
  isOver: boolean
  /** In which it was heard before. */
  call: RecordedCall
  readQuietWarningPreference: () => boolean
  tell: <C extends RecordingChannel>(channel: C, data: RecordingPayload<C>) => void
  onAutoStop: (reason: RecordingAutoStopReason) => void
  /** Whether much of what was heard has yet to be read. */
  isBehind: () => boolean
}

/** A session in which a part of a recording is written down. */
export const recordedSessionSchema = z.object({
  id: z.string(),
  beganAt: z.number(),
  sentenceCount: z.number(),
  /** Before that its next part may not begin: its sentences would stand among the earlier ones, or be taken for them. */
  until: z.number().optional()
})
type RecordedSession = z.infer<typeof recordedSessionSchema>

/** A recording while it is being written down. It warns of what may end it, and of silence. */
export class Writing {
  readonly details: RecordingDetails
  readonly speech: RecordedSpeech
  /** The recording was over before, and only what was said until then is written down. */
  readonly isOver: boolean
  /** The page's local meeting session for it. */
  localSessionId: string | null
  /** Resolves when it has ended, once somebody has ended it. */
  lastWords: Promise<void> | undefined
  /** Why it could not be stopped as it should. */
  stopFailure: string | undefined
  readonly #surroundings: RecordingSurroundings
  readonly #watch: RecordingWatch
  readonly #epochWatermarks: Record<string, number> = {}
  #isTranscriptQuiet = false
  /** Where its last sentence ends. */
  #lengthMs = 0

  constructor(details: RecordingDetails, speech: RecordedSpeech, surroundings: RecordingSurroundings) {
    this.details = details
    this.speech = speech
    this.isOver = surroundings.isOver
    this.localSessionId = speech.sessionId
    this.#surroundings = surroundings
    const callbacks = {
      onAutoStop: surroundings.onAutoStop,
      isBehind: surroundings.isBehind,
      onWarning: () => this.#handleMaxDurationWarning(),
      onQuietStateChanged: (isQuiet: boolean) => this.handleQuietStateChanged(isQuiet),
      onQuietWarning: () => this.#handleQuietWarning()
    }
    this.#watch = new RecordingWatch(surroundings.call, callbacks)
  }

  get reference(): RecordingReference & { windowId: string } {
    const { windowId, meetingId, meetingTitle } = this.details
    return { windowId, meetingId, meetingTitle }
  }

  /** The call in which it is recorded, if there is one. */
  get call(): RecordedCall {
    return this.#watch.call
  }

  /** Where the rest can be written down that is not now. */
  get session(): RecordedSession | undefined {
    const { sessionId: id, sessionBeganMs, heardCount: sentenceCount } = this.speech
    const { datedFrom } = this.details
    const beganAt = datedFrom + sessionBeganMs
    // What was said before the session began stands at its beginning, and all that follows at its own time.
    const until = (this.#lengthMs < sessionBeganMs ? beganAt : datedFrom) + this.#lengthMs
    return id === null ? undefined : { id, beganAt, sentenceCount, until }
  }

  get state(): RecordingState {
    const { windowId, startedAt, meetingId, recordingMode } = this.details
    return {
      isRecording: true,
      isOver: this.isOver,
      isInterrupted: false,
      currentWindowId: windowId,
      startedAt,
      currentMeetingId: meetingId,
      recordingMode,
      sessionId: this.localSessionId,
      epochWatermarks: { ...this.#epochWatermarks },
      isTranscriptQuiet: this.#isTranscriptQuiet,
      isReconnecting: !this.#watch.isConnected
    }
  }

  noteTranscript(event: RealtimeTranscriptEvent): void {
    if (event.window) {
      const scope = epochScopeKeyOf(event.window)
      this.#epochWatermarks[scope] = Math.max(this.#epochWatermarks[scope] ?? 0, event.window.providerEpoch)
    }
    if (!event.isPartial) this.#lengthMs = Math.max(this.#lengthMs, event.segment.endTime)
    this.#watch.noteTranscript(event)
  }

  noteConnection(isThere: boolean): void {
    this.#watch.noteConnection(isThere)
  }

  noteAudioLevel(level: number): void {
    this.#watch.noteAudioLevel(level)
  }

  /** Lets the recording end with the meeting's calendar event, when that is known. */
  async resolveScheduledEnd(resolution: Promise<number | undefined>): Promise<void> {
    try {
      const scheduledEndAt = await resolution
      if (scheduledEndAt === undefined) return
      this.call.scheduledEndAt = scheduledEndAt
      log.info('Scheduled end set to %s', new Date(scheduledEndAt).toISOString())
    } catch (error) {
      log.warn('Failed to resolve scheduled meeting end: %s', messageOf(error, String(error)))
    }
  }

  handleQuietStateChanged(isQuiet: boolean): void {
    if (isQuiet === this.#isTranscriptQuiet) return
    if (isQuiet && !this.#surroundings.readQuietWarningPreference()) return
    this.#isTranscriptQuiet = isQuiet
    this.#surroundings.tell('recording:quiet-changed', { windowId: this.details.windowId, isQuiet })
  }

  /** Nothing of its own accord happens any more. */
  close(): void {
    this.#watch.stop()
    this.handleQuietStateChanged(false)
  }

  #handleMaxDurationWarning(): void {
    this.#warn('recording:max-duration-warning', 'Max-duration warning (meetingId=%s)', 'max_duration_warning')
  }

  #handleQuietWarning(): void {
    if (!this.#surroundings.readQuietWarningPreference()) return
    this.#warn('recording:quiet-warning', 'Quiet-period warning (meetingId=%s)', 'quiet_period_warning')
  }

  #warn(channel: 'recording:max-duration-warning' | 'recording:quiet-warning', logText: string, breadcrumb: string): void {
    const { windowId, meetingId } = this.details
    log.info(logText, meetingId)
    addRecordingBreadcrumb({ message: breadcrumb, data: { meeting_id: meetingId, window_id: windowId } })
    this.#surroundings.tell(channel, this.reference)
  }
}
