import { appendFileSync, closeSync, fstatSync, mkdirSync, openSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { LogWriter } from './log-writer.ts'

const MAIN_LOG_FILE_NAME = 'main.log'
const DEFAULT_MAX_BYTES = 5 * 1024 * 1024
const DEFAULT_MAX_FILES = 3

/** Opens `main.log` in a folder, or tells on the terminal why it can't and gives undefined. */
export function openMainLogFile(
  folder: string,
  { maxBytes = DEFAULT_MAX_BYTES, maxFiles = DEFAULT_MAX_FILES } = {}
): LogWriter | undefined {
  try {
    mkdirSync(folder, { recursive: true })
    return new RotatingLogFile(folder, maxBytes, maxFiles)
  } catch (error) {
    warnWithoutLog(folder, error)
    return undefined
  }
}

/** A log that can't be written is the one thing that the log can't tell. */
function warnWithoutLog(folder: string, error: unknown): void {
  process.stderr.write(`Kiroa runs on without a log file: ${join(folder, MAIN_LOG_FILE_NAME)} can't be written (${String(error)})\n`)
}

/** A log file that moves aside before it grows past its limit, to `main.1.log` and on; the oldest copy goes. */
class RotatingLogFile implements LogWriter {
  readonly #folder: string
  readonly #maxBytes: number
  readonly #maxFiles: number
  #file: number | undefined
  #size: number

  constructor(folder: string, maxBytes: number, maxFiles: number) {
    this.#folder = folder
    this.#maxBytes = maxBytes
    this.#maxFiles = maxFiles
    this.#file = openSync(this.#pathOf(0), 'a')
    this.#size = fstatSync(this.#file).size
  }

  write(line: string): void {
    if (this.#file === undefined) return
    try {
      const length = Buffer.byteLength(line)
      if (this.#size > 0 && this.#size + length > this.#maxBytes) {
        this.close()
        this.#file = this.#startNextFile()
      }
      appendFileSync(this.#file, line)
      this.#size += length
    } catch (error) {
      this.close()
      warnWithoutLog(this.#folder, error)
    }
  }

  close(): void {
    if (this.#file === undefined) return
    try {
      closeSync(this.#file)
    } catch {
      // Closed or not, it is not written to again.
    }
    this.#file = undefined
  }

  /** Moves the copies on and opens an empty file. When they can't be moved, the lines of the last file are given up. */
  #startNextFile(): number {
    this.#size = 0
    try {
      rmSync(this.#pathOf(this.#maxFiles - 1), { force: true })
      for (let copy = this.#maxFiles - 2; copy > 0; copy--) this.#renameIfThere(copy)
      if (this.#maxFiles > 1) renameSync(this.#pathOf(0), this.#pathOf(1))
      return openSync(this.#pathOf(0), 'a')
    } catch {
      return openSync(this.#pathOf(0), 'w')
    }
  }

  #renameIfThere(copy: number): void {
    try {
      renameSync(this.#pathOf(copy), this.#pathOf(copy + 1))
    } catch {
      // Early in the app's life there are fewer copies.
    }
  }

  #pathOf(copy: number): string {
    return join(this.#folder, copy === 0 ? MAIN_LOG_FILE_NAME : `main.${copy}.log`)
  }
}
