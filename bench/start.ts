import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { findBrowserProgram } from '#native/shell/browser-program.ts'
import { X11Display } from '#native/shell/x11-display.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { passVideoQuestion } from '../e2e/support/open-home-page.ts'
import { RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { median } from './support/median.ts'

// The app's start beside that of a bare browser window on an empty page, in turn, so that whatever else the machine does
// strikes both. Somebody who has signed in on an earlier day sees the home page.

const ROUNDS = 15

// Build machines often name further certificates. Node reads them before the app's first line, which doubles its own start.
delete process.env.NODE_EXTRA_CA_CERTS
const environmentIn = (home: string): NodeJS.ProcessEnv => ({
  ...process.env,
  HOME: home,
  XDG_CONFIG_HOME: join(home, 'config'),
  XDG_DATA_HOME: join(home, 'data')
})
const home = mkdtempSync(join(tmpdir(), 'bench-start-'))
const signedOut = environmentIn(home)
const backend = await startBackend()
const firstDay = new RunningApp({ home: signedInHome(backend), environment: addressesOf(backend) })
await passVideoQuestion(await firstDay.mainPage())
await firstDay.quit()
const signedIn = { ...environmentIn(firstDay.home), ...addressesOf(backend) }
const display = await X11Display.connect(() => {})

/** Starts a program and answers the milliseconds until its first window is on the screen. */
async function windowTime(windowClass: string, start: () => ChildProcess): Promise<{ program: ChildProcess; shown: number }> {
  const appearance = display.appearance(windowClass)
  const begin = performance.now()
  const program = start()
  await appearance
  return { program, shown: performance.now() - begin }
}

const startApp = (env: NodeJS.ProcessEnv): ChildProcess =>
  spawn(process.execPath, ['dist/main/main.js'], { env, stdio: ['ignore', 'pipe', 'ignore'] })

function startBareWindow(): ChildProcess {
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
  const switches = ['--no-first-run', `--user-data-dir=${join(home, 'bare')}`, ...asRoot]
  return spawn(findBrowserProgram(), [...switches, 'about:blank'], { env: signedOut, stdio: 'ignore' })
}

/** Milliseconds from the start of the app's process until its page has drawn, as the app logs it. */
async function drawnTime(app: ChildProcess): Promise<number> {
  for await (const output of app.stdout!) {
    const time = /"first_window_shown_ms":(\d+)/.exec(String(output))?.[1]
    if (time) return Number(time)
  }
  throw new Error('The app ended before its page had drawn.')
}

async function end(program: ChildProcess): Promise<void> {
  const ended = once(program, 'exit')
  program.kill()
  await ended
}

const times = { shown: [] as number[], drawn: [] as number[], home: [] as number[], bare: [] as number[] }
for (let round = 0; round <= ROUNDS; round++) {
  const app = await windowTime('Kiroa', () => startApp(signedOut))
  const drawn = await drawnTime(app.program)
  await end(app.program)
  const signedInApp = startApp(signedIn)
  const homeDrawn = await drawnTime(signedInApp)
  await end(signedInApp)
  const bare = await windowTime('hromium', startBareWindow)
  await wait(300)
  await end(bare.program)
  // The first round makes the profiles.
  if (round === 0) continue
  times.shown.push(app.shown)
  times.drawn.push(drawn)
  times.home.push(homeDrawn)
  times.bare.push(bare.shown)
}

const [shown, drawn, homeDrawn, bare] = [times.shown, times.drawn, times.home, times.bare].map(median) as [number, number, number, number]
console.log(`Start to the first window: ${shown.toFixed()} ms, ${(shown / bare).toFixed(2)} times a bare window (aim: at most 1.2)`)
console.log(`Start to the page's first picture: ${drawn.toFixed()} ms, ${(drawn / bare).toFixed(2)} times a bare window (aim: at most 1.7)`)
console.log(`Signed in, start to the home page: ${homeDrawn.toFixed()} ms, ${(homeDrawn / bare).toFixed(2)} times a bare window`)

display.close()
await backend.close()
for (const folder of [home, firstDay.home]) rmSync(folder, { recursive: true })
