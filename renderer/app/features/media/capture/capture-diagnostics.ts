/*
 * Builds plain records about a capture from its encoding, its recorder, its track and what was
 * observed, and keeps no state of its own. Numbers go through one range check and free texts
 * through one cleaner, so a value out of range is left out or replaced and does not throw. The
 * record for a running video and the one for a failure share these helpers, while the two
 * reporters at the end send an event or a duration straight away.
 */
import {
  DIAGNOSTIC_BOUNDS,
  type MeetingMediaVideoDiagnostics,
  type RecorderDiagnostic,
  type VideoTrackSettings
} from '#shared/media/capture-diagnostics.ts'
import { addMonitoringAction } from '../../../base/monitoring/monitoring.ts'
import { CAPTURE_FRAME_RATE, CAPTURE_SOURCE_FRAME_RATE_MAX, MP4_RESOLUTIONS, type CaptureEncoding } from './capture-formats.ts'

// Every value here is bounded, since the main process refuses a record with one that is not.

/** What a capture has seen of its source and its output so far. */
export type CaptureObservations = Pick<MeetingMediaVideoDiagnostics, 'acquiredTrack' | 'sizedTrack' | 'outputTrack' | 'firstSourceFrame'>

export type VideoImpact =
  'recorder-error' | 'track-muted' | 'track-unmuted' | 'track-ended' | 'stream-inactive' | 'source-closed' | 'encoder-retry'

export function videoDiagnosticsFor(
  encoding: CaptureEncoding,
  observations: CaptureObservations,
  recorder: MediaRecorder | undefined
): MeetingMediaVideoDiagnostics {
  // The long side bounds both constraints, as in captureConstraintsFor: 1080p gives at most 1920
  // by 1920 for the source, but 1920 by 1080 for the output.
  const size = MP4_RESOLUTIONS[encoding.resolution]
  // Without a recorder, or with a rate of 0, this is undefined, and the spread below then adds no
  // key at all.
  const actualVideoBitsPerSecond = bounded(recorder?.videoBitsPerSecond, DIAGNOSTIC_BOUNDS.bitsPerSecond)
  return {
    schemaVersion: 1,
    requestedResolution: encoding.requestedResolution,
    activeResolution: encoding.resolution,
    captureConstraints: { widthMax: size.width, heightMax: size.width, frameRateMax: CAPTURE_SOURCE_FRAME_RATE_MAX },
    ...observations,
    outputTarget: { ...size, frameRate: CAPTURE_FRAME_RATE },
    requestedMimeType: mimeText(encoding.mimeType),
    actualMimeType: mimeText(recorder?.mimeType),
    requestedVideoBitsPerSecond: encoding.videoBitsPerSecond,
    ...(actualVideoBitsPerSecond && { actualVideoBitsPerSecond })
  }
}

/**
 * A failure may come before there is a recorder. The default then reports an inactive one with the
 * requested type.
 */
export function recorderDiagnosticFor(
  failure: unknown,
  { format, mimeType }: CaptureEncoding,
  recorder: Pick<MediaRecorder, 'state' | 'mimeType'> = { state: 'inactive', mimeType },
  track?: MediaStreamTrack
): RecorderDiagnostic {
  // Object() turns null and undefined into an empty object, so that whatever was thrown can be
  // taken apart; the fallback texts then step in.
  const { name, message } = Object(failure) as Partial<Error>
  return {
    name: boundedDiagnosticText(name, 'MediaRecorderError', DIAGNOSTIC_BOUNDS.name),
    message: boundedDiagnosticText(message, 'The media recorder emitted an error.', DIAGNOSTIC_BOUNDS.message),
    captureState: recorder.state,
    selectedFormat: format,
    requestedMimeType: mimeText(mimeType),
    actualMimeType: mimeText(recorder.mimeType),
    trackReadyState: track?.readyState ?? 'unknown',
    videoTrackSettings: trackSettingsFor(track, { keepsZero: true })
  }
}

export function trackSettingsFor(track: MediaStreamTrack | undefined, { keepsZero = false } = {}): VideoTrackSettings {
  const settings = track?.getSettings() ?? {}
  const bounds = { width: DIAGNOSTIC_BOUNDS.pixels, height: DIAGNOSTIC_BOUNDS.pixels, frameRate: DIAGNOSTIC_BOUNDS.frameRate }
  const kept: VideoTrackSettings = {}
  for (const key of ['width', 'height', 'frameRate'] as const) {
    const value = settings[key]
    // A 0 fails the range check, and is kept only for a failure record, where it tells something.
    // NaN fails both tests.
    if (bounded(value, bounds[key]) || (keepsZero && value === 0)) kept[key] = value
  }
  return kept
}

/**
 * One side or scale out of range drops the whole frame, as a half-known frame would not fit the
 * type.
 */
export function sourceFrameFor(frame: NonNullable<CaptureObservations['firstSourceFrame']>) {
  return [frame.width, frame.height, frame.drawWidth, frame.drawHeight, frame.scale].every(boundedSize) ? frame : undefined
}

/** The number, where it can be the length of a picture's side. */
export function boundedSize(value: number): number | undefined {
  return bounded(value, DIAGNOSTIC_BOUNDS.pixels)
}

export function recordVideoImpact(sessionId: string, event: VideoImpact): void {
  try {
    addMonitoringAction('meeting_video_capture_impact', { capture_session_id: sessionId, event })
  } catch {
    // The capture matters more than its report.
  }
}

export function logStartupStage(stage: string, since: number): void {
  console.info('[meeting-media] capture startup', { stage, duration_ms: Math.round(performance.now() - since) })
}

function bounded(value: number | undefined, max: number): number | undefined {
  // Zero counts as out of range, so callers may test the result for truth.
  return value !== undefined && value > 0 && value <= max ? value : undefined
}

function mimeText(mimeType: string | undefined): string {
  return boundedDiagnosticText(mimeType, 'unknown', DIAGNOSTIC_BOUNDS.mimeType)
}

function boundedDiagnosticText(value: unknown, fallback: string, maxLength: number): string {
  if (typeof value !== 'string') return fallback
  // Line breaks, tabs and other ASCII control characters become spaces: "a\nb" is reported as "a
  // b".
  const printable = value.replace(/[^ -~\u0080-\uffff]/g, ' ')
  // Trimming comes before the cut, so a text of blanks alone ends as the fallback.
  return printable.trim().slice(0, maxLength) || fallback
}
