import { spawn, spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { tethered } from './tethered.mjs'

const START_LIMIT_MS = 30_000

/**
 * The devices of a computer without a sound card. The microphone hears what is played into "room". With `norewinds` they run
 * from the first moment; otherwise their first two seconds come late.
 */
const devices = `
load-module module-null-sink sink_name=speakers norewinds=1 rate=48000
load-module module-null-sink sink_name=headphones norewinds=1 rate=48000 sink_properties=device.form_factor=headphone
load-module module-null-sink sink_name=room norewinds=1 rate=48000
load-module module-remap-source source_name=microphone master=room.monitor
set-default-sink speakers
set-default-source microphone
`

/**
 * A sound server of one's own. No other server on the machine notices.
 * @typedef {object} VirtualSoundServer
 * @property {string} folder is removed with it
 * @property {Record<string, string>} environment makes a program use its devices
 * @property {() => Promise<void>} stop ends it, and every program that plays or records there
 */

/** Whether programs can play and record here. */
export function hasSoundServer() {
  return spawnSync('pactl', ['info'], { stdio: 'ignore', timeout: 5000 }).status === 0
}

/**
 * Starts a sound server with virtual speakers, headphones and microphone.
 * @returns {Promise<VirtualSoundServer>}
 */
export async function startVirtualSound() {
  const folder = await mkdtemp(join(tmpdir(), 'kiroa-sound-'))
  const socket = join(folder, 'socket')
  const script = join(folder, 'devices.pa')
  // The socket is the last to appear: once it is there, everything is.
  await writeFile(script, `${devices}load-module module-native-protocol-unix auth-anonymous=1 socket=${socket}\n`)
  const environment = { PULSE_SERVER: `unix:${socket}`, PULSE_RUNTIME_PATH: folder, PULSE_COOKIE: join(folder, 'cookie') }

  const options = ['--use-pid-file=no', '--exit-idle-time=-1', '--disable-shm=yes', '--realtime=no', '--high-priority=no']
  const server = spawn(...tethered('pulseaudio', ['--daemonize=no', ...options, '-n', '-F', script]), {
    env: { ...process.env, ...environment, DBUS_SESSION_BUS_ADDRESS: 'disabled:' },
    // A group of its own keeps Ctrl+C in the terminal from ending it before the app.
    detached: true,
    stdio: ['ignore', 'ignore', 'pipe']
  })
  let complaints = ''
  let isRunning = true
  server.stderr.on('data', (text) => (complaints += text))
  /** @type {Promise<void>} */
  const ended = new Promise((resolve) => {
    server.on('error', (error) => (complaints += error.message))
    server.on('close', () => {
      isRunning = false
      resolve()
    })
  })
  const stop = async () => {
    server.kill()
    await ended
    await rm(folder, { recursive: true, force: true })
  }

  const deadline = Date.now() + START_LIMIT_MS
  while (!existsSync(socket)) {
    if (!isRunning || Date.now() > deadline) {
      await stop()
      throw new Error(`The sound server did not start: ${complaints}`)
    }
    await delay(10)
  }
  return { folder, environment, stop }
}
