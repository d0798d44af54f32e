import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { RecordingAutoStopReason } from '#shared/recording/recording-state.ts'
import type { RecordedCall } from '../meetings/call/recorded-call.ts'
import type { DetectionUpdate } from '../meetings/detection/detection-update.ts'
import { MeetingEndMonitor } from './meeting-end-monitor.ts'
import { type RecordingTimerCallbacks, RecordingTimerManager } from './recording-timer-manager.ts'

/** A sound below this level is no sign of life. */
export const AUDIO_ACTIVITY_LEVEL = 0.02

export interface RecordingWatchCallbacks extends Omit<RecordingTimerCallbacks, 'onAutoStop'> {
  onAutoStop: (reason: RecordingAutoStopReason) => void
}

/** All that may end a recording by itself or warns of it, from the moment it records. */
export class RecordingWatch {
  readonly #callbacks: RecordingWatchCallbacks
  readonly #stopFollowingCalls: () => void
  readonly #timerManager: RecordingTimerManager
  readonly #meetingEndMonitor: MeetingEndMonitor
  /** Of the meeting, whose recording may have been watched before. */
  readonly call: RecordedCall
  #isConnected = true
  #hasStopped = false

  constructor(call: RecordedCall, callbacks: RecordingWatchCallbacks) {
    this.call = call
    this.#callbacks = callbacks
    this.#stopFollowingCalls = call.calls.follow((update) => this.#noteUpdate(update))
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
    this.#stopFollowingCalls()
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

  #noteUpdate({ processes }: DetectionUpdate): void {
    // Nobody hears the other side then, so whoever is in a call counts as speaking.
    if (!this.#isConnected && processes.length > 0) this.#meetingEndMonitor.noteActivity()
    if (this.call.look()) this.#callbacks.onAutoStop('meeting_closed')
  }
}

/** Follows a meeting that is still to be written down, or to be recorded again. Of silence it says nothing. */
export function watchUnrecorded(call: RecordedCall, callbacks: Pick<RecordingWatchCallbacks, 'onAutoStop' | 'onWarning'>): RecordingWatch {
  const nothing = () => {}
  const silent = { ...callbacks, onQuietStateChanged: nothing, onQuietWarning: nothing, isBehind: () => true }
  const watch = new RecordingWatch(call, silent)
  watch.noteConnection(false)
  return watch
}

function hasCompletedSentence({ segment, isPartial }: RealtimeTranscriptEvent): boolean {
  return !isPartial && segment.text.trim() !== ''
}
