import { randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { log } from './provider-log.ts'
import { SoundFile } from './sound-file.ts'
import { SoundLog } from './sound-log.ts'

const LONGEST_WAIT_MS = 30 * 24 * 60 * 60_000

/** What was heard and waits to be written down. It outlives the app. */
export class SoundFiles {
  readonly #folder: () => string

  constructor(folder: () => string) {
    this.#folder = folder
  }

  /** The log of a new recording. It has no file while little waits. */
  begin(about: object): SoundLog {
    return new SoundLog(about, this.#newFile)
  }

  /** What earlier runs of the app have left, the oldest first. It is to be asked once, before the first recording. */
  left(): { about: unknown; log: SoundLog }[] {
    return this.#names().flatMap((name) => {
      const path = join(this.#folder(), name)
      const file = new SoundFile(path)
      try {
        const isOutdated = Date.now() - statSync(path).mtimeMs > LONGEST_WAIT_MS
        const { about, pieces } = file.open()
        if (pieces.length > 0 && !isOutdated) return [{ about, log: new SoundLog(Object(about), this.#newFile, pieces) }]
        // Without a beginning it may be of a newer version of the app.
        if (about !== undefined || isOutdated) file.remove()
      } catch (error) {
        log.error('Failed to read what an earlier recording has left:', error)
      }
      return []
    })
  }

  /** Their names begin with the time. */
  #names(): string[] {
    try {
      return readdirSync(this.#folder()).sort()
    } catch {
      return []
    }
  }

  readonly #newFile = (about: object): SoundFile => {
    mkdirSync(this.#folder(), { recursive: true, mode: 0o700 })
    return new SoundFile(join(this.#folder(), `${Date.now()}-${randomUUID()}`), about)
  }
}
