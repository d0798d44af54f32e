import { EventEmitter } from 'node:events'
import type { AppWindow } from '#native/shell/app-window.ts'
import { refuseCalls } from '../core/channels/refuse-calls.ts'

export interface RecordingServiceEvents {
  'recording:started': [event: { meetingId: string | null }]
  'recording:ended': []
  'recording:auto-stopped': []
}

/** Runs one recording at a time. It cannot record yet. */
class RecordingService extends EventEmitter<RecordingServiceEvents> {
  getState(): { isRecording: boolean } {
    return { isRecording: false }
  }

  setMainWindow(_window: AppWindow): void {}

  extendRecording(): void {}

  resetEchoCancellationForSession(): void {}

  clearQuietWarning(): void {}

  transcriptPositionMsForMeeting(_meetingId: string): number | undefined {
    return undefined
  }

  cleanup(): Promise<void> {
    return Promise.resolve()
  }
}

export const recordingService = new RecordingService()

export function registerRecordingHandlers(): Promise<void> {
  refuseCalls('recording')
  return Promise.resolve()
}
