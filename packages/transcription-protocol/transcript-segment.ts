import type { TranscriptWindowIdentity } from './window-identity.ts'

export interface TranscriptWord {
  text: string
  start_timestamp: number
  end_timestamp: number
  confidence: number
}

/** A piece of the transcript as the app shows and saves it. Times are milliseconds on the recording's timeline. */
export interface TranscriptSegment {
  id: string
  speaker: string
  text: string
  startTime: number
  endTime: number
  /** Spoken into this computer's microphone. */
  isHost: boolean
  words: TranscriptWord[]
}

export interface RealtimeTranscriptEvent {
  segment: TranscriptSegment
  isPartial: boolean
  /** Not every stream says which window its speech belongs to. */
  window?: TranscriptWindowIdentity | null
}

/** A page's word that the backend has the final of this window. */
export interface TranscriptPersisted {
  window: TranscriptWindowIdentity
  endMs: number
}
