import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'

// The app as it runs all day: signed in, with meeting detection on and nobody at the computer. What the main process and all that
// it starts take from the machine, without the browser that draws the windows.

/** The start's last trace is a large garbage collection after about a minute. */
const SETTLING_MS = 90_000
const IDLE_MS = 120_000
const TICKS_A_SECOND = 100

interface ProcessState {
  pid: number
  parent: number
  name: string
  ownSeconds: number
  /** Of the process and of those children that have ended. */
  seconds: number
}

function readProcesses(): ProcessState[] {
  return readdirSync('/proc').flatMap((entry) => {
    try {
      const [, pid, name = '', rest = ''] = /^(\d+) \((.*)\) (.*)$/s.exec(readFileSync(`/proc/${entry}/stat`, 'utf8')) ?? []
      const fields = rest.split(' ').map(Number)
      const seconds = (first: number, end: number): number => sum(fields.slice(first, end)) / TICKS_A_SECOND
      return pid ? { pid: Number(pid), parent: fields[1] ?? 0, name, ownSeconds: seconds(11, 13), seconds: seconds(11, 15) } : []
    } catch {
      // No process, or one that has just ended.
      return []
    }
  })
}

/** The main process and all that came from it, except the browser. */
function processesOf(mainProcess: number): ProcessState[] {
  const all = readProcesses()
  const family = all.filter(({ pid }) => pid === mainProcess)
  for (const { pid } of family) family.push(...all.filter(({ parent, name }) => parent === pid && !/chrom|msedge/.test(name)))
  return family
}

function megabytes({ pid }: ProcessState): number {
  return Number(/^Pss: +(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))?.[1]) / 1024
}

const sum = (numbers: number[]): number => numbers.reduce((total, number) => total + number, 0)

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
const before = processesOf(app.pid!)
await wait(IDLE_MS)
const after = processesOf(app.pid!)

const secondsOf = (processes: ProcessState[]): number => sum(processes.map((one) => one.seconds))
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
