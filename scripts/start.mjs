// First: the others read the environment.
import { startSettings } from './start-settings.mjs'
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { installNpmPackages } from './npm-packages.mjs'
import { answerLaterStarts, environmentOfRunningStart } from './running-start.mjs'
import { installSystemPrograms, isThere } from './system-programs.mjs'
import { tethered, watchNpm } from './tethered.mjs'
import { startVirtualDisplay } from './virtual-display.mjs'
import { hasSoundServer, startVirtualSound } from './virtual-sound.mjs'

/**
 * Something that runs beside the app: started before it, stopped after it.
 * @typedef {object} Companion
 * @property {Record<string, string>} environment what the app has to know of it
 * @property {() => Promise<void>} stop
 */

// The desktop starts this from anywhere.
process.chdir(join(import.meta.dirname, '..'))

const hasDisplay = process.platform !== 'linux' || Boolean(process.env.DISPLAY)

/** @type {(() => Promise<Companion>)[]} */
const companions = [...(hasDisplay ? [] : [virtualDisplay, virtualSound]), ...(process.env.KIROA_WEBAPP_URL ? [] : [developmentBackend])]

/** @type {import('node:child_process').ChildProcess | undefined} */
let app
let askedToEndAt = 0

try {
  process.exitCode = await start()
} catch (error) {
  const reason = error instanceof Error ? error.message : String(error)
  console.error(reason)
  if (!process.stderr.isTTY) tellInWindow(`Kiroa could not start.\n\n${reason}`)
  process.exitCode = 1
}

async function start() {
  // A later start needs no display: it may also be there to end the app.
  if (!hasDisplay && process.env.WAYLAND_DISPLAY && !(await environmentOfRunningStart()))
    throw new Error(
      'Kiroa shows its windows through XWayland, which is not running here: install the package "xwayland", then log out and in again.'
    )
  watchNpm(() => process.kill(process.pid, 'SIGTERM'))
  installNpmPackages()
  const missing = installSystemPrograms(hasDisplay ? ['app'] : ['app', 'virtual display'])
  if (missing) console.warn(missing)
  const { build } = await import('./build.mjs')
  await build()

  passOnSignals()
  const environment = await environmentOfRunningStart()
  if (!environment) return await runWithCompanions()
  console.log('Kiroa is running already; this start is passed on to it.')
  return await runApp(environment)
}

async function runWithCompanions() {
  /** @type {Companion[]} */
  const running = []
  const laterStarts = answerLaterStarts()
  try {
    for (const startCompanion of companions) running.unshift(await startCompanion())
    const environment = Object.assign({ KIROA_START_SETTINGS: startSettings }, ...running.map((companion) => companion.environment))
    console.log('Kiroa is starting. Ctrl+C ends it.')
    return await runApp(environment, { onChange: (isUp) => laterStarts.setEnvironment(isUp ? environment : undefined) })
  } finally {
    laterStarts.setEnvironment(undefined)
    for (const companion of running) await companion.stop()
    laterStarts.stop()
  }
}

/**
 * Runs the app to its end, again as often as it asks for that, and answers with its exit code.
 * @param {Record<string, string>} environment
 * @param {{ args?: string[], onChange?: (isUp: boolean) => void }} [options] `onChange` hears whether later starts of the app find this one
 * @returns {Promise<number>}
 */
function runApp(environment, { args = ['dist/main/main.js', ...process.argv.slice(2)], onChange } = {}) {
  if (askedToEndAt) return Promise.resolve(1)
  return new Promise((resolve, reject) => {
    // In a group of its own the app hears of Ctrl+C only from here.
    app = spawn(...tethered(process.execPath, args), {
      env: { ...process.env, ...environment },
      detached: true,
      stdio: ['inherit', 'inherit', 'inherit', 'ipc']
    })
    /** @type {string[] | undefined} */
    let relaunch
    app.on('message', (/** @type {{ relaunch: string[] } | { isUp: boolean }} */ message) => {
      if ('isUp' in message) onChange?.(message.isUp)
      else relaunch = message.relaunch
    })
    app.once('error', reject).once('close', (code) => resolve(relaunch ? runApp(environment, { args: relaunch, onChange }) : (code ?? 1)))
  })
}

/**
 * Whoever started the app from the desktop sees no terminal.
 * @param {string} text
 */
function tellInWindow(text) {
  if (process.platform !== 'linux' || !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)) return
  const box = spawn('zenity', ['--error', '--title=Kiroa', '--no-markup', `--text=${text}`], { detached: true, stdio: 'ignore' })
  box.on('error', () => {}).unref()
}

/** Lets the app end in order when this command is asked to. */
function passOnSignals() {
  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
    process.on(signal, () => {
      // One Ctrl+C arrives from the terminal and again from npm; the app would take the second for impatience.
      if (Date.now() - askedToEndAt < 1000) return
      askedToEndAt = Date.now()
      app?.kill(signal)
    })
  }
}

/** @returns {Promise<Companion>} */
async function virtualDisplay() {
  const { environment, stop } = await startVirtualDisplay()
  const { DISPLAY: name, XAUTHORITY: authority } = environment
  console.log(`There is no display here, so the app runs on a virtual one, ${name}. To look at it, take a picture:`)
  console.log(`  XAUTHORITY=${authority} ffmpeg -loglevel error -y -f x11grab -i ${name} -frames:v 1 kiroa.png`)
  if (isThere('x11vnc'))
    console.log(`or watch it with a VNC viewer, after:\n  x11vnc -display ${name} -auth ${authority} -usepw -localhost -quiet`)
  return { environment, stop }
}

/** @returns {Promise<Companion>} */
async function virtualSound() {
  if (hasSoundServer()) return { environment: {}, stop: async () => {} }
  const { environment, stop } = await startVirtualSound()
  console.log('There is no sound here either, so a virtual microphone and speakers stand in. To speak into the microphone:')
  console.log(`  PULSE_SERVER=${environment.PULSE_SERVER} paplay --device=room speech.wav`)
  return { environment, stop }
}

/** @returns {Promise<Companion>} */
async function developmentBackend() {
  const { startBackend } = await import(new URL('../dist/backend/start-backend.js', import.meta.url).href)
  const { KIROA_BACKEND_PORT: port = 4810, KIROA_BACKEND_DATA: dataFolder = '.backend-data' } = process.env
  const { origin, close } = await startBackend({ port: Number(port), dataFolder })
  console.log(`The development backend stands in for the real one, at ${origin}.`)
  const monitoring = {
    KIROA_MONITORING_SITE: origin,
    KIROA_MONITORING_TOKEN: 'development',
    KIROA_MONITORING_APPLICATION_ID: 'development'
  }
  return { environment: { KIROA_WEBAPP_URL: origin, KIROA_REALTIME_HOST: new URL(origin).host, ...monitoring }, stop: close }
}
