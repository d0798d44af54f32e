import { onTestFinished, vi } from 'vitest'
import * as files from 'node:fs/promises'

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

/** The next call of this method of any open file fails. */
export async function failNext(method: 'appendFile' | 'write' | 'sync', code: string): Promise<void> {
  const file = await files.open(import.meta.filename)
  const spy = vi.spyOn(Object.getPrototypeOf(file) as files.FileHandle, method).mockRejectedValueOnce(diskError(code))
  onTestFinished(() => spy.mockRestore())
  await file.close()
}
