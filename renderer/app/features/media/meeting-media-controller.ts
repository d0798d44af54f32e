import type { MeetingMediaSource } from '#shared/media/capture-source.ts'

export interface VideoCaptureState {
  status: 'idle' | 'starting' | 'recording' | 'stopping' | 'stopped' | 'error'
  /** What can be recorded, as last listed. */
  windows: MeetingMediaSource[]
  error: string | null
  sourceKind: MeetingMediaSource['kind'] | null
  sourceName: string | null
  sourceAppName: string | null
  previewDataUrl: string | null
}

/** Records a screen or a window as video beside a meeting's sound. */
export interface MeetingMediaController {
  getState: () => VideoCaptureState
  subscribe: (listener: () => void) => () => void
  refreshWindows(): Promise<unknown>
  /** A failure ends in the status "error". */
  start(sourceId: string, meetingId: string): Promise<void>
  stop(reason: 'user' | 'page-left' | 'meeting-ended'): Promise<void>
}
