/** @unbuilt Only holds the place of capture telemetry and the transcription diagnostics. */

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
