import { lstat, mkdir, open, stat, statfs, type FileHandle } from 'node:fs/promises'

/** What recording and exporting leave free, for everything else that has to be saved during a meeting. */
export const DEFAULT_FREE_GUARD_BYTES = 2 ** 30

export async function freeBytes(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize
}

/** The size of a regular file; 0 for anything else, and when it cannot be read. */
export async function capturedBytes(path: string): Promise<number> {
  const entry = await stat(path).catch(() => undefined)
  return entry?.isFile() ? entry.size : 0
}

/** The same, but a link counts for nothing. */
export async function ownBytes(path: string): Promise<number> {
  const entry = await lstat(path).catch(() => undefined)
  return entry?.isFile() ? entry.size : 0
}

export async function totalBytes(paths: readonly string[]): Promise<number> {
  return (await Promise.all(paths.map(capturedBytes))).reduce((sum, bytes) => sum + bytes, 0)
}

export function exists(path: string): Promise<boolean> {
  return stat(path).then(
    () => true,
    () => false
  )
}

export function errorCode(error: unknown): string | undefined {
  return (error as NodeJS.ErrnoException | undefined)?.code
}

// Recordings can lie in a folder that the whole machine may open. What is new there is for their owner alone.

export async function makeFolder(path: string): Promise<void> {
  await mkdir(path, { recursive: true, mode: 0o700 })
}

export function openFile(path: string, flags: string): Promise<FileHandle> {
  return open(path, flags, 0o600)
}

export async function withFile<T>(path: string, flags: string, use: (file: FileHandle) => Promise<T>): Promise<T> {
  const file = await openFile(path, flags)
  try {
    return await use(file)
  } finally {
    await file.close()
  }
}

/** Fewer bytes at the end of the file. */
export async function readAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
  return buffer.subarray(0, bytesRead)
}
