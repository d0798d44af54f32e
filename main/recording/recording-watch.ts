import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { RecordingAutoStopReason } from '#shared/recording/recording-state.ts'
import { detach } from '../core/detach.ts'
import type { DetectionUpdate } from '../meetings/detection/detection-update.ts'
import type { meetingDetectionService } from '../meetings/detection/meeting-detection-service.ts'
import { CallWatch } from './call-watch.ts'
import { MeetingEndMonitor } from './meeting-end-monitor.ts'
import { type RecordingTimerCallbacks, RecordingTimerManager } from './recording-timer-manager.ts'

/** A sound below this level is no sign of life. */
export const AUDIO_ACTIVITY_LEVEL = 0.02

export type MeetingDetection = Pick<typeof meetingDetectionService, 'on' | 'off' | 'start' | 'stop'>

export interface RecordingWatchCallbacks extends Omit<RecordingTimerCallbacks, 'onAutoStop'> {
  onAutoStop: (reason: RecordingAutoStopReason) => void
  hasMicrophone: () => Promise<boolean>
}

/** All that may end a recording by itself or warns of it, from the moment it records. */
export class RecordingWatch {
  readonly #callbacks: RecordingWatchCallbacks
  readonly #detection: MeetingDetection
  readonly #timerManager: RecordingTimerManager
  readonly #meetingEndMonitor: MeetingEndMonitor
  readonly #callWatch = new CallWatch(() => detach(this.#endWithCall(), 'see whether the call has ended'))
  /** Whether a meeting app or a browser holds the microphone; undefined as long as none has. */
  isInCall: boolean | undefined
  #isMicrophoneMissing = false
  #hasStopped = false

  constructor(detection: MeetingDetection, callbacks: RecordingWatchCallbacks) {
    this.#callbacks = callbacks
    this.#detection = detection
    this.#startDetectionMonitoring()
    // Last, for if anything failed before, nobody would stop them.
    this.#timerManager = new RecordingTimerManager(callbacks)
    this.#meetingEndMonitor = new MeetingEndMonitor({ onAutoStop: callbacks.onAutoStop, isCallLive: () => this.#callWatch.isCallLive() })
  }

  /** To be called once. */
  stop(): void {
    this.#hasStopped = true
    this.#timerManager.stop()
    this.#meetingEndMonitor.stop()
    this.#stopDetectionMonitoring()
  }

  noteTranscript(event: RealtimeTranscriptEvent): void {
    this.#meetingEndMonitor.noteActivity()
    if (hasCompletedSentence(event)) this.#timerManager.noteTranscript()
  }

  /** The transcription is away, or back: what it heard of nobody is no silence. */
  noteConnection(isThere: boolean): void {
    this.#timerManager.noteConnection(isThere)
  }

  noteAudioLevel(level: number): void {
    if (level >= AUDIO_ACTIVITY_LEVEL) this.#meetingEndMonitor.noteActivity()
  }

  setScheduledEnd(scheduledEndAt: number): void {
    this.#meetingEndMonitor.setScheduledEnd(scheduledEndAt)
  }

  /** No app can hold a microphone that is unplugged. When it is back, they need a moment to take it again. */
  async #endWithCall(): Promise<void> {
    const wasMissing = this.#isMicrophoneMissing
    this.#isMicrophoneMissing = !(await this.#callbacks.hasMicrophone())
    if (this.#isMicrophoneMissing || this.#hasStopped) return
    if (wasMissing) this.#callWatch.countAbsenceAnew()
    else this.#callbacks.onAutoStop('meeting_closed')
  }

  #startDetectionMonitoring(): void {
    this.#detection.start()
    this.#detection.on('update', this.#noteUpdate)
  }

  #stopDetectionMonitoring(): void {
    this.#detection.off('update', this.#noteUpdate)
    this.#detection.stop()
  }

  readonly #noteUpdate = (update: DetectionUpdate): void => {
    this.#callWatch.noteUpdate(update)
    if (!update.isApiSupported) return
    if (update.processes.length > 0) this.isInCall = true
    else if (this.isInCall) this.isInCall = false
  }
}

function hasCompletedSentence({ segment, isPartial }: RealtimeTranscriptEvent): boolean {
  return !isPartial && segment.text.trim() !== ''
}
