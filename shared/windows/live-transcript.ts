import type { TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'

/** One line of the live transcript. */
export interface LiveTranscriptEntry {
  speaker: string
  text: string
  timestampMs: number
  isFinal: boolean
  window: TranscriptWindowIdentity | null
}

/** What the live-transcript window beside the nub draws. */
export interface NubTranscriptState {
  recordingId: string
  entries: LiveTranscriptEntry[]
  isReconnecting: boolean
  isQuiet: boolean
  hasError?: true
  title: string
  /** Milliseconds since the epoch. */
  startedAt: number
  video?: NubVideoPreview
  showSpeakerNamesPrompt: boolean
}

export interface NubVideoPreview {
  title: string
  sourceName?: string
  previewDataUrl: string
}
