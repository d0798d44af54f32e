import {
  AUDIO_ENCODING,
  AUDIO_SAMPLE_RATE_HZ,
  boundVocabulary,
  type ChannelCount,
  type GatewayLanguagePreference,
  PROTOCOL_VERSION,
  type ProviderPreference,
  type StartFrame
} from '#packages/transcription-protocol/index.ts'

/** What holds for all streams of a recording. */
export interface StreamWishes {
  vocabulary: string[]
  providerPreference?: ProviderPreference
  languagePreference?: GatewayLanguagePreference
}

/** What the gateway is told about a stream before its audio. */
export interface StreamDescription extends StreamWishes {
  streamId: string
  recordingId: string
  channels: ChannelCount
  /** Answers where the stream's first audio lies on the recording's timeline, in whole milliseconds. That moves on while it connects. */
  timelineOffsetMs: () => number
}

export function buildStartFrame(stream: StreamDescription): StartFrame {
  const { languagePreference, vocabulary } = stream
  return {
    type: 'start',
    protocol_version: PROTOCOL_VERSION,
    stream_id: stream.streamId,
    profile: 'desktop_meeting',
    audio: { encoding: AUDIO_ENCODING, sample_rate_hz: AUDIO_SAMPLE_RATE_HZ, channels: stream.channels },
    timeline_offset_ms: stream.timelineOffsetMs(),
    recording_id: stream.recordingId,
    ...stream.providerPreference,
    ...(languagePreference && languagePreferenceStartFields(languagePreference)),
    ...(vocabulary.length > 0 && { vocabulary: boundVocabulary(vocabulary) })
  }
}

function languagePreferenceStartFields(language: GatewayLanguagePreference): Pick<StartFrame, 'language_mode' | 'language_code'> {
  return { language_mode: language.mode, ...(language.mode === 'single' && { language_code: language.code }) }
}
