import { randomUUID } from 'node:crypto'
import { spawn, type ChildProcess, type IOType } from 'node:child_process'
import { closeSync, fstatSync, openSync, readSync, rmSync } from 'node:fs'
import type { Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const KEPT_BYTES = 2000

export interface WatchedOptions {
  detached?: boolean
  environment?: NodeJS.ProcessEnv
  /** Where its standard output goes. */
  output?: Socket
  /** What the program gets beyond its three standard streams. */
  pipes?: IOType[]
}

/** Starts a program. `ended` gives nothing if it ends well, and else what went wrong, with the program's last words. */
export function spawnWatched(
  program: string,
  args: readonly string[],
  { detached, environment, output, pipes = [] }: WatchedOptions = {}
): { child: ChildProcess; ended: Promise<string | undefined> } {
  // A file without a name in place of a pipe, which would break under a program that outlives the app.
  const path = join(tmpdir(), `kiroa-${randomUUID()}`)
  const complaints = openSync(path, 'ax+', 0o600)
  rmSync(path)
  const child = spawn(program, args, { detached, env: environment, stdio: ['ignore', output ?? 'ignore', complaints, ...pipes] })
  const ended = new Promise<string | undefined>((resolve) => {
    child.once('error', (error) => resolve(error.message))
    child.once('exit', (code, signal) => resolve(code === 0 ? undefined : signal ? `ended by ${signal}` : `exit code ${code}`))
  }).then((failure) => {
    const said = lastWords(complaints)
    closeSync(complaints)
    return failure && said ? `${failure}: ${said}` : failure
  })
  return { child, ended }
}

function lastWords(file: number): string {
  const bytes = Buffer.alloc(KEPT_BYTES)
  const length = readSync(file, bytes, 0, KEPT_BYTES, Math.max(0, fstatSync(file).size - KEPT_BYTES))
  // A browser begins each line with its process, the time and a place in its source.
  return bytes
    .toString('utf8', 0, length)
    .replace(/^\[.*?\] /gm, '')
    .trim()
}
