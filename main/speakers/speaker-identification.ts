/** @unbuilt Only holds the place of speaker names. */

import type { IpcResult } from '#shared/channels/ipc-result.ts'
import type { CaptureMode } from '#shared/recording/recording-diagnostics.ts'
import { refuseCalls } from '../core/channels/refuse-calls.ts'

/** Names the people who speak on the far side of a call. It knows nobody yet. */
class SpeakerIdentification {
  beginRecording(_recording: { identifySpeakersByName: boolean; meetingId: string | null; recordingSessionId: string | null }): void {}

  bindRecordingSession(_sessionId: string): void {}

  /** Safe to call when none has begun. */
  endRecording(): void {}

  resetConfigForSession(): void {}

  noteCaptureMode(_mode: CaptureMode): void {}

  /** Ties the recording's clock, which counts the audio that was sent, to the time of day. */
  noteAudioDelivered(_delivered: { wallMs: number; recordingMs: number; speakerBacklogMs: number }): void {}

  /** The recording's clock stands still until audio flows again. */
  noteDiscontinuity(): void {}

  /** The name of the person on the far side who spoke in this span of the recording, if it is known. */
  attribute(_segment: { track: 0 | 1 | null; isFinal: boolean; startMs: number; endMs: number }): string | undefined {
    return undefined
  }
}

export const speakerIdentification = new SpeakerIdentification()

export function handleSetSpeakerIdentificationConfig(_config: unknown): IpcResult {
  return { success: false, error: 'Speaker names are not available' }
}

export function registerSpeakerIdentificationHandlers(): void {
  refuseCalls('speaker-identification')
}

export function wireSpeakerIdentification(): void {}
