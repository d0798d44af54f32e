/*
 * Streams a package from the network to a file, counting and hashing the chunks on their way
 * instead of holding the package in memory. Excess bytes stop the transfer at once, while a short
 * package or a wrong hash shows only after the last chunk. A failure leaves the partial file
 * behind for the caller to remove.
 */
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import type { Release } from './release-feed.ts'

const PROGRESS_INTERVAL_MS = 500

export interface DownloadProgress {
  percent: number
  bytesPerSecond: number
  transferred: number
  total: number
}

/** Fetches a release's package into a file. Fails unless that is, byte for byte, what the release names. */
export async function downloadPackage(release: Release, path: string, onProgress: (progress: DownloadProgress) => void): Promise<void> {
  const { url, size: total, sha512 } = release
  const { ok, status, body } = await fetch(url)
  if (!ok || !body) throw new Error(`The update's download answered with status ${status}.`)
  const hash = createHash('sha512')
  const startedAt = Date.now()
  let transferred = 0
  let toldAt = 0

  async function* measure(chunks: AsyncIterable<Uint8Array>): AsyncIterable<Uint8Array> {
    for await (const chunk of chunks) {
      transferred += chunk.length
      if (transferred > total) throw new Error('The update is larger than its release says.')
      hash.update(chunk)
      yield chunk
      // As `toldAt` starts at 0, the first chunk is reported immediately. The chunk that completes
      // the total is reported too, however soon it follows, so that listeners see 100 percent.
      if (Date.now() - toldAt < PROGRESS_INTERVAL_MS && transferred < total) continue
      toldAt = Date.now()
      // With 5000 of 20000 bytes after two seconds this tells 25 percent and 2500 bytes a second.
      // The `|| 1` prevents a division by zero within the first millisecond.
      onProgress({
        percent: (100 * transferred) / total,
        bytesPerSecond: (1000 * transferred) / (toldAt - startedAt || 1),
        transferred,
        total
      })
    }
  }

  await pipeline(measure(body), createWriteStream(path))
  if (transferred < total) throw new Error('The download of the update was cut off.')
  if (hash.digest('hex') !== sha512) throw new Error('The update does not match its hash.')
}
