import { execFile, spawn, spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { promisify } from 'node:util'
import { isThere } from './system-programs.mjs'
import { tethered } from './tethered.mjs'

const START_LIMIT_MS = 30_000

/**
 * The devices of a computer without a sound card. The microphone hears what is played into "room". With `norewinds` they run
 * from the first moment; otherwise their first two seconds come late.
 */
const devices = [
  'load-module module-null-sink sink_name=speakers norewinds=1 rate=48000',
  'load-module module-null-sink sink_name=headphones norewinds=1 rate=48000 sink_properties=device.form_factor=headphone',
  'load-module module-null-sink sink_name=room norewinds=1 rate=48000',
  'load-module module-remap-source source_name=microphone master=room.monitor',
  'set-default-sink speakers',
  'set-default-source microphone'
]

/**
 * A sound server of one's own. No other server on the machine notices.
 * @typedef {object} VirtualSoundServer
 * @property {string} folder is removed with it
 * @property {Record<string, string>} environment makes a program use its devices
 * @property {() => Promise<void>} restart ends it and starts it anew, as an update of the system does
 * @property {() => Promise<void>} stop ends it, and every program that plays or records there
 */

/** @typedef {'pulseaudio' | 'pipewire'} SoundServerKind PipeWire also speaks the protocol of PulseAudio */

/** @type {Record<SoundServerKind, string[]>} */
const programsOf = { pulseaudio: ['pulseaudio'], pipewire: ['pipewire-pulse', 'wireplumber'] }

/** The kinds that are installed here. */
export const soundServers = /** @type {SoundServerKind[]} */ (['pulseaudio', 'pipewire']).filter((kind) => programsOf[kind].every(isThere))

/** Whether programs can play and record here. */
export function hasSoundServer() {
  return spawnSync('pactl', ['info'], { stdio: 'ignore', timeout: 5000 }).status === 0
}

/**
 * Starts a sound server with virtual speakers, headphones and microphone: one that is installed. Where both are, it is PulseAudio, unless the
 * caller or KIROA_SOUND_SERVER says otherwise.
 * @param {SoundServerKind} [kind]
 * @returns {Promise<VirtualSoundServer>}
 */
export async function startVirtualSound(kind = process.env.KIROA_SOUND_SERVER === 'pipewire' ? 'pipewire' : soundServers[0]) {
  const folder = await mkdtemp(join(tmpdir(), 'kiroa-sound-'))
  /** @type {ReturnType<typeof startProgram>[]} */
  const programs = []
  const start = () =>
    (kind === 'pipewire' ? startPipeWire : startPulseAudio)(folder, (...command) => {
      const program = startProgram(...command)
      programs.push(program)
      return program
    })
  const end = async () => {
    for (const program of programs.splice(0).toReversed()) await program.stop()
  }
  const restart = async () => {
    await end()
    // A server that finds its old sockets would be taken for ready too early.
    for (const name of ['socket', 'bus', 'pipewire-0', 'pulse']) await rm(join(folder, name), { recursive: true, force: true })
    await start()
  }
  const stop = async () => {
    await end()
    await rm(folder, { recursive: true, force: true })
  }
  try {
    return { folder, environment: await start(), restart, stop }
  } catch (error) {
    await stop()
    throw error
  }
}

/**
 * @param {string} folder
 * @param {typeof startProgram} start
 */
async function startPulseAudio(folder, start) {
  const socket = join(folder, 'socket')
  const script = join(folder, 'devices.pa')
  // The socket is the last to appear: once it is there, everything is.
  await writeFile(script, [...devices, `load-module module-native-protocol-unix auth-anonymous=1 socket=${socket}\n`].join('\n'))
  const environment = { PULSE_SERVER: `unix:${socket}`, PULSE_RUNTIME_PATH: folder, PULSE_COOKIE: join(folder, 'cookie') }

  const options = ['--use-pid-file=no', '--exit-idle-time=-1', '--disable-shm=yes', '--realtime=no', '--high-priority=no']
  const server = start('pulseaudio', ['--daemonize=no', ...options, '-n', '-F', script], {
    ...process.env,
    ...environment,
    DBUS_SESSION_BUS_ADDRESS: 'disabled:'
  })
  await server.until(() => existsSync(socket))
  return environment
}

/**
 * @param {string} folder
 * @param {typeof startProgram} start
 */
async function startPipeWire(folder, start) {
  const bus = join(folder, 'bus')
  const environment = { PULSE_SERVER: `unix:${join(folder, 'pulse/native')}`, PIPEWIRE_RUNTIME_DIR: folder }
  // Nothing of the user's own sound server, its settings and devices may get in.
  const env = {
    PATH: process.env.PATH,
    HOME: folder,
    XDG_RUNTIME_DIR: folder,
    XDG_CONFIG_HOME: join(folder, 'config'),
    XDG_STATE_HOME: join(folder, 'state'),
    DBUS_SESSION_BUS_ADDRESS: `unix:path=${bus}`
  }
  const busOptions = ['--session', '--nofork', '--nopidfile', `--address=${env.DBUS_SESSION_BUS_ADDRESS}`]
  await start('dbus-daemon', busOptions, env).until(() => existsSync(bus))
  await start('pipewire', [], env).until(() => existsSync(join(folder, 'pipewire-0')))
  start('wireplumber', [], env)
  const server = start('pipewire-pulse', [], env)
  /** @param {string[]} order */
  const tell = (...order) => promisify(execFile)('pactl', order, { env: { ...process.env, ...environment } })
  await server.until(() =>
    tell('info').then(
      () => true,
      () => false
    )
  )
  for (const order of devices) await tell(...order.split(' '))
  return environment
}

/**
 * Starts a program that runs until it is stopped.
 * @param {string} program
 * @param {string[]} args
 * @param {NodeJS.ProcessEnv} env
 */
function startProgram(program, args, env) {
  // A group of its own keeps Ctrl+C in the terminal from ending it before the app.
  const child = spawn(...tethered(program, args), { env, detached: true, stdio: ['ignore', 'ignore', 'pipe'] })
  let complaints = ''
  let isRunning = true
  child.stderr.on('data', (text) => (complaints += text))
  /** @type {Promise<void>} */
  const ended = new Promise((resolve) => {
    child.on('error', (error) => (complaints += error.message))
    child.on('close', () => {
      isRunning = false
      resolve()
    })
  })
  return {
    /**
     * Waits until the program has done something.
     * @param {() => boolean | Promise<boolean>} isDone
     */
    async until(isDone) {
      const deadline = Date.now() + START_LIMIT_MS
      while (!(await isDone())) {
        if (!isRunning || Date.now() > deadline) throw new Error(`${program} did not start: ${complaints}`)
        await delay(10)
      }
    },
    async stop() {
      child.kill()
      await ended
    }
  }
}
