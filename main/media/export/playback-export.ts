import { isAbsolute } from 'node:path'
import { errorCode } from '../session/disk.ts'
import { shareWork } from '../share-work.ts'
import { requirePrivateFolder } from '../session/private-folder.ts'
import { readSession } from '../session/session-folder.ts'
import { exportError, FOLDER_UNUSABLE, NO_ROOM } from './export-error.ts'
import { ExportRun, type ExportResult, type ExportSettings } from './export-run.ts'
import { completedPlaybackFiles } from './processed-files.ts'
import { removeRawFiles, type PruneResult } from './remove-raw-files.ts'
import { endFfmpegRuns } from './run-ffmpeg.ts'
import { validateCapture } from './validate-capture.ts'

export const DEFAULT_TIMEOUT_MS = 120_000

// By session folder. Both write its manifest, so only one of them works in a folder at a time.
const runningExports = new Map<string, Promise<ExportResult>>()
const runningPrunes = new Map<string, Promise<PruneResult>>()

/** Makes one file that plays of a session's picture and sound. Whoever asks meanwhile gets the same outcome. */
export async function exportMeetingPlayback(root: string, settings: Partial<ExportSettings> = {}): Promise<ExportResult> {
  if (!isAbsolute(root)) throw exportError('an absolute capture root is required')
  const { ffmpegPath = 'ffmpeg', timeoutMs = DEFAULT_TIMEOUT_MS } = settings
  return await shareWork(runningExports, root, async () => {
    await runningPrunes.get(root)?.catch(() => {})
    return await exportSession(root, { ffmpegPath, timeoutMs }).catch((error: unknown) => Promise.reject(inPlainWords(error)))
  })
}

/** Frees the room of the raw files of a session whose export holds all of them. */
export async function pruneRawCapture(root: string): Promise<PruneResult> {
  if (!isAbsolute(root)) return { pruned: false, reason: 'invalid-root' }
  if (runningExports.has(root)) return { pruned: false, reason: 'export-running' }
  return await shareWork(runningPrunes, root, () => removeRawFiles(root))
}

/** When the app quits. Settles once the exports have removed their unfinished files. */
export async function abandonExports(): Promise<void> {
  endFfmpegRuns()
  await Promise.allSettled(runningExports.values())
}

async function exportSession(root: string, settings: ExportSettings): Promise<ExportResult> {
  const manifest = await readSession(root)
  if (!manifest) throw exportError('session.json is missing or invalid')
  await requirePrivateFolder(root)
  if (!manifest.rawPruned) return await new ExportRun(root, await validateCapture(root, manifest), settings).run()

  const [path] = (await completedPlaybackFiles(root, manifest)) ?? []
  if (path) return { path, alignment: 'estimated', sourceTracks: manifest.sourceTracks }
  // The pruning may have been cut short.
  const unexported = { ...manifest, rawPruned: undefined, playbackExport: undefined, sourceTracks: undefined }
  const contents = await validateCapture(root, unexported).catch((cause: unknown) => {
    throw exportError('the original capture was removed after processing', { cause })
  })
  return await new ExportRun(root, contents, settings).run()
}

/** What the disk says names paths and calls, and would reach the page. */
function inPlainWords(cause: unknown): unknown {
  const code = errorCode(cause)
  if (!code) return cause
  return exportError(code === 'ENOSPC' ? NO_ROOM : `${FOLDER_UNUSABLE} (${code})`, { cause })
}
