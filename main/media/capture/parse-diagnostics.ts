/*
 * Turns unknown values into typed diagnostics, or into undefined when they do not fit. Small
 * builders apply the shared bounds, and two schemas are put together from them, a lenient one for
 * recorder errors and a strict one for video figures. Both parsers use `safeParse`, so a bad value
 * does not throw.
 */
import * as z from 'zod'
import {
  DIAGNOSTIC_BOUNDS,
  VIDEO_RESOLUTIONS,
  type MeetingMediaVideoDiagnostics,
  type RecorderDiagnostic
} from '#shared/media/capture-diagnostics.ts'

const text = (most: number) => z.string().min(1).max(most)
/**
 * Both ends are included: 0 and `most` pass. The `.positive()` added below takes the 0 away again
 * for sizes and rates that must be real.
 */
const upTo = (most: number) => z.number().min(0).max(most)
const pixels = upTo(DIAGNOSTIC_BOUNDS.pixels).positive()
const frameRate = upTo(DIAGNOSTIC_BOUNDS.frameRate).positive()
const bitsPerSecond = upTo(DIAGNOSTIC_BOUNDS.bitsPerSecond).positive()
const mimeType = text(DIAGNOSTIC_BOUNDS.mimeType)
const track = z.strictObject({ width: pixels, height: pixels, frameRate })

/** Lenient, since it tells of something broken: a size may be 0, and what is unknown is left out. */
const recorderDiagnostic = z.object({
  name: text(DIAGNOSTIC_BOUNDS.name),
  message: text(DIAGNOSTIC_BOUNDS.message),
  captureState: z.enum(['inactive', 'recording', 'paused', 'unknown']),
  selectedFormat: z.enum(['webm', 'mp4']),
  requestedMimeType: mimeType,
  actualMimeType: mimeType,
  trackReadyState: z.enum(['live', 'ended', 'unknown']),
  videoTrackSettings: z
    .object({ width: upTo(DIAGNOSTIC_BOUNDS.pixels), height: upTo(DIAGNOSTIC_BOUNDS.pixels), frameRate: upTo(DIAGNOSTIC_BOUNDS.frameRate) })
    .partial()
})

/**
 * A single unknown key or value out of range rejects the whole object, not just that field. The
 * `partial` tracks may lack fields, but those present must be in range; `outputTarget` needs all
 * three.
 */
const videoDiagnostics = z.strictObject({
  schemaVersion: z.literal(1),
  requestedResolution: z.enum(VIDEO_RESOLUTIONS),
  activeResolution: z.enum(VIDEO_RESOLUTIONS),
  captureConstraints: z.strictObject({ widthMax: pixels, heightMax: pixels, frameRateMax: frameRate }),
  acquiredTrack: track.partial(),
  sizedTrack: track.partial(),
  outputTrack: track.partial(),
  outputTarget: track,
  requestedMimeType: mimeType,
  actualMimeType: mimeType,
  requestedVideoBitsPerSecond: bitsPerSecond.optional(),
  actualVideoBitsPerSecond: bitsPerSecond.optional(),
  firstSourceFrame: z
    .strictObject({ width: pixels, height: pixels, drawWidth: pixels, drawHeight: pixels, scale: pixels, upscaled: z.boolean() })
    .optional()
})

export function parseRecorderDiagnostic(value: unknown): RecorderDiagnostic | undefined {
  return recorderDiagnostic.safeParse(value).data
}

export function parseMeetingMediaVideoDiagnostics(value: unknown): MeetingMediaVideoDiagnostics | undefined {
  return videoDiagnostics.safeParse(value).data
}
