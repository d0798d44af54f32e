import { link, lstat, realpath, rename, rm } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { errorCode, ownBytes, withFile } from '../session/disk.ts'
import { isFlat, playbackFile, type SessionManifest } from '../session/session-folder.ts'
import { formatOf } from './validate-capture.ts'

export const MICROPHONE_TRACK = 'processed/microphone.m4a'
export const SYSTEM_TRACK = 'processed/system.m4a'

export async function isFinished(path: string): Promise<boolean> {
  return (await ownBytes(path)) > 0
}

/** False for a folder that is a link to somewhere else; fails when it is not there. */
export async function isInLayout(root: string, folder: 'raw' | 'processed'): Promise<boolean> {
  return relative(await realpath(root), await realpath(join(root, folder))) === folder
}

/** The playback and the two source tracks, when an export has made them all. */
export async function completedPlaybackFiles(root: string, manifest: SessionManifest): Promise<[string, string, string] | undefined> {
  if (isFlat(manifest)) return undefined
  const playback = playbackFile(manifest, formatOf(manifest))
  const { status, microphoneFile, systemFile } = manifest.sourceTracks ?? {}
  if (manifest.playbackExport?.file !== playback || status !== 'complete') return undefined
  if (microphoneFile !== MICROPHONE_TRACK || systemFile !== SYSTEM_TRACK) return undefined
  if (!(await isInLayout(root, 'processed').catch(() => false))) return undefined
  const paths: [string, string, string] = [join(root, playback), join(root, MICROPHONE_TRACK), join(root, SYSTEM_TRACK)]
  return (await Promise.all(paths.map(isFinished))).every(Boolean) ? paths : undefined
}

/** Gives a whole file its final name, and never replaces a finished one. */
export async function atomicMove(draft: string, path: string): Promise<void> {
  // Else a disk that is pulled out now may keep the name, and half the file for good.
  await withFile(draft, 'r+', (file) => file.sync())
  const present = await lstat(path).catch(() => undefined)
  // What a power cut leaves of an earlier export.
  if (present?.isFile() && present.size === 0) await rm(path)
  try {
    await link(draft, path)
  } catch (error) {
    if (errorCode(error) === 'EEXIST' || (await isFinished(path))) throw error
    // Memory sticks and many network folders have no hard links.
    return await rename(draft, path)
  }
  await rm(draft)
}
