import { createHash } from 'node:crypto'
import { lstat, readdir, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, isAbsolute, join, sep } from 'node:path'
import { app } from '#native/shell/app.ts'
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import type { ExportResult } from '../export/export-run.ts'
import { mediaState } from '../media-state.ts'
import { capturedBytes, exists, ownBytes, totalBytes } from '../session/disk.ts'
import { inputFolder, isFlat, MANIFEST, playbackFile, readSession, SESSION_FOLDER_PREFIX } from '../session/session-folder.ts'
import { isCount, recordingFormat } from '../value-checks.ts'

export const MEETING_FOLDER_PREFIX = 'meeting-'
const MAX_STORAGE_WALK_ENTRIES = 512
const MAX_MANIFEST_BYTES = 256 * 1024

/** Where new recordings go, or those of one meeting. */
export function recordingDirectory(meetingId?: string): string {
  const base = mediaState.outputDirectory ?? getMeetingMediaDefaultRecordingsDirectory()
  return meetingId ? join(base, meetingFolderName(meetingId)) : base
}

/** A folder that the user has chosen may be on a disk that is only unplugged. */
export async function isOutOfReach(root: string): Promise<boolean> {
  return !root.startsWith(getMeetingMediaDefaultRecordingsDirectory() + sep) && !(await exists(root))
}

/** On Windows not among the user's data, which may travel with them over the network. */
function getMeetingMediaDefaultRecordingsDirectory(): string {
  const userData = app.getPath('userData')
  if (process.platform !== 'win32') return join(userData, 'Recordings')
  const local = [process.env.LOCALAPPDATA ?? '', join(homedir(), 'AppData', 'Local')].find((folder) => isAbsolute(folder))
  if (!local) throw new Error('Could not resolve a local Windows recordings directory')
  return join(local, basename(userData), 'Recordings')
}

function meetingFolderName(meetingId: string): string {
  const isSafe = /^[\w.-]{1,80}$/.test(meetingId)
  return MEETING_FOLDER_PREFIX + (isSafe ? meetingId : createHash('sha256').update(meetingId).digest('hex').slice(0, 32))
}

export async function recordingFolderBytes(root: string): Promise<number> {
  const folders = [root]
  let [bytes, visited] = [0, 0]
  for (let folder = folders.pop(); folder; folder = folders.pop()) {
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (++visited > MAX_STORAGE_WALK_ENTRIES) return bytes
      if (entry.isDirectory()) folders.push(join(folder, entry.name))
      else bytes += await ownBytes(join(folder, entry.name))
    }
  }
  return bytes
}

/** Whether the folder is this recording's own, and may be removed with all that is in it. */
export async function ownsRecordingFolder({ root, sessionId }: RecordingIndexEntry): Promise<boolean> {
  if (!isAbsolute(root) || !basename(root).startsWith(SESSION_FOLDER_PREFIX)) return false
  const folder = await lstat(root).catch(() => undefined)
  return folder?.isDirectory() === true && (await readSession(root))?.sessionId === sessionId
}

/** For a recording of which the index knows only the start. The files are asked last: an export may have pruned them. */
export async function measureVideoBytes(root: string): Promise<number | undefined> {
  const manifest = await readSession(root)
  if (!manifest) return undefined
  if (isCount(manifest.videoBytes)) return manifest.videoBytes
  const folder = inputFolder(root, manifest)
  const files = (await readdir(folder).catch(() => [])).filter((name) => /^capture(-\d+)?\.(webm|mp4)$/.test(name))
  return files.length === 0 && manifest.rawPruned ? undefined : await totalBytes(files.map((name) => join(folder, name)))
}

/** The playback that an earlier run of the app has left for exactly this recording. */
export async function getCompletedPlayback(entry: RecordingIndexEntry): Promise<ExportResult | undefined> {
  const { root } = entry
  const manifest = (await capturedBytes(join(root, MANIFEST))) <= MAX_MANIFEST_BYTES ? await readSession(root) : undefined
  if (!manifest) return undefined
  const file = playbackFile(manifest, recordingFormat(entry))
  const path = join(root, file)
  const isComplete =
    (['sessionId', 'recordingId', 'meetingId'] as const).every((id) => manifest[id] === entry[id]) &&
    [manifest, entry].every(({ partial, videoBytes = 0 }) => !partial || videoBytes > 0) &&
    recordingFormat(manifest) === recordingFormat(entry) &&
    manifest.playbackExport?.file === file &&
    manifest.playbackExport.alignment === 'estimated' &&
    (isFlat(manifest) || manifest.sourceTracks?.status === 'complete') &&
    (await capturedBytes(path)) > 0 &&
    (await liesWithin(root, path).catch(() => false))
  return isComplete ? { path, alignment: 'estimated' } : undefined
}

async function liesWithin(folder: string, path: string): Promise<boolean> {
  return (await realpath(path)).startsWith((await realpath(folder)) + sep)
}
