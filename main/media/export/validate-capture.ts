/*
 * Decides what of a session can go into an export and how its sound lines up with its picture.
 * Sound is settled first, because the choice of video depends on whether there is any; the clocks
 * of both then give the offset. Where the manifest does not vouch for whole sound, a salvage is
 * tried, which can rewrite the journal and the WAV headers on disk. It fails when neither sound
 * nor picture is left.
 */
import { join } from 'node:path'
import type { RecordingFormat } from '#shared/media/meeting-recording.ts'
import { AUDIO_JOURNAL } from '../session/audio-journal.ts'
import { capturedBytes, exists } from '../session/disk.ts'
import { clockNs, secondsBetween } from '../session/monotonic-clock.ts'
import { captureFile, inputFolder, isFlat, type SessionManifest, type VideoSegment } from '../session/session-folder.ts'
import { WAV_FILES } from '../session/wav.ts'
import { isPlainObject, recordingFormat, validFormat } from '../value-checks.ts'
import { exportError } from './export-error.ts'
import { hasMediaSamples } from './media-samples.ts'
import { salvageAudio } from './salvage-audio.ts'

/**
 * Entries of the manifest's list beyond this many are not looked at.
 */
const MAX_SEGMENTS = 32

export interface SegmentFile {
  path: string
  /**
   * Undefined only for a single capture file whose manifest holds no usable clock.
   */
  start: bigint | undefined
}

/** What of a session can be exported. */
export interface CaptureContents {
  format: RecordingFormat
  /** The earliest first. */
  videoSegments: SegmentFile[]
  hasVideo: boolean
  hasAudio: boolean
  /** The sound had to be salvaged. */
  recovered: boolean
  multiEpoch: boolean
  videoStart: bigint | undefined
  /** How much later than the video the sound begins. */
  audioOffsetSeconds: number
  /** With the salvaged sound. */
  session: SessionManifest
}

export function formatOf(manifest: SessionManifest): RecordingFormat {
  if (!validFormat(manifest.format)) throw exportError(`unsupported capture format ${String(manifest.format)}`)
  return recordingFormat(manifest)
}

/** The segments that the manifest names; none for a capture that was never resumed. */
export function declaredSegments(manifest: SessionManifest): Partial<VideoSegment>[] {
  return !isFlat(manifest) && Array.isArray(manifest.videoSegments) ? manifest.videoSegments : []
}

export async function validateCapture(root: string, manifest: SessionManifest): Promise<CaptureContents> {
  const format = formatOf(manifest)
  const folder = inputFolder(root, manifest)
  const recorded = isPlainObject(manifest.audio) ? manifest.audio : {}
  const hasWavs = (await Promise.all(WAV_FILES.map((name) => exists(join(folder, name))))).every(Boolean)
  // Needs both WAV files, and runs when the sound was not marked as received or was marked
  // partial. If nothing can be salvaged, the manifest's own metadata stands.
  const salvaged = hasWavs && (recorded.received !== true || recorded.partial === true) ? await salvageAudio(folder) : undefined
  const audio = salvaged ?? recorded
  const hasAudio = hasWavs && audio.received === true

  const videoSegments = await videoSegmentsFor(root, manifest, hasAudio)
  const hasVideo = videoSegments.length > 0
  if (!hasVideo && !hasAudio) {
    // Tells files that are there but hold nothing usable from a capture that is absent.
    const isThere = hasWavs || (await exists(join(folder, captureFile(format))))
    throw exportError(isThere ? 'nothing was captured' : `missing capture.${format}`)
  }
  const multiEpoch = hasAudio && Array.isArray(audio.epochs) && audio.epochs.length > 1
  if (multiEpoch && !(await exists(join(folder, AUDIO_JOURNAL)))) throw exportError(`missing ${AUDIO_JOURNAL}`)

  const [videoStart, audioStart] = [videoSegments[0]?.start, clockNs(audio.soundStartMonotonicNs ?? audio.firstEstimatedStartMonotonicNs)]
  let audioOffsetSeconds = 0
  // With only one of the two there is nothing to align, so missing clocks are no error and the
  // offset stays 0.
  if (hasVideo && hasAudio) {
    if (videoStart === undefined || audioStart === undefined) throw exportError('capture clocks are missing')
    audioOffsetSeconds = secondsBetween(videoStart, audioStart)
  }
  // The salvaged metadata replaces the manifest's in this copy only; session.json is not written
  // here.
  const session = salvaged ? { ...manifest, audio: salvaged } : manifest
  return {
    format,
    videoSegments,
    hasVideo,
    hasAudio,
    recovered: salvaged !== undefined,
    multiEpoch,
    videoStart,
    audioOffsetSeconds,
    session
  }
}

async function videoSegmentsFor(root: string, manifest: SessionManifest, hasAudio: boolean): Promise<SegmentFile[]> {
  const format = formatOf(manifest)
  const fallbackStart = clockNs(manifest.videoStartedMonotonicNs) ?? clockNs(manifest.sessionStartMonotonicNs)
  const declared = declaredSegments(manifest)
  if (declared.length === 0) {
    const path = join(inputFolder(root, manifest), captureFile(format))
    // A header without a picture, as a crash in the first second leaves it, would cost the sound.
    const isUsable = (await capturedBytes(path)) > 0 && (!hasAudio || (await hasMediaSamples(path, format)))
    return isUsable ? [{ path, start: fallbackStart }] : []
  }
  // Allows capture, capture-1 and so on up to capture-999 directly in raw, but not -0 or -01, so a
  // manifest cannot name a path elsewhere.
  const ownFile = new RegExp(`^raw/capture(-[1-9]\\d{0,2})?\\.${format}$`)
  const kept: { path: string; start: bigint }[] = []
  for (const [index, segment] of declared.slice(0, MAX_SEGMENTS).entries()) {
    // Only the first declared segment may borrow the session's start; a later one without its own
    // clock could not be placed and is skipped.
    const start = clockNs(segment?.videoStartedMonotonicNs) ?? (index === 0 ? fallbackStart : undefined)
    if (start === undefined || typeof segment?.file !== 'string' || !ownFile.test(segment.file)) continue
    const path = join(root, segment.file)
    // Declared segments must hold media samples even when there is no sound, unlike the single
    // file above.
    if ((await capturedBytes(path)) > 0 && (await hasMediaSamples(path, format))) kept.push({ path, start })
  }
  // Subtracting as bigint before converting keeps the sign right for large clock values. The first
  // segment after sorting supplies the video start.
  return kept.sort((a, b) => Number(a.start - b.start))
}
