import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { RecordingAutoStopReason } from '#shared/recording/recording-state.ts'
import { CallWatch } from './call-watch.ts'
import type { DetectionUpdate } from './detection/detection-update.ts'
import type { meetingDetectionService } from './detection/meeting-detection-service.ts'
import { MeetingEndMonitor } from './meeting-end-monitor.ts'
import { type RecordingTimerCallbacks, RecordingTimerManager } from './recording-timer-manager.ts'

/** A sound below this level is no sign of life. */
export const AUDIO_ACTIVITY_LEVEL = 0.02

export type MeetingDetection = Pick<typeof meetingDetectionService, 'on' | 'off' | 'start' | 'stop'>

export interface RecordingWatchCallbacks extends Omit<RecordingTimerCallbacks, 'onAutoStop'> {
  onAutoStop: (reason: RecordingAutoStopReason) => void
}

/** All that may end a recording by itself or warns of it, from the moment it records. */
export class RecordingWatch {
  readonly #detection: MeetingDetection
  readonly #timers: RecordingTimerManager
  readonly #endMonitor: MeetingEndMonitor
  readonly #callWatch: CallWatch

  constructor(detection: MeetingDetection, callbacks: RecordingWatchCallbacks) {
    const { onAutoStop } = callbacks
    this.#detection = detection
    this.#callWatch = new CallWatch(() => onAutoStop('meeting_closed'))
    detection.start()
    detection.on('update', this.#noteUpdate)
    // Last, for if anything failed before, nobody would stop them.
    this.#timers = new RecordingTimerManager(callbacks)
    this.#endMonitor = new MeetingEndMonitor({ onAutoStop, isCallLive: () => this.#callWatch.isCallLive() })
  }

  /** To be called once. */
  stop(): void {
    this.#timers.stop()
    this.#endMonitor.stop()
    this.#detection.off('update', this.#noteUpdate)
    this.#detection.stop()
  }

  noteTranscript({ segment, isPartial }: RealtimeTranscriptEvent): void {
    this.#endMonitor.noteActivity()
    if (!isPartial && segment.text.trim() !== '') this.#timers.noteSentence()
  }

  noteAudioLevel(level: number): void {
    if (level >= AUDIO_ACTIVITY_LEVEL) this.#endMonitor.noteActivity()
  }

  setScheduledEnd(scheduledEndAt: number): void {
    this.#endMonitor.setScheduledEnd(scheduledEndAt)
  }

  readonly #noteUpdate = (update: DetectionUpdate): void => this.#callWatch.noteUpdate(update)
}
