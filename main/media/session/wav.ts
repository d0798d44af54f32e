/*
 * Writes and checks the headers of mono 16-bit PCM WAV files. There are two ways to read a length:
 * one accepts only the fixed 44-byte layout and takes the length from the file's size, the other
 * walks the chunks and goes by the sizes they name. Both hand the body of the format chunk to the
 * same check, so that they agree on channels, rate and sample width.
 */
import type { FileHandle } from 'node:fs/promises'
import { basename } from 'node:path'
import { BYTES_PER_SAMPLE, SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { readAt, withFile } from './disk.ts'

export const MIC_WAV = 'mic.wav'
export const SYSTEM_WAV = 'system.wav'
export const WAV_FILES = [MIC_WAV, SYSTEM_WAV]
export const WAV_HEADER_BYTES = 44

const PCM = 1
const MAX_CHUNKS = 128

export function wavHeader(dataBytes: number): Buffer {
  const header = Buffer.alloc(WAV_HEADER_BYTES)
  header.write('RIFF', 0)
  // RIFF counts what follows its first 8 bytes: the other 36 of the header, and the data. So 32000
  // data bytes give 32036 here.
  header.writeUInt32LE(36 + dataBytes, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(PCM, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(SAMPLE_RATE, 24)
  header.writeUInt32LE(SAMPLE_RATE * BYTES_PER_SAMPLE, 28)
  header.writeUInt16LE(BYTES_PER_SAMPLE, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(dataBytes, 40)
  return header
}

/** Has the header of one of the app's own files say so many frames. What lies beyond them is cut off, unless it is to be kept. */
export async function writeWavHeader(path: string, frames: number, { keepsRest = false } = {}): Promise<void> {
  await withFile(path, 'r+', async (file) => {
    // A file shorter than this grows instead, and the zeros that fill it are silence.
    if (!keepsRest) await file.truncate(WAV_HEADER_BYTES + frames * BYTES_PER_SAMPLE)
    await file.write(wavHeader(frames * BYTES_PER_SAMPLE), 0, WAV_HEADER_BYTES, 0)
  })
}

/** The bytes behind a header as this app writes it, whatever sizes it names; nothing for any other file. */
export function ownWavDataBytes(path: string): Promise<number | undefined> {
  return withFile(path, 'r', async (file) => {
    const header = await readAt(file, 0, WAV_HEADER_BYTES)
    const says = (text: string, at: number): boolean => header.toString('latin1', at, at + text.length) === text
    const format = header.subarray(20)
    // The length is tested first, since the number reads on the next line would throw on a short
    // buffer.
    const isOwn = header.length === WAV_HEADER_BYTES && says('RIFF', 0) && says('WAVEfmt ', 8) && says('data', 36)
    // With 32000 bytes of samples behind a header that names 0, the answer is 32000.
    return isOwn && format.readUInt16LE(0) === PCM && isOwnFormat(format) ? (await file.stat()).size - WAV_HEADER_BYTES : undefined
  }).catch(() => undefined)
}

/** The length of a file that is valid in every way. */
export async function readWavBounds(path: string): Promise<{ frames: number }> {
  try {
    return await withFile(path, 'r', async (file) => ({ frames: (await readDataBytes(file)) / BYTES_PER_SAMPLE }))
  } catch (cause) {
    throw new Error(`Cannot export playback: invalid audio WAV ${basename(path)}`, { cause })
  }
}

async function readDataBytes(file: FileHandle): Promise<number> {
  const { size } = await file.stat()
  if (size < WAV_HEADER_BYTES) throw new Error('header is truncated')
  if (!/^RIFF.{4}WAVE$/s.test((await readAt(file, 0, 12)).toString('latin1'))) throw new Error('not a RIFF/WAVE file')
  let format: Buffer | undefined
  let dataBytes: number | undefined
  // The walk ends at the data chunk, so a format chunk behind it counts as missing.
  for (let at = 12, count = 1; dataBytes === undefined && at + 8 <= size; count++) {
    if (count > MAX_CHUNKS) throw new Error('WAV contains too many chunks')
    // The 8 bytes of a chunk's header, and the 16 of a format chunk that are looked at.
    const chunk = await readAt(file, at, 8 + 16)
    if (chunk.length < 8) throw new Error('WAV chunk header is truncated')
    const [kind, length] = [chunk.toString('latin1', 0, 4), chunk.readUInt32LE(4)]
    if (at + 8 + length > size) throw new Error('WAV chunk exceeds file bounds')
    if (kind === 'fmt ' && length < 16) throw new Error('WAV format chunk is truncated')
    if (kind === 'fmt ') format = chunk.subarray(8)
    if (kind === 'data') dataBytes = length
    // Chunks begin at even offsets: one of 5 bytes at 12 has a pad byte, and the next is at 26.
    at += 8 + length + (length % 2)
  }
  if (!format || dataBytes === undefined) throw new Error('WAV chunks are missing')
  if (format.readUInt16LE(0) !== PCM) throw new Error('unsupported WAV format')
  if (!isOwnFormat(format)) throw new Error('WAV must be mono 16-bit 16000 Hz PCM')
  if (dataBytes % BYTES_PER_SAMPLE !== 0) throw new Error('WAV data bounds are invalid')
  return dataBytes
}

/**
 * Needs at least 16 bytes, counted from the body of the format chunk. The byte rate and the block
 * size are not compared.
 */
function isOwnFormat(format: Buffer): boolean {
  return format.readUInt16LE(2) === 1 && format.readUInt32LE(4) === SAMPLE_RATE && format.readUInt16LE(14) === 16
}
