/*
 * Looks for a WebM cluster or a filled MP4 `mdat` box; a file that cannot be read counts as empty.
 */
import type { FileHandle } from 'node:fs/promises'
import type { RecordingFormat } from '#shared/media/meeting-recording.ts'
import { readAt, withFile } from '../session/disk.ts'

const WEBM_CLUSTER = Buffer.from([0x1f, 0x43, 0xb6, 0x75])
const WEBM_SEARCH_BYTES = 4 * 2 ** 20
const MAX_MP4_BOXES = 100_000

/** Whether a video file holds more than its header. */
export function hasMediaSamples(path: string, format: RecordingFormat): Promise<boolean> {
  return withFile(path, 'r', format === 'webm' ? hasCluster : hasMediaData).catch(() => false)
}

async function hasCluster(file: FileHandle): Promise<boolean> {
  return (await readAt(file, 0, WEBM_SEARCH_BYTES)).includes(WEBM_CLUSTER)
}

async function hasMediaData(file: FileHandle): Promise<boolean> {
  const { size: fileSize } = await file.stat()
  for (let at = 0, count = 0; count < MAX_MP4_BOXES; count++) {
    const box = await readAt(file, at, 16)
    if (box.length < 8) return false
    const shortSize = box.readUInt32BE(0)
    // A short size of 1 means that a 64-bit size follows the type; 0 means that the box reaches to
    // the end of the file.
    const [size, headerSize] = shortSize === 1 ? [Number(box.readBigUInt64BE(8)), 16] : [shortSize || fileSize - at, 8]
    // A torn box counts only for what is there: 1,000 bytes declared with 8 left is just a header.
    if (box.toString('latin1', 4, 8) === 'mdat') return Math.min(size, fileSize - at) > headerSize
    // Such a size could keep `at` from moving past the header.
    if (size < headerSize) return false
    at += size
  }
  return false
}
