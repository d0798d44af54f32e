/** Which window of speech a segment belongs to. All partials of a window and its final carry the same identity. */
export interface TranscriptWindowIdentity {
  streamId: string
  /** Rises with each new connection between the gateway and its provider. */
  providerEpoch: number
  /** 0 the microphone, 1 the computer's sound, null when the stream has one channel. */
  track: 0 | 1 | null
  windowSequence: number
}

export interface TranscriptWord {
  text: string
  start_timestamp: number
  end_timestamp: number
  confidence: number
}

/** A piece of the transcript. Times are milliseconds on the recording's timeline. */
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
  window: TranscriptWindowIdentity
}

/** A page's word that the backend has the final of this window. */
export interface TranscriptPersisted {
  window: TranscriptWindowIdentity
  endMs: number
}
