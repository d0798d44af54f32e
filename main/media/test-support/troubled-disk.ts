import { onTestFinished, vi } from 'vitest'
import * as files from 'node:fs/promises'
import { withFile } from '../session/disk.ts'

// For tests that say `vi.mock('node:fs/promises', { spy: true })`.

export function diskError(code: string): Error {
  return Object.assign(new Error(`${code}: the disk says no`), { code })
}

/** Until the test is over, or until the answered function is called. */
export function leaveFree(bytes: number): () => void {
  const statfs = vi.mocked(files.statfs).mockResolvedValue({ bavail: bytes, bsize: 1 } as never)
  const restore = (): void => void statfs.mockReset()
  onTestFinished(restore)
  return restore
}

/** What all open files have in common, to be spied on. */
export function openFileMethods(): Promise<files.FileHandle> {
  return withFile(import.meta.filename, 'r', async (file) => Object.getPrototypeOf(file) as files.FileHandle)
}

/** The next call of this method of any open file fails. */
export async function failNext(method: 'appendFile' | 'write' | 'sync', code: string): Promise<void> {
  const spy = vi.spyOn(await openFileMethods(), method).mockRejectedValueOnce(diskError(code))
  onTestFinished(() => spy.mockRestore())
}
