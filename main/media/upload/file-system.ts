import { access, open, readFile, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { replaceFile } from '#native/settings-store/replace-file.ts'
import { SerialQueue } from '../serial-queue.ts'

const writes = new SerialQueue()

/** All that an upload does with files. */
export const fileSystem = {
  async readJson(path: string): Promise<unknown> {
    return JSON.parse(await readFile(path, 'utf8'))
  },

  /** Writes take turns, since two of one file would share their draft. */
  writeJson(path: string, value: object): Promise<void> {
    return writes.run(async () => {
      // The folder of a recording that was deleted meanwhile is not made anew.
      await access(dirname(path))
      await replaceFile(path, JSON.stringify(value))
    })
  },

  async size(path: string): Promise<number> {
    return (await stat(path)).size
  },

  /** Gives fewer bytes only where the file ends. */
  async readRange(path: string, start: number, length: number): Promise<Buffer> {
    const file = await open(path, 'r')
    try {
      const bytes = Buffer.allocUnsafe(length)
      let filled = 0
      while (filled < length) {
        const { bytesRead } = await file.read(bytes, filled, length - filled, start + filled)
        if (bytesRead === 0) break
        filled += bytesRead
      }
      return bytes.subarray(0, filled)
    } finally {
      await file.close()
    }
  }
}

export type UploadFileSystem = typeof fileSystem
