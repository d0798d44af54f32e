import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { isBrowser, megabytes, processesOf, secondsOf, sum } from './support/process-usage.ts'

// The app as it runs all day: signed in, with meeting detection on and nobody at the computer. What the main process and all that
// it starts take from the machine, without the browser that draws the windows.

/** The start's last trace is a large garbage collection after about a minute. */
const SETTLING_MS = 90_000
const IDLE_MS = 120_000

const backend = await startBackend()
const sound = await VirtualSound.start()
const home = signedInHome(backend)
const app = spawn(process.execPath, ['dist/main/main.js'], {
  env: {
    ...process.env,
    ...sound.environment,
    HOME: home,
    XDG_CONFIG_HOME: `${home}/config`,
    XDG_DATA_HOME: `${home}/data`,
    KIROA_WEBAPP_URL: backend.origin
  },
  stdio: 'ignore'
})
await wait(SETTLING_MS)
const before = processesOf(app.pid!, isBrowser)
await wait(IDLE_MS)
const after = processesOf(app.pid!, isBrowser)

const shareOf = (seconds: number): string => `${((seconds / IDLE_MS) * 1000 * 100).toFixed(2)} % of a core`
const memory = sum(after.map(megabytes))
console.log(`Idle with meeting detection on: ${shareOf(secondsOf(after) - secondsOf(before))} (aim: under 0.3 %), ${memory.toFixed(0)} MB`)
console.log(`  the main process alone: ${shareOf(after[0]!.ownSeconds - before[0]!.ownSeconds)} (aim: under 0.1 %)`)
console.log(`  ${after.map((one) => `${one.name} ${megabytes(one).toFixed(0)} MB`).join(', ')}`)

const ended = once(app, 'exit')
app.kill()
await ended
await Promise.all([backend.close(), sound.stop()])
rmSync(home, { recursive: true })
