/*
 * Defines the analytics events in the life of a recording and ties its end to the capture
 * diagnostics. Most events are plain reporters, but completion and failure are wrapped:
 * trackRecordingCompleted and trackRecordingFailed first report the event, then close or fail the
 * capture that the handle names. Callers can get that handle from the two lookup functions by
 * meeting or by window.
 */
import type { RecordingAutoStopReason, RecordingMode } from '#shared/recording/recording-state.ts'
import type { CaptureFailure } from '../telemetry/capture-vocabulary.ts'
import type { CaptureTelemetryHandle } from '../telemetry/transcription-diagnostics-collector.ts'
import { transcriptionDiagnostics } from '../telemetry/transcription-diagnostics.ts'
import { eventReporter, type IfKnown } from './event-reporter.ts'

const MAX_ERROR_MESSAGE_LEN = 200

/** Where the user asked for a recording. */
export type RecordingEntryPoint = 'notification' | 'upcoming_list' | 'dock'

export type FinalizationOutcome = 'success' | 'partial' | 'failed'

export type RecordingFailureStage = 'permission' | 'start' | 'reconnect' | 'transcription' | 'session_sync' | 'stop'

interface OfRecording {
  mode?: IfKnown<RecordingMode>
  meeting_id?: IfKnown<string>
}

interface OfEndedRecording extends OfRecording {
  duration_sec: number
  transcript_segments: number
}

interface OfFailure extends OfRecording {
  stage: RecordingFailureStage
  error_message?: IfKnown<string>
}

/**
 * Translates the stages of the analytics events into those of the diagnostics. Being a Record over
 * RecordingFailureStage, it makes the type check fail when a new stage has no entry; permission
 * and start share one.
 */
const FAILURE_STAGES: Record<RecordingFailureStage, CaptureFailure['failureStage']> = {
  permission: 'start',
  start: 'start',
  reconnect: 'connect',
  transcription: 'streaming',
  session_sync: 'persistence',
  stop: 'finalize'
}

export const trackRecordingActivationAttempted = eventReporter<{
  lifecycle_token: string
  mode: RecordingMode
  entry_point: RecordingEntryPoint
}>('recording_activation', 'attempted')
export const trackRecordingActivationCancelled = eventReporter<{ lifecycle_token: string; stage: 'pre_start' }>(
  'recording_activation',
  'cancelled'
)
export const trackRecordingStarted = eventReporter<OfRecording & { window_id: string; has_meeting_title: boolean }>('recording', 'started')
export const trackRecordingStopped = eventReporter<OfEndedRecording & { had_session_sync: boolean }>('recording', 'stopped')
export const trackRecordingAutoStopped = eventReporter<OfEndedRecording & { reason: RecordingAutoStopReason }>('recording', 'auto_stopped')
export const trackRecordingReconnecting = eventReporter<OfRecording & { attempt: number; max_attempts: number }>(
  'recording',
  'reconnecting'
)
/**
 * Without a type argument the properties are void, so this is called with no argument and sends an
 * empty set of properties.
 */
export const trackRecordingPermissionsMissingSurfaced = eventReporter('recording', 'permissions_missing_surfaced')
export const trackMeetingSummaryCopied = eventReporter<{ meeting_id: string }>('meeting_summary', 'copied')

/**
 * Kept unexported, so that other modules go through the wrappers below and cannot report the end
 * of a recording while its capture telemetry runs on.
 */
const reportCompleted = eventReporter<OfRecording & { finalization_outcome: FinalizationOutcome }>('recording', 'completed')
const reportFailed = eventReporter<OfFailure>('recording', 'failed')

/** Reports that a recording was finalized, which also ends the telemetry of its capture. */
export function trackRecordingCompleted(properties: Parameters<typeof reportCompleted>[0], handle?: CaptureTelemetryHandle): void {
  reportCompleted(properties)
  transcriptionDiagnostics.completeCapture(handle, 'finalized')
}

/** Reports that a recording failed, which also fails the telemetry of its capture. */
export function trackRecordingFailed(
  { exception, ...properties }: OfFailure & { exception?: unknown },
  handle?: CaptureTelemetryHandle
): void {
  const { stage, error_message } = properties
  // The exception was taken out of the properties in the parameter list, so it does not reach this
  // event; only the shortened message does.
  reportFailed({ ...properties, error_message: truncate(error_message) })
  // For the stage 'session_sync' this gives failureStage 'persistence', errorCode
  // 'recording_session_sync' and retryable false; only 'reconnect' counts as retryable.
  const failure = { failureStage: FAILURE_STAGES[stage], errorCode: `recording_${stage}`, retryable: stage === 'reconnect' }
  if (exception !== undefined) transcriptionDiagnostics.captureException(handle, exception, failure)
  transcriptionDiagnostics.failCapture(handle, failure)
}

/** The running capture, if it is this meeting's. */
export function captureRecordingTelemetryHandle(meetingId: IfKnown<string>): CaptureTelemetryHandle | undefined {
  return transcriptionDiagnostics.captureHandleForMeeting(meetingId)
}

/** The running capture, if it is the recording that the main process knows by this id. */
export function captureRecordingTelemetryHandleForWindow(windowId: IfKnown<string>): CaptureTelemetryHandle | undefined {
  return transcriptionDiagnostics.captureHandleForWindow(windowId)
}

/** How long a recording has run, as the events give it. */
export function durationSecOf(startedAt: IfKnown<number>): number {
  // The start is in milliseconds: one that lies 90,400 ms back gives 90, one 90,500 ms back gives
  // 91. A missing start, or 0, gives 0.
  return startedAt ? Math.round((Date.now() - startedAt) / 1000) : 0
}

/**
 * Null, undefined and empty messages pass through unchanged. The ellipsis comes on top of the
 * limit, so a cut message is 201 characters long.
 */
function truncate(message: IfKnown<string>): IfKnown<string> {
  return message && message.length > MAX_ERROR_MESSAGE_LEN ? `${message.slice(0, MAX_ERROR_MESSAGE_LEN)}…` : message
}
