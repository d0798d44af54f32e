import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { accessSync, constants, existsSync } from 'node:fs'
import { promisify } from 'node:util'

/** What the install asks of the system around it, so that tests can play a Mac. */
export interface SystemTools {
  /** The program that this process runs. */
  executablePath: string
  /** Runs a program to its end and answers its output; fails when the program does. */
  run: (program: string, args: readonly string[]) => Promise<string>
  /** Starts a program that outlives this process. */
  startDetached: (program: string, args: readonly string[]) => Promise<void>
  exists: (path: string) => boolean
  canWrite: (path: string) => boolean
  /** Whether nobody can write there, as on a disk image; a folder that is merely closed to this user does not count. */
  isReadOnlyVolume: (path: string) => boolean
}

export const systemTools: SystemTools = {
  executablePath: process.execPath,
  async run(program, args) {
    const { stdout } = await promisify(execFile)(program, args)
    return stdout
  },
  async startDetached(program, args) {
    // A process that stands in a folder of the disk image would keep the image from being ejected.
    const child = spawn(program, args, { cwd: '/', detached: true, stdio: 'ignore' })
    await once(child, 'spawn')
    child.unref()
  },
  exists: existsSync,
  canWrite: (path) => writeRefusal(path) === undefined,
  isReadOnlyVolume: (path) => writeRefusal(path) === 'EROFS'
}

function writeRefusal(path: string): string | undefined {
  try {
    accessSync(path, constants.W_OK)
    return undefined
  } catch (error) {
    return (error as NodeJS.ErrnoException).code ?? 'unknown'
  }
}
