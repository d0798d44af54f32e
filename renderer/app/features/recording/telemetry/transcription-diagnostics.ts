/** @unbuilt Only holds the place of capture telemetry and the transcription diagnostics. */

import type { RecordingDiagnosticsSnapshot } from '#shared/recording/recording-diagnostics.ts'

/** Names one capture, so that a late report cannot end the telemetry of the next. */
export interface CaptureTelemetryHandle {
  readonly generation: number
}

export interface CaptureFailure {
  failureStage: 'start' | 'connect' | 'streaming' | 'persistence' | 'finalize'
  errorCode: string
  retryable: boolean
}

/** Collects what happens to the running capture. It follows none yet. */
class TranscriptionDiagnostics {
  isCapturing(): boolean {
    return false
  }

  prepareCapture(_meetingId: string | null, _windowId: string): void {}

  beginFinalize(): void {}

  endCapture(): void {}

  recordIngest(_ingest: {
    streamId: string
    sequence: number
    isFinal: boolean
    kind: 'interim_updated' | 'final_accepted'
    delayed: boolean
  }): void {}

  recordInterimPresented(): void {}

  recordRetry(): void {}

  recordError(_error: { code: string; retryable: boolean }): void {}

  observePersistence(_saves: { enqueued: number; attached: number; backlog: number }): void {}

  observeAttachQueue(_queue: { depth: number; retrying: boolean }): void {}

  captureHandleForMeeting(_meetingId: string | null | undefined): CaptureTelemetryHandle | undefined {
    return undefined
  }

  captureHandleForWindow(_windowId: string | null | undefined): CaptureTelemetryHandle | undefined {
    return undefined
  }

  completeCapture(_handle: CaptureTelemetryHandle | undefined, _reason: 'finalized'): void {}

  failCapture(_handle: CaptureTelemetryHandle | undefined, _failure: CaptureFailure): void {}

  captureException(_handle: CaptureTelemetryHandle | undefined, _error: unknown, _failure: CaptureFailure): void {}
}

export const transcriptionDiagnostics = new TranscriptionDiagnostics()

/** Numbers a request for the main process's diagnostics, so that only the newest answer counts. */
export function nextDiagnosticsApplyGeneration(): number {
  return 0
}

export function applyRecordingDiagnosticsSnapshot(_snapshot: RecordingDiagnosticsSnapshot, _generation: number): void {}
