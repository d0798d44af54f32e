import type { RecordingFormat } from '#shared/media/meeting-recording.ts'

/** No more of a file than this is looked at. */
export const MEDIA_HEADER_BYTES = 64 * 1024

const EBML_MAGIC = Buffer.from([0x1a, 0x45, 0xdf, 0xa3])
const MAX_DURATION_MS = 24 * 60 * 60_000

export interface MediaHeaderInfo {
  isRecognized: boolean
  /** Only of an MP4 whose movie header comes before its media data. */
  durationMs?: number
}

interface Box {
  type: string
  start: number
  headerBytes: number
  /** With its header; absent when the box runs to the end of the file. */
  size?: number
}

/** Whether a file begins like one of its format. */
export function readMediaHeader(format: RecordingFormat, prefix: Buffer): MediaHeaderInfo {
  return format === 'mp4' ? readMp4Header(prefix) : { isRecognized: prefix.subarray(0, 4).equals(EBML_MAGIC) }
}

function readMp4Header(buffer: Buffer): MediaHeaderInfo {
  let box = readBox(buffer, 0)
  if (box?.type !== 'ftyp') return { isRecognized: false }
  while (box?.size !== undefined && box.type !== 'mdat' && box.type !== 'moov') box = readBox(buffer, box.start + box.size)
  return { isRecognized: true, durationMs: box?.type === 'moov' ? readMvhdDurationMs(buffer, box) : undefined }
}

function readBox(buffer: Buffer, start: number): Box | undefined {
  if (start + 8 > buffer.length) return undefined
  const type = buffer.toString('latin1', start + 4, start + 8)
  const shortSize = buffer.readUInt32BE(start)
  if (shortSize === 0) return { type, start, headerBytes: 8 }
  const headerBytes = shortSize === 1 ? 16 : 8
  if (start + headerBytes > buffer.length) return undefined
  const size = shortSize === 1 ? Number(buffer.readBigUInt64BE(start + 8)) : shortSize
  return size < headerBytes ? undefined : { type, start, headerBytes, size }
}

function readMvhdDurationMs(buffer: Buffer, moov: Box): number | undefined {
  const mvhd = readBox(buffer, moov.start + moov.headerBytes)
  if (mvhd?.type !== 'mvhd') return undefined
  const body = buffer.subarray(mvhd.start + mvhd.headerBytes)
  const isLong = body[0] === 1
  if (body.length < (isLong ? 32 : 20)) return undefined
  const timescale = body.readUInt32BE(isLong ? 20 : 12)
  const duration = isLong ? Number(body.readBigUInt64BE(24)) : body.readUInt32BE(16)
  if (timescale === 0 || duration === 0) return undefined
  const durationMs = Math.round((duration * 1000) / timescale)
  return durationMs <= MAX_DURATION_MS ? durationMs : undefined
}
