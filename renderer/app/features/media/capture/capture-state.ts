import type { MeetingMediaSource } from '#shared/media/capture-source.ts'
import type { CaptureResult } from '#shared/media/capture.ts'
import type { MeetingMediaPlayback } from '#shared/media/meeting-recording.ts'

/** What is known of a capture that has ended: at the least its folder. */
export type FinishedCapture = Pick<CaptureResult, 'root' | 'partial'> & Partial<CaptureResult>

export interface MeetingMediaCaptureState {
  status: 'idle' | 'starting' | 'recording' | 'stopping' | 'stopped' | 'error'
  /** What can be recorded, as last listed. */
  windows: MeetingMediaSource[]
  /** Where the user wants the recordings. */
  directory: string | null
  error: string | null
  result: FinishedCapture | null
  /** How the export of the last capture stands. */
  processing: 'idle' | 'processing' | 'ready' | 'error'
  processingError: string | null
  playback: MeetingMediaPlayback | null
  sourceKind: MeetingMediaSource['kind'] | null
  sourceName: string | null
  sourceAppName: string | null
  previewDataUrl: string | null
}

/** Nothing is captured, and nothing shown of an earlier capture. */
export const NO_CAPTURE = {
  status: 'idle',
  error: null,
  result: null,
  processing: 'idle',
  processingError: null,
  playback: null,
  previewDataUrl: null
} satisfies Partial<MeetingMediaCaptureState>

export const INITIAL_CAPTURE_STATE: MeetingMediaCaptureState = {
  ...NO_CAPTURE,
  windows: [],
  directory: null,
  sourceKind: null,
  sourceName: null,
  sourceAppName: null
}

export function isCaptureBusy(status: MeetingMediaCaptureState['status']): status is 'starting' | 'recording' | 'stopping' {
  return status === 'starting' || status === 'recording' || status === 'stopping'
}
