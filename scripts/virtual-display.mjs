import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { tethered } from './tethered.mjs'

/**
 * A display without a screen, with a window manager on it.
 * @typedef {object} VirtualDisplay
 * @property {{ DISPLAY: string, XAUTHORITY: string }} environment lets a program use it; no other user can
 * @property {() => Promise<void>} stop
 */

/**
 * Starts a virtual display on a free number.
 * @returns {Promise<VirtualDisplay>}
 */
export async function startVirtualDisplay({ width = 1440, height = 900 } = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'kiroa-display-'))
  const authority = join(folder, 'authority')
  writeFileSync(authority, newAuthority(), { mode: 0o600 })
  /** @type {ReturnType<typeof startAnnounced>[]} */
  const programs = []
  const stop = async () => {
    for (const program of programs.toReversed()) await program.stop()
    rmSync(folder, { recursive: true, force: true })
  }
  try {
    // The server picks the number itself and writes it out once it takes connections.
    const options = ['-displayfd', '1', '-screen', '0', `${width}x${height}x24`, '-nolisten', 'tcp', '-auth', authority]
    const server = startAnnounced('Xvfb', options, process.env)
    programs.push(server)
    const environment = { DISPLAY: `:${await server.firstLine}`, XAUTHORITY: authority }
    const windowManager = startAnnounced('openbox', ['--sm-disable', '--startup', 'echo ready'], { ...process.env, ...environment })
    programs.push(windowManager)
    await windowManager.firstLine
    return { environment, stop }
  } catch (error) {
    await stop()
    throw error
  }
}

/** An authority file with one new secret. It names no host and no display, so it holds for whichever number the server picks. */
function newAuthority() {
  const anyHost = Buffer.from([0xff, 0xff])
  const fields = ['', '', 'MIT-MAGIC-COOKIE-1', randomBytes(16)].map((field) => Buffer.from(field))
  return Buffer.concat([anyHost, ...fields.flatMap((field) => [Buffer.from([0, field.length]), field])])
}

/**
 * Starts a program that prints a line when it is ready.
 * @param {string} program
 * @param {string[]} args
 * @param {NodeJS.ProcessEnv} env
 */
export function startAnnounced(program, args, env) {
  // A group of its own keeps Ctrl+C in the terminal from ending the display before the app.
  const child = spawn(...tethered(program, args), { env, detached: true, stdio: ['ignore', 'pipe', 'ignore'] })
  const ended = new Promise((resolve) => child.once('exit', resolve))
  /** @type {Promise<string>} */
  const firstLine = new Promise((resolve, reject) => {
    const fail = () => reject(new Error(`${program} did not start. Is it installed?`))
    child.once('error', fail).once('exit', fail)
    child.stdout.once('data', (data) => resolve(String(data).trim()))
  })
  return {
    firstLine,
    async stop() {
      if (child.exitCode !== null || child.signalCode !== null) return
      child.kill()
      await ended
    }
  }
}
