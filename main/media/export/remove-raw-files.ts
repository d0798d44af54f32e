/*
 * Deletes a session's raw capture and WAV files once a finished export stands in for them. The
 * manifest must be readable, the export complete and no reason to keep the originals found;
 * otherwise a refusal is returned and nothing is touched. The export is flushed to disk first,
 * then the manifest records the pruning, and only then do the files go.
 */
import { lstat, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { syncFolder } from '#native/settings-store/replace-file.ts'
import { withFile } from '../session/disk.ts'
import { captureFile, readSession, writeSession, type SessionManifest } from '../session/session-folder.ts'
import { WAV_FILES } from '../session/wav.ts'
import { completedPlaybackFiles, isInLayout } from './processed-files.ts'
import { declaredSegments, formatOf } from './validate-capture.ts'

type Refusal =
  | 'invalid-root'
  | 'export-running'
  | 'unreadable-session'
  | 'incomplete'
  | 'partial'
  | 'recovered'
  | 'transcoded'
  | 'segments-left-out'
  | 'damaged'
  | 'raw-outside-layout'
  | 'missing-raw'

export type PruneResult = { pruned: false; reason: Refusal } | { pruned: true; freedBytes: number }

/** Removes the capture and the two WAV files, but only where the export is a whole copy of them and is safe on the disk. */
export async function removeRawFiles(root: string): Promise<PruneResult> {
  const manifest = await readSession(root)
  if (!manifest) return { pruned: false, reason: 'unreadable-session' }
  const exported = await completedPlaybackFiles(root, manifest)
  if (!exported) return { pruned: false, reason: 'incomplete' }
  const reason = await reasonToKeep(root, manifest)
  if (reason) return { pruned: false, reason }

  const files = [captureFile(formatOf(manifest)), ...WAV_FILES].map((name) => `raw/${name}`)
  // A manifest already marked means an earlier pruning got this far, so this call just removes
  // what is left.
  if (!manifest.rawPruned) {
    for (const path of exported) await withFile(path, 'r+', (file) => file.sync())
    await syncFolder(join(root, 'processed'))
    const rawPruned = { at: new Date().toISOString(), files }
    // Written before the first deletion: if the work is cut short, the manifest already tells that
    // raw files may be gone.
    await writeSession(root, { ...manifest, rawPruned }, { token: `prune-${process.pid}-${Date.now()}`, flush: true })
    await syncFolder(root)
  }
  let freedBytes = 0
  // A file that is absent or cannot be removed counts as 0 bytes and does not stop the others, so
  // a repeated call can succeed with nothing freed.
  for (const file of files) freedBytes += await removeFile(join(root, file)).catch(() => 0)
  return { pruned: true, freedBytes }
}

async function reasonToKeep(root: string, manifest: SessionManifest): Promise<Refusal | undefined> {
  if (manifest.partial === true) return 'partial'
  if (manifest.recovery) return 'recovered'
  // An export without a stated mode counts as a copy.
  if ((manifest.playbackExport?.video?.mode ?? 'copy') !== 'copy') return 'transcoded'
  if (declaredSegments(manifest).length > 1) return 'segments-left-out'
  if (manifest.playbackExport?.video?.damaged) return 'damaged'
  return await isInLayout(root, 'raw').then(
    (isOwn) => (isOwn ? undefined : 'raw-outside-layout'),
    () => 'missing-raw'
  )
}

async function removeFile(path: string): Promise<number> {
  // Does not follow links: a link or a folder under this name stays and frees nothing.
  const entry = await lstat(path)
  if (!entry.isFile()) return 0
  await rm(path)
  return entry.size
}
