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
  /** Of the meeting, whose recording may have been watched before. */
  readonly call: CallWatch
  #isConnected = true
  #hasStopped = false

  constructor(detection: MeetingDetection, callbacks: RecordingWatchCallbacks, call = new CallWatch()) {
    this.call = call
    this.#callbacks = callbacks
    this.#detection = detection
    this.#startDetectionMonitoring()
    // Last, for if anything failed before, nobody would stop them.
    this.#timerManager = new RecordingTimerManager({ ...callbacks, isBehind: () => !this.#isConnected || callbacks.isBehind() })
    this.#meetingEndMonitor = new MeetingEndMonitor(callbacks.onAutoStop, call)
  }

  /** Whether what is said is transcribed at the moment. */
  get isConnected(): boolean {
    return this.#isConnected
  }

  /** Nothing that is noted later counts any more. */
  stop(): void {
    if (this.#hasStopped) return
    this.#hasStopped = true
    this.#timerManager.stop()
    this.#meetingEndMonitor.stop()
    this.#stopDetectionMonitoring()
  }

  noteTranscript(event: RealtimeTranscriptEvent): void {
    if (this.#hasStopped) return
    this.#meetingEndMonitor.noteActivity()
    if (hasCompletedSentence(event)) this.#timerManager.noteTranscript()
  }

  /** The transcription is away, or back: what it heard of nobody is no silence. */
  noteConnection(isThere: boolean): void {
    if (this.#hasStopped) return
    this.#isConnected = isThere
    this.#timerManager.noteConnection()
  }

  /** The computer may have slept since the last look. */
  check(): void {
    this.#meetingEndMonitor.check()
  }

  noteAudioLevel(level: number): void {
    if (level >= AUDIO_ACTIVITY_LEVEL) this.#meetingEndMonitor.noteActivity()
  }

  async #endWithCall(): Promise<void> {
    const hasMicrophone = await this.#callbacks.hasMicrophone()
    if (this.#hasStopped || this.call.noteMicrophone(hasMicrophone)) return
    this.#callbacks.onAutoStop('meeting_closed')
  }

  async #seeWhyHostsLeft(): Promise<void> {
    if (await this.#callbacks.hasMicrophone()) this.call.noteHangUp()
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
    // Nobody hears the other side then, so whoever is in a call counts as speaking.
    if (!this.#isConnected && update.processes.length > 0) this.#meetingEndMonitor.noteActivity()
    const wasAway = this.call.isAway
    if (this.call.noteUpdate(update)) detach(this.#endWithCall(), 'see whether the call has ended')
    else if (this.call.isAway && !wasAway) detach(this.#seeWhyHostsLeft(), 'see whether the microphone was unplugged')
  }
}

/** Follows a meeting that is still to be written down, or to be recorded again. Of silence it says nothing. */
export function watchUnrecorded(
  detection: MeetingDetection,
  callbacks: Pick<RecordingWatchCallbacks, 'onAutoStop' | 'onWarning' | 'hasMicrophone'>,
  call?: CallWatch
): RecordingWatch {
  const nothing = () => {}
  const silent = { ...callbacks, onQuietStateChanged: nothing, onQuietWarning: nothing, isBehind: () => true }
  const watch = new RecordingWatch(detection, silent, call)
  watch.noteConnection(false)
  return watch
}

function hasCompletedSentence({ segment, isPartial }: RealtimeTranscriptEvent): boolean {
  return !isPartial && segment.text.trim() !== ''
}
