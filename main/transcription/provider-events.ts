import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { AudioLevels, RecordingErrorEvent } from '#shared/recording/recording-events.ts'

type WindowReference = { windowId: string | null }

/** What the recording provider tells the recording service. */
export interface ProviderEvents {
  'provider:permissions-granted': []
  'provider:permissions-missing': []
  /** A recording that had begun is over, for whatever reason. */
  'provider:recording-ended': [WindowReference]
  'provider:realtime-transcript': [RealtimeTranscriptEvent]
  'provider:audio-level': [AudioLevels]
  'provider:error': [RecordingErrorEvent]
  /** The computer's own sound is lost, or heard again. */
  'provider:speaker-unavailable': [WindowReference & { message: string }]
  'provider:speaker-recovered': [WindowReference]
  'provider:reconnecting': [{ attempt: number; maxAttempts: number }]
  'provider:reconnect-failed': [WindowReference]
}
