import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { mkdir, open, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'

/** A file is written under its name with this ending, and then takes its place. */
export const DRAFT_ENDING = '.tmp'

/** Puts a private file in place whole or not at all: whatever ends the process, the old content or the new one is there. */
export async function replaceFile(path: string, content: string): Promise<void> {
  const folder = dirname(path)
  const draft = path + DRAFT_ENDING
  await mkdir(folder, { recursive: true, mode: 0o700 })
  try {
    await writeToDisk(draft, content)
    await rename(draft, path)
  } catch (error) {
    // On a full disk the draft would take the room that the next try needs.
    await rm(draft, { force: true }).catch(() => undefined)
    throw error
  }
  await syncFolder(folder)
}

/** The same without a wait, for what has to outlive the process from the next line on. Only `forceToDisk` saves it from a power cut. */
export function replaceFileAtOnce(path: string, content: string): void {
  const draft = path + DRAFT_ENDING
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  try {
    writeFileSync(draft, content, { mode: 0o600 })
    renameSync(draft, path)
  } catch (error) {
    rmSync(draft, { force: true })
    throw error
  }
}

/** Has a file that is in place outlive a power cut, too. */
export async function forceToDisk(path: string): Promise<void> {
  const file = await open(path, 'r+')
  try {
    await file.sync()
  } finally {
    await file.close()
  }
  await syncFolder(dirname(path))
}

async function writeToDisk(path: string, content: string): Promise<void> {
  const file = await open(path, 'w', 0o600)
  try {
    await file.writeFile(content)
    await file.sync()
  } finally {
    await file.close()
  }
}

/** A rename outlives a power cut only once its folder is on the disk too. Windows sees to that itself and opens no folders. */
export async function syncFolder(path: string): Promise<void> {
  if (process.platform === 'win32') return
  const folder = await open(path, 'r')
  try {
    await folder.sync()
  } finally {
    await folder.close()
  }
}
