import { readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { MeetingMediaVideoDiagnostics } from '#shared/media/capture-diagnostics.ts'
import type { RecordingFormat, SourceTracks } from '#shared/media/meeting-recording.ts'
import { isPlainObject } from '../value-checks.ts'
import type { AudioMetadata } from './audio-tally.ts'

// A recording is one folder: its manifest, "raw" with all that was captured, and "processed" with what the export makes of it.
// Older builds put all files beside the manifest.

export const SESSION_FOLDER_PREFIX = 'meeting-media-'
export const MANIFEST = 'session.json'
export const STORAGE_LAYOUT = 'raw-processed-v1'

/** A capture begins a new file each time that its page comes back from a reload. */
export interface VideoSegment {
  file: string
  videoStartedMonotonicNs?: string
  bytes: number
}

/** How a playback's video was made. */
export interface VideoRecord {
  mode: 'copy' | 'stitched' | 'unknown'
  /** FFmpeg could not read all of the raw files. */
  damaged?: true
  droppedSegments?: number
  fallbackFrom?: string
  fallbackReason?: string
  encoder?: string
  segments?: number
  fps?: number
  gop?: number
}

/** What is read again of a manifest, as this app writes it. Other fields are there for whoever looks into a failure. */
export interface SessionManifest {
  [field: string]: unknown
  sessionId?: string
  recordingId?: string
  meetingId?: string
  format?: RecordingFormat
  storageLayout?: string
  audio?: Partial<AudioMetadata> & { capability?: string; source?: string }
  sessionStartMonotonicNs?: string
  videoStartedMonotonicNs?: string
  /** Where the live transcript stood when the video began. */
  transcriptOffsetMs?: number
  videoCapture?: MeetingMediaVideoDiagnostics
  videoSegments?: VideoSegment[]
  partial?: boolean
  videoBytes?: number
  recovery?: { at: string; audio?: 'rebuilt-from-journal' | 'missing'; video?: 'missing' }
  playbackExport?: { file: string; alignment: 'estimated'; uncertainty: 'unknown'; video?: VideoRecord }
  sourceTracks?: SourceTracks
  rawPruned?: { at: string; files: string[] }
}

export function safeName(sessionId: string | undefined): string {
  return sessionId ? sessionId.replace(/[^\w.-]/g, '_').slice(0, 80) : 'session'
}

export function isFlat(manifest: SessionManifest): boolean {
  return manifest.storageLayout !== STORAGE_LAYOUT
}

export function inputFolder(root: string, manifest: SessionManifest): string {
  return isFlat(manifest) ? root : join(root, 'raw')
}

/** Segments count from 1, and the first has no number in its name. */
export function captureFile(format: RecordingFormat, index = 1): string {
  return index === 1 ? `capture.${format}` : `capture-${index}.${format}`
}

export function playbackName(format: RecordingFormat): string {
  return `playback.${format}`
}

/** As the manifest names it. */
export function playbackFile(manifest: SessionManifest, format: RecordingFormat): string {
  return isFlat(manifest) ? playbackName(format) : `processed/${playbackName(format)}`
}

/** Nothing when it cannot be read or is no object. */
export async function readSession(root: string): Promise<SessionManifest | undefined> {
  try {
    const manifest: unknown = JSON.parse(await readFile(join(root, MANIFEST), 'utf8'))
    return isPlainObject(manifest) ? manifest : undefined
  } catch {
    return undefined
  }
}

/** Replaces the manifest whole; with `flush` its text is on the disk before it takes the old one's place. */
export async function writeSession(root: string, manifest: SessionManifest, { token = 'draft', flush = false } = {}): Promise<void> {
  const draft = join(root, `.session-${token}.json`)
  try {
    await writeFile(draft, JSON.stringify(manifest, null, 2), { flush, mode: 0o600 })
    await rename(draft, join(root, MANIFEST))
  } catch (error) {
    await rm(draft, { force: true }).catch(() => {})
    throw error
  }
}
