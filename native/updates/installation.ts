import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, renameSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)

/** The folder that the app runs from. The next version waits inside it, so that installing is a few renames. */
export class Installation {
  readonly #folder: string
  readonly #work: string
  readonly #next: string
  /** What is still being downloaded leaves alone what already waits. */
  readonly #coming: string

  constructor(folder: string) {
    this.#folder = folder
    this.#work = join(folder, '.update')
    this.#next = join(this.#work, 'next')
    this.#coming = join(folder, '.coming-update')
  }

  /** Unpacks what `fetchPackage` has put at a path and vouches for. After a failure nothing of it is left. */
  async prepare(fetchPackage: (path: string) => Promise<void>): Promise<void> {
    const packageFile = join(this.#coming, 'package.tar.gz')
    const next = join(this.#coming, 'next')
    await clear(this.#coming)
    try {
      await mkdir(next, { recursive: true })
      await fetchPackage(packageFile)
      // `tar` fails on a file that would land outside, by ".." or through a link.
      await run('tar', ['-xzf', packageFile, '--no-same-owner', '-C', next]).catch((cause: unknown) => {
        throw new Error('The update could not be unpacked.', { cause })
      })
      if (!existsSync(join(next, 'main', 'main.js'))) throw new Error('The update does not hold the app.')
      await clear(this.#work)
      renameSync(this.#coming, this.#work)
    } catch (error) {
      await clear(this.#coming)
      throw error
    }
  }

  /**
   * The last thing that the running version does: its files are gone afterwards. When it fails, they stay. Only what the
   * package brings is replaced, as the app may have been unpacked among the user's own files.
   */
  async replace(): Promise<void> {
    const former = join(this.#work, 'former')
    mkdirSync(former, { recursive: true })
    moveAllOrNone(
      readdirSync(this.#next).flatMap((name): Move[] => {
        const place = join(this.#folder, name)
        const moveIn = { from: join(this.#next, name), to: place }
        return existsSync(place) ? [{ from: place, to: join(former, name) }, moveIn] : [moveIn]
      })
    )
    await clear(this.#work)
    await clear(this.#coming)
  }
}

async function clear(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true })
}

interface Move {
  from: string
  to: string
}

function moveAllOrNone([move, ...rest]: readonly Move[]): void {
  if (!move) return
  renameSync(move.from, move.to)
  try {
    moveAllOrNone(rest)
  } catch (error) {
    renameSync(move.to, move.from)
    throw error
  }
}
