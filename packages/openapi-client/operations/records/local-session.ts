import type { KnownText } from './known-text.ts'

export interface StartedLocalSession {
  session_id: string
  /** Any other status means that the session did not start. */
  status: KnownText<'RECORDING'>
}

/** A recording on a device that has not ended yet. */
export interface ActiveLocalSession {
  session_id: string
  status: KnownText<'RECORDING'>
  started_at: string
  user_id: string
}

/** One final segment of the live transcript. */
export interface AttachTextBody {
  /** The local session's id. */
  reference_id: string
  reference_id_type: 'local'
  text: string
  speaker: string
  language: string
  live_metadata: {
    /** The sender's own id: what comes twice is one segment. */
    segment_id: string
    speaker_role: 'seller' | 'customer' | 'unknown'
    start_ms: number
    end_ms: number
    seq: number
  }
}

export interface Transcript {
  transcript_sentences?: TranscriptSentence[] | null
}

export interface TranscriptSentence {
  text: string
  speaker: string | null
  start_timestamp: string
}
