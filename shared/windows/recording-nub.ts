/** The nub's window. The widget stands against one of its sides, and the rest is empty. */
export const RECORDING_NUB_HOST_WIDTH = 160
export const RECORDING_NUB_HOST_HEIGHT = 180

export type NubEdge = 'right' | 'left' | 'bottom'

export type NubRecordingStatus = 'recording' | 'speaker-unavailable' | 'reconnecting' | 'error'

/** What the floating nub draws. */
export type NubSnapshot = (NubIdle | NubRecording) & {
  edge: NubEdge
  /** Present while the nub moves to its edge. */
  settling?: true
  dockExpanded?: boolean
}

interface NubIdle {
  mode: 'idle'
}

export interface NubRecording {
  mode: 'recording'
  meetingId: string | null
  title: string
  /** Milliseconds since the epoch. */
  startedAt: number
  status: NubRecordingStatus
  video?: NubVideoState
}

/** How the meeting's video capture stands, told by the main window's page, which records it. */
export interface NubVideoState {
  meetingId: string
  /** Null withdraws what was told before. */
  status: 'ready' | 'recorded' | 'off' | 'error' | 'starting' | 'recording' | 'stopping' | null
  sourceKind?: 'window' | 'screen'
  sourceName?: string
  /** A small JPEG. */
  previewDataUrl?: string | null
  awaitingSource?: boolean
}

/** A part of the nub that takes the pointer; clicks pass through all others. */
export interface InteractiveRect {
  x: number
  y: number
  width: number
  height: number
}

export interface NubTranscriptHover {
  inside: boolean
  surface: 'transcript' | 'video'
}
