import { VIDEO_RESOLUTIONS, type VideoResolution } from '#shared/media/capture-diagnostics.ts'
import type { RecordingFormat } from '#shared/media/meeting-recording.ts'
import {
  getMeetingMediaCaptureVideoBitrate,
  getMeetingMediaRecordingFormat,
  getMeetingMediaRecordingResolution,
  meetingMediaVideoBitrateFor
} from '../recording-options.ts'

export const CAPTURE_FRAME_RATE = 15
export const CAPTURE_SOURCE_FRAME_RATE_MAX = 30

/** WebM videos have these sizes too. */
export const MP4_RESOLUTIONS: Record<VideoResolution, { width: number; height: number }> = {
  '2160p': { width: 3840, height: 2160 },
  '1080p': { width: 1920, height: 1080 },
  '720p': { width: 1280, height: 720 }
}

const MEETING_MEDIA_WEBM_MIME_TYPE = 'video/webm;codecs=vp8'
const MEETING_MEDIA_MP4_MIME_TYPE = 'video/mp4;codecs=avc1.4D4028'
const MP4_MIME_CANDIDATES: Record<VideoResolution, string[]> = {
  '2160p': ['video/mp4;codecs=avc1.640033', 'video/mp4;codecs=avc1.4D0033'],
  '1080p': [MEETING_MEDIA_MP4_MIME_TYPE, 'video/mp4;codecs=avc1.640028'],
  '720p': ['video/mp4;codecs=avc1.4D401F', 'video/mp4;codecs=avc1.64001F']
}

/** How a capture is to be encoded. */
export interface CaptureEncoding {
  format: RecordingFormat
  requestedResolution: VideoResolution
  resolution: VideoResolution
  mimeType: string
  videoBitsPerSecond: number
}

export type VideoChoice = Pick<CaptureEncoding, 'format' | 'requestedResolution' | 'resolution'>

export function storedVideoChoice(): VideoChoice {
  const resolution = getMeetingMediaRecordingResolution()
  return { format: getMeetingMediaRecordingFormat(), requestedResolution: resolution, resolution }
}

/** The resolutions to try, from the preferred one downwards. */
export function resolutionLadderFor(preference: VideoResolution): VideoResolution[] {
  return VIDEO_RESOLUTIONS.slice(VIDEO_RESOLUTIONS.indexOf(preference))
}

export function nextResolutionFor(resolution: VideoResolution): VideoResolution | undefined {
  return resolutionLadderFor(resolution)[1]
}

/** Undefined where the browser cannot encode that. */
export function encodingFor({ format, requestedResolution, resolution }: VideoChoice, isSupported: (mimeType: string) => boolean) {
  const mimeType = mimeTypeFor(format, resolution, isSupported)
  const videoBitsPerSecond = meetingMediaVideoBitrateFor(format, resolution, getMeetingMediaCaptureVideoBitrate())
  return mimeType ? { format, requestedResolution, resolution, mimeType, videoBitsPerSecond } : undefined
}

function mimeTypeFor(format: RecordingFormat, resolution: VideoResolution, isSupported: (mimeType: string) => boolean) {
  return (format === 'webm' ? [MEETING_MEDIA_WEBM_MIME_TYPE] : MP4_MIME_CANDIDATES[resolution]).find(isSupported)
}

/** Both sides may be as long as the long one, so that an upright source fits too. A source of the ideal size needs no more fitting here. */
export function captureConstraintsFor(resolution: VideoResolution) {
  const { width, height } = MP4_RESOLUTIONS[resolution]
  return {
    width: { max: width, ideal: width },
    height: { max: width, ideal: height },
    frameRate: { max: CAPTURE_SOURCE_FRAME_RATE_MAX },
    resizeMode: 'crop-and-scale'
  }
}

/** Fails unless the source has kept to the constraints. */
export function verifyCaptureTrack(track: MediaStreamTrack, resolution: VideoResolution): void {
  const { width = 0, height = 0, frameRate = 0 } = track.getSettings()
  if (![width, height, frameRate].every((value) => Number.isFinite(value) && value > 0))
    throw new Error('The capture source did not report usable video dimensions.')
  if (Math.max(width, height) > MP4_RESOLUTIONS[resolution].width || frameRate > CAPTURE_SOURCE_FRAME_RATE_MAX)
    throw new Error(`The capture source reported ${width}x${height}@${frameRate} outside the selected bounds.`)
}

/** The encoder could not start at this size; a smaller one may do. */
export function isEncodingInitializationError(failure: unknown): boolean {
  return failure instanceof Error && failure.name === 'EncodingError' && /encoder\s+initiali[sz](ation|e)/i.test(failure.message)
}
