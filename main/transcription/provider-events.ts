import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { AudioLevels, RecordingErrorEvent, RecordingNeed } from '#shared/recording/recording-events.ts'

type WindowReference = { windowId: string | null }

export const PROVIDER_EVENTS = {
  PERMISSIONS_GRANTED: 'provider:permissions-granted',
  PERMISSIONS_MISSING: 'provider:permissions-missing',
  RECORDING_ENDED: 'provider:recording-ended',
  REALTIME_TRANSCRIPT: 'provider:realtime-transcript',
  AUDIO_LEVEL: 'provider:audio-level',
  ERROR: 'provider:error',
  SPEAKER_UNAVAILABLE: 'provider:speaker-unavailable',
  SPEAKER_RECOVERED: 'provider:speaker-recovered',
  RECONNECTING: 'provider:reconnecting',
  RECONNECTED: 'provider:reconnected',
  RECONNECT_FAILED: 'provider:reconnect-failed'
} as const

/** What the recording provider tells the recording service. */
export interface ProviderEvents {
  [PROVIDER_EVENTS.PERMISSIONS_GRANTED]: []
  [PROVIDER_EVENTS.PERMISSIONS_MISSING]: []
  /** A recording that had begun is over, for whatever reason. It names what the recording lacked, if that can come back. */
  [PROVIDER_EVENTS.RECORDING_ENDED]: [WindowReference & { lacked?: RecordingNeed }]
  [PROVIDER_EVENTS.REALTIME_TRANSCRIPT]: [RealtimeTranscriptEvent]
  [PROVIDER_EVENTS.AUDIO_LEVEL]: [AudioLevels]
  [PROVIDER_EVENTS.ERROR]: [RecordingErrorEvent]
  /** The computer's own sound is lost, or heard again. */
  [PROVIDER_EVENTS.SPEAKER_UNAVAILABLE]: [WindowReference & { message: string }]
  [PROVIDER_EVENTS.SPEAKER_RECOVERED]: [WindowReference]
  [PROVIDER_EVENTS.RECONNECTING]: [{ attempt: number; maxAttempts: number }]
  /** Says whether all that was said meanwhile is still to come. */
  [PROVIDER_EVENTS.RECONNECTED]: [{ isWhole: boolean }]
  /** What the recording lacks by now. It goes on without a connection, and ends when it has one and lacks anything else. */
  [PROVIDER_EVENTS.RECONNECT_FAILED]: [WindowReference & { lacked: RecordingNeed }]
}
