import { closeSync, constants, fstatSync, openSync, readSync, rmSync, statfsSync, writeSync, writevSync } from 'node:fs'
import { dirname } from 'node:path'
import * as z from 'zod'
import { forceToDisk } from '#native/settings-store/replace-file.ts'
import { log } from './provider-log.ts'

/** So much is left to the rest of the computer. */
const MIN_FREE_BYTES = 1024 ** 3
/** A record is a head of this length, and what that tells of. */
const HEAD_LENGTH = 160
/** Takes the place of the space before a head whose sound is not needed any more. */
const DONE = 'x'

const soundDetails = z.object({
  mode: z.enum(['mic-only', 'mic-and-speaker']),
  /** In milliseconds since the epoch. */
  heardAt: z.number(),
  /** Where in its take it lies. */
  offsetMs: z.number()
})
/** Without sound, the record says what the file is about. The last such one holds. */
const recordHead = z.object({ byteLength: z.int().min(0), sound: soundDetails.optional() })

type SoundDetails = z.infer<typeof soundDetails>
type RecordHead = z.infer<typeof recordHead>

/** A piece of sound that lies in a file. */
export interface FiledSound {
  readonly file: SoundFile
  readonly position: number
  readonly byteLength: number
}

export interface LeftSound extends SoundDetails {
  chunk: FiledSound
}

/**
 * Sound that waits on the disk. Records are only added, and marked when their sound is not needed any more: whatever ends the app, what was
 * whole by then can be read.
 */
export class SoundFile {
  readonly #path: string
  #about: object
  #length = 0
  /** How many pieces are still needed. The file goes with the last. */
  #neededCount = 0

  constructor(path: string, about: object = {}) {
    this.#path = path
    this.#about = about
  }

  /** Finds what an earlier run of the app has left. The sound itself can be hours long, and is not read for that. */
  open(): { about: unknown; pieces: LeftSound[] } {
    let about: unknown
    const pieces: LeftSound[] = []
    this.#use(constants.O_RDONLY, (file) => {
      const { size } = fstatSync(file)
      for (;;) {
        const position = this.#length
        const line = readPart(file, position, HEAD_LENGTH).toString()
        const head = parseHead(line)
        if (!head || position + HEAD_LENGTH + head.byteLength > size) return
        const { byteLength, sound } = head
        if (!sound) about = JSON.parse(readPart(file, position + HEAD_LENGTH, byteLength).toString())
        else if (!line.startsWith(DONE)) pieces.push({ ...sound, chunk: { file: this, position, byteLength } })
        this.#length += HEAD_LENGTH + byteLength
      }
    })
    this.#neededCount = pieces.length
    return { about, pieces }
  }

  setAbout(about: object): void {
    this.#about = about
    // The file has no beginning yet.
    if (this.#length === 0) return
    try {
      this.#add([Buffer.from(JSON.stringify(about))])
    } catch (error) {
      log.error('Failed to write what waiting sound is about:', error)
    }
  }

  /** Fails when the disk has no room to spare. */
  add(chunks: Buffer[], sound: SoundDetails): FiledSound {
    const { bavail, bsize } = statfsSync(dirname(this.#path))
    if (bavail * bsize < MIN_FREE_BYTES) throw new Error('The disk is almost full')
    if (this.#length === 0) this.#add([Buffer.from(JSON.stringify(this.#about))])
    const place = this.#add(chunks, sound)
    this.#neededCount++
    return place
  }

  /** For a power cut. A busy disk takes its time, and the file may be gone by then. */
  force(): void {
    forceToDisk(this.#path).catch(() => undefined)
  }

  /** What cannot be read any more is silent, and the rest keeps its times. */
  read({ position, byteLength }: FiledSound): Buffer {
    try {
      return this.#use(constants.O_RDONLY, (file) => readPart(file, position + HEAD_LENGTH, byteLength))
    } catch (error) {
      log.error('Failed to read sound that waits:', error)
      return Buffer.alloc(byteLength)
    }
  }

  /** This piece has been written down, or nobody wants it. */
  letGo({ position }: FiledSound): void {
    if (--this.#neededCount === 0) return this.remove()
    try {
      this.#use(constants.O_WRONLY, (file) => writeSync(file, DONE, position))
    } catch (error) {
      log.error('Failed to mark sound that is not needed any more:', error)
    }
  }

  remove(): void {
    try {
      rmSync(this.#path, { force: true })
    } catch (error) {
      log.error('Failed to remove sound that is not needed any more:', error)
    }
  }

  #add(content: Buffer[], sound?: SoundDetails): FiledSound {
    const position = this.#length
    const byteLength = content.reduce((sum, part) => sum + part.byteLength, 0)
    const head = Buffer.from(` ${JSON.stringify({ byteLength, sound })}`.padEnd(HEAD_LENGTH))
    const written = this.#use(constants.O_WRONLY | constants.O_CREAT, (file) => writevSync(file, [head, ...content], position))
    if (written < HEAD_LENGTH + byteLength) throw new Error('The disk is full')
    this.#length += written
    return { file: this, position, byteLength }
  }

  #use<T>(flags: number, use: (file: number) => T): T {
    const file = openSync(this.#path, flags, 0o600)
    try {
      return use(file)
    } finally {
      closeSync(file)
    }
  }
}

function parseHead(line: string): RecordHead | undefined {
  try {
    return recordHead.parse(JSON.parse(line.slice(1)))
  } catch {
    return undefined
  }
}

/** A file that ends before has no more. */
function readPart(file: number, position: number, length: number): Buffer {
  const part = Buffer.allocUnsafe(length)
  return part.subarray(0, readSync(file, part, 0, length, position))
}
