/*
 * Keeps the format, resolution and bitrate of recordings as settings of the device and turns them
 * into a number for the recorder. Each setting reads stored text through `oneOf`, so a missing or
 * unknown text gives its default. The bitrate lookup takes all three values as arguments and reads
 * no setting itself.
 */
import { translate } from '#packages/i18n/index.ts'
import type { VideoResolution } from '#shared/media/capture-diagnostics.ts'
import type { RecordingFormat } from '#shared/media/meeting-recording.ts'
import { deviceSetting } from './device-setting.ts'

/**
 * The labels are translated once, when the module loads.
 */
export const RESOLUTION_OPTIONS = [
  { value: '2160p', label: translate('desktop:meetingMedia.4kResolution', '4K UHD (2160p)') },
  { value: '1080p', label: translate('desktop:meetingMedia.1080pResolution', 'Full HD (1080p)') },
  { value: '720p', label: translate('desktop:meetingMedia.720pResolution', 'HD (720p)') }
] as const

/**
 * A new key here also has to go into the list that the bitrate setting accepts, or it would read
 * back as 'auto'.
 */
const CAPTURE_BITS_PER_SECOND = { '600k': 600_000, '1m': 1_000_000, '2m': 2_000_000, '4m': 4_000_000 }

/** What "auto" stands for. */
const VIDEO_BITRATES: Record<RecordingFormat, Record<VideoResolution, number>> = {
  mp4: { '2160p': 40_000_000, '1080p': 4_000_000, '720p': 2_500_000 },
  webm: { '2160p': 50_000_000, '1080p': 800_000, '720p': 800_000 }
}

export type CaptureVideoBitrate = 'auto' | keyof typeof CAPTURE_BITS_PER_SECOND

export const {
  get: getMeetingMediaRecordingFormat,
  set: setMeetingMediaRecordingFormat,
  subscribe: subscribeMeetingMediaRecordingFormat
} = deviceSetting({
  key: 'kiroa-desktop-meeting-media-recording-format',
  parse: oneOf<RecordingFormat>(['mp4', 'webm'], 'mp4'),
  failure: 'Unable to save the recording format on this device.',
  isAnnounced: true
})

/**
 * Exports no subscribe, unlike the format, so a reader learns of a change only by calling get
 * again.
 */
export const { get: getMeetingMediaRecordingResolution, set: setMeetingMediaRecordingResolution } = deviceSetting({
  key: 'kiroa-desktop-meeting-media-recording-resolution',
  parse: oneOf<VideoResolution>(['2160p', '1080p', '720p'], '1080p'),
  failure: 'Unable to save the recording resolution on this device.'
})

export const { get: getMeetingMediaCaptureVideoBitrate, set: setMeetingMediaCaptureVideoBitrate } = deviceSetting({
  key: 'kiroa-desktop-meeting-media-capture-video-bitrate',
  parse: oneOf<CaptureVideoBitrate>(['auto', '600k', '1m', '2m', '4m'], 'auto'),
  failure: 'Unable to save the capture video bitrate on this device.'
})

/** The bits per second that the recorder is asked for. */
export function meetingMediaVideoBitrateFor(format: RecordingFormat, resolution: VideoResolution, setting: CaptureVideoBitrate): number {
  // A fixed setting overrides both format and resolution: webm at 1080p gives 800,000 on 'auto'
  // but 2,000,000 on '2m', and so does mp4.
  return setting === 'auto' ? VIDEO_BITRATES[format][resolution] : CAPTURE_BITS_PER_SECOND[setting]
}

/**
 * The match is exact, and undefined matches nothing. As a hoisted declaration it can be called by
 * the settings above while the module loads.
 */
function oneOf<Value extends string>(values: Value[], fallback: Value) {
  return (text: string | undefined): Value => values.find((value) => value === text) ?? fallback
}
