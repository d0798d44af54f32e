/*
 * Starts real processes from small scripts bundled on the spot, and checks how messages, exit
 * codes and endings reach the process that started them. Most of it relies on the echo script,
 * which reports its surroundings once and then sends back what it gets, until it is told to exit
 * or is ended.
 */
import { spawn } from 'node:child_process'
import { on, once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildSync } from 'esbuild'
import { afterAll, describe, expect, it } from 'vitest'
import { forkUtilityProcess } from './utility-process.ts'

const folder = mkdtempSync(join(tmpdir(), 'utility-process-'))
afterAll(() => rmSync(folder, { recursive: true }))

/**
 * The interval keeps the script alive, so that it ends by a message, a kill or the loss of its
 * parent, and not for want of work.
 */
const echo = bundle(
  'echo',
  `import { parentPort } from './parent-port.ts'
   setInterval(() => undefined, 1000)
   parentPort.postMessage({ args: process.argv.slice(2), extra: process.env.EXTRA, path: process.env.PATH, title: process.title })
   parentPort.onMessage((message) => message === 'exit' ? process.exit(3) : parentPort.postMessage(message))`
)

describe('forkUtilityProcess', () => {
  it('runs a script with its arguments and variables and carries structured values both ways', async () => {
    const worker = forkUtilityProcess(echo, ['one', 'two words'], { env: { EXTRA: 'yes' }, serviceName: 'kiroa-echo' })
    // Messages that arrive together are kept until they are asked for.
    const messages = on(worker, 'message')
    // JSON would turn the bytes, the date and the map into something else, so this shows that
    // values are cloned structurally.
    const value = { bytes: new Uint8Array([1, 2]), at: new Date(5), map: new Map([['a', undefined]]) }
    // Sent before the script listens: it must not get lost.
    worker.postMessage(value)

    await once(worker, 'spawn')
    expect(worker.pid).toBeGreaterThan(0)
    const first = { args: ['one', 'two words'], extra: 'yes', path: process.env.PATH, title: 'kiroa-echo' }
    // The iterator yields the list of an event's arguments, hence the array around the message.
    expect((await messages.next()).value).toEqual([first])
    expect((await messages.next()).value).toEqual([value])

    worker.postMessage('exit')
    expect(await once(worker, 'exit')).toEqual([3])
    expect(() => worker.postMessage('too late')).not.toThrow()
    expect(worker.kill()).toBe(false)
  })

  it('ends a process on request', async () => {
    const worker = forkUtilityProcess(echo, [], { serviceName: 'kiroa-echo' })
    // The first message proves that the script runs, so the kill does not hit a process that is
    // still starting.
    await once(worker, 'message')
    expect(worker.kill()).toBe(true)
    // A process ended by a signal has no exit code, which Node reports as null.
    expect(await once(worker, 'exit')).toEqual([null])
  })

  it('reports a script that cannot run as ended', async () => {
    const worker = forkUtilityProcess(bundle('broken', 'process.exit(1)'), [], { serviceName: 'kiroa-broken' })
    expect(await once(worker, 'exit')).toEqual([1])
  })

  it('leaves no process behind when the main process is killed', async () => {
    const main = bundle(
      'main',
      `import { forkUtilityProcess } from './utility-process.ts'
       forkUtilityProcess(process.argv[2], [], { serviceName: 'kiroa-echo' }).on('message', () => console.log('running'))`
    )
    const parent = spawn(process.execPath, [main, echo], { stdio: ['ignore', 'pipe', 'inherit'] })
    await once(parent.stdout, 'data')
    // SIGKILL cannot be caught, so the parent gets no chance to end its worker. The worker has to
    // notice the lost connection by itself.
    parent.kill('SIGKILL')
    // The worker shares the output of its parent, which closes when both have ended.
    parent.stdout.resume()
    expect(await once(parent, 'close')).toEqual([null, 'SIGKILL'])
  })
})

function bundle(name: string, contents: string): string {
  const outfile = join(folder, `${name}.mjs`)
  // Source from stdin has no location, so `resolveDir` gives its relative imports a base. The
  // ".mjs" ending lets Node run the result as a module from the temporary folder.
  buildSync({ stdin: { contents, resolveDir: import.meta.dirname, loader: 'ts' }, outfile, bundle: true, platform: 'node', format: 'esm' })
  return outfile
}
