import type { RecordingFormat } from '#shared/media/meeting-recording.ts'
import {
  playbackAudioGraph,
  SOURCE_TRACK_ROLES,
  sourceTrackGraph,
  STITCH_SILENCE,
  stitchGraph,
  type AudioPlacement
} from './filter-graphs.ts'
import type { SegmentFile } from './validate-capture.ts'

export const PLAYBACK_VIDEO_GOP = 30
export const PLAYBACK_SOURCE_TRACK_BITRATE = 32_000
const PLAYBACK_MIX_AAC_BITRATE = 48_000

const HEAD = ['-hide_banner', '-loglevel', 'error', '-threads', '1']
/** The index stands first, where a player and the uploader look for it. */
const FAST_START = ['-movflags', '+faststart']

export const QUALITY_VIDEO_ENCODERS = {
  h264_videotoolbox: ['-c:v', 'h264_videotoolbox', '-q:v', '65', '-b:v', '0', '-profile:v', 'high'],
  h264_mf: ['-c:v', 'h264_mf', '-hw_encoding', '1', '-rate_control', 'quality', '-quality', '75'],
  libx264: ['-c:v', 'libx264', '-preset', 'superfast', '-crf', '23'],
  libvpx: ['-c:v', 'libvpx', '-deadline', 'realtime', '-cpu-used', '8', '-crf', '10', '-b:v', '4M']
}

export type StitchEncoder = keyof typeof QUALITY_VIDEO_ENCODERS

/** For MP4. WebM has one encoder on all systems. */
export const STITCH_VIDEO_ENCODERS: Partial<Record<NodeJS.Platform, StitchEncoder>> = {
  darwin: 'h264_videotoolbox',
  win32: 'h264_mf',
  linux: 'libx264'
}

export interface AudioInputs extends AudioPlacement {
  /** The microphone's WAV file, then that of the computer's sound. */
  paths: string[]
}

export interface PlaybackPlan {
  format: RecordingFormat
  segments: readonly SegmentFile[]
  audio?: AudioInputs
  /** Encodes all segments anew, at this size; without it the first one is copied. */
  stitch?: { encoder: StitchEncoder; size?: { width: number; height: number } }
  /** Where the video is known to end too early, the sound goes on without it. */
  keepsAllSound?: boolean
}

export function playbackArguments({ format, segments, audio, stitch, keepsAllSound }: PlaybackPlan, output: string): string[] {
  const videos = stitch ? segments : segments.slice(0, 1)
  const hasVideo = videos.length > 0
  const endsWithVideo = hasVideo && audio !== undefined && !keepsAllSound
  // Each has a graph of its own: in one with the video, sound that is padded without end keeps FFmpeg 5 running for ever.
  const graphs = [
    ...(audio ? [playbackAudioGraph(audio, { videoInputs: videos.length, isExtended: endsWithVideo })] : []),
    ...(stitch ? [stitchGraph(videos, stitch.size) + (audio ? `;${STITCH_SILENCE}anullsink` : '')] : [])
  ]
  const audioMap = audio ? '[audio]' : stitch && STITCH_SILENCE
  const videoCodec = stitch ? [...QUALITY_VIDEO_ENCODERS[stitch.encoder], '-g', String(PLAYBACK_VIDEO_GOP)] : ['-c:v', 'copy']
  const audioCodec = format === 'mp4' ? ['-c:a', 'aac', '-b:a', String(PLAYBACK_MIX_AAC_BITRATE)] : ['-c:a', 'libopus']
  return [
    ...HEAD,
    ...videos.flatMap(({ path }) => input(format, path)),
    ...(audio?.paths ?? []).flatMap((path) => input('wav', path)),
    ...graphs.flatMap((graph) => ['-filter_complex', graph]),
    ...(hasVideo ? ['-map', stitch ? '[video]' : '0:v:0'] : []),
    ...(audioMap ? ['-map', audioMap] : []),
    ...(hasVideo ? videoCodec : []),
    ...(audioMap ? audioCodec : []),
    ...(format === 'mp4' ? FAST_START : []),
    ...(endsWithVideo ? ['-shortest'] : []),
    ...['-y', output]
  ]
}

/** One run of FFmpeg writes both tracks. */
export function sourceTrackArguments(audio: AudioInputs, outputs: readonly string[]): string[] {
  const encoding = ['-c:a', 'aac', '-b:a', String(PLAYBACK_SOURCE_TRACK_BITRATE), '-ac', '1', ...FAST_START, '-f', 'mp4']
  const tracks = SOURCE_TRACK_ROLES.flatMap(({ name }, index) => ['-map', `[${name}]`, ...encoding, '-y', outputs[index]!])
  return [...HEAD, ...audio.paths.flatMap((path) => input('wav', path)), '-filter_complex', sourceTrackGraph(audio), ...tracks]
}

/** Left to guess the format, FFmpeg would take a file for a list, and put what that names into the video. */
function input(format: RecordingFormat | 'wav', path: string): string[] {
  return ['-f', format, '-i', path]
}
