import { execFile } from 'node:child_process'
import { existsSync, renameSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'

const run = promisify(execFile)

/** The folder that the app runs from. The next version waits beside it, so that installing is two renames. */
export class Installation {
  readonly #folder: string
  readonly #work: string
  readonly #next: string

  constructor(folder: string) {
    this.#folder = folder
    this.#work = `${folder}.update`
    this.#next = join(this.#work, 'next')
  }

  /** Unpacks what `fetchPackage` has put at a path and vouches for. After a failure nothing is left. */
  async prepare(fetchPackage: (path: string) => Promise<void>): Promise<void> {
    const packageFile = join(this.#work, 'package.tar.gz')
    await this.#clear()
    try {
      await mkdir(this.#next, { recursive: true })
      await fetchPackage(packageFile)
      await run('tar', ['-xzf', packageFile, '--no-same-owner', '-C', this.#next])
      if (!existsSync(join(this.#next, 'main', 'main.js'))) throw new Error('The update does not hold the app.')
    } catch (error) {
      await this.#clear()
      throw error
    }
  }

  /** The last thing that the running version does: its files are gone afterwards. When it fails, they stay. */
  async replace(): Promise<void> {
    const former = join(this.#work, 'former')
    renameSync(this.#folder, former)
    try {
      renameSync(this.#next, this.#folder)
    } catch (error) {
      renameSync(former, this.#folder)
      throw error
    }
    await this.#clear()
  }

  async #clear(): Promise<void> {
    await rm(this.#work, { recursive: true, force: true })
  }
}
