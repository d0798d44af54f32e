import { spawn } from 'node:child_process'

/**
 * A display without a screen, with a window manager on it.
 * @typedef {object} VirtualDisplay
 * @property {string} name for the environment variable DISPLAY
 * @property {() => Promise<void>} stop
 */

/**
 * Starts a virtual display on a free number.
 * @returns {Promise<VirtualDisplay>}
 */
export async function startVirtualDisplay({ width = 1440, height = 900 } = {}) {
  // The server picks the number itself and writes it out once it takes connections.
  const server = start('Xvfb', ['-displayfd', '1', '-screen', '0', `${width}x${height}x24`, '-nolisten', 'tcp'], process.env)
  const name = `:${await server.firstLine}`
  const windowManager = start('openbox', ['--sm-disable', '--startup', 'echo ready'], { ...process.env, DISPLAY: name })
  try {
    await windowManager.firstLine
  } catch (error) {
    await server.stop()
    throw error
  }
  return {
    name,
    async stop() {
      await windowManager.stop()
      await server.stop()
    }
  }
}

/**
 * Starts a program that prints a line when it is ready.
 * @param {string} program
 * @param {string[]} args
 * @param {NodeJS.ProcessEnv} env
 */
function start(program, args, env) {
  // A group of its own keeps Ctrl+C in the terminal from ending the display before the app.
  const child = spawn(program, args, { env, detached: true, stdio: ['ignore', 'pipe', 'ignore'] })
  process.once('exit', () => child.kill())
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
