/*
 * Starts the app under ordinary and hostile conditions and checks that it ends up with one window,
 * or exits and says why it has none. Runs that share a home folder find each other, so a later
 * start can bring back the first one's window or make it quit. Results are read mostly from
 * outside: window titles, exit codes, output and the browser's lock. Some tests compare the whole
 * list of titles on the display, so each test has to end the apps it started.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readlinkSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { maySudo } from '../backend/test-support/may-sudo.ts'
import { closeWindow, colorsAt, isMinimized, windowTitles } from './support/desktop.ts'
import { eventually, newHome, RunningApp, userDataIn } from './support/running-app.ts'

it('opens once, comes back after its window was closed, and quits cleanly', async () => {
  const app = new RunningApp()
  const page = await app.mainPage()
  expect(await page.title()).toBe('Kiroa Desktop')
  expect(await page.evaluate(() => window.desktopBridge.platform)).toBe('win32')
  await app.says('"complete":true')

  closeWindow('Kiroa')
  // No panel has its icon, so the window is not hidden.
  await eventually(() => isMinimized('Kiroa'))
  const second = new RunningApp({ home: app.home })
  expect(await second.exited).toBe(0)
  await eventually(() => !isMinimized('Kiroa'))

  // This third run only passes on the wish to quit. Both it and the app it reaches have to end
  // with 0.
  const quit = new RunningApp({ home: app.home, args: ['--kiroa-task=quit'] })
  expect([await quit.exited, await app.exited]).toEqual([0, 0])
  expect(app.log).toContain('App shutdown cleanup complete')
  expect(windowTitles()).toEqual([])
})

it.runIf(maySudo)('opens for root, who cannot have the sandbox of the browser', async () => {
  const home = newHome()
  // The app writes into this home as root, so an ordinary user could not remove it. `-n` makes
  // sudo fail rather than wait for a password.
  onTestFinished(() => void execFileSync('sudo', ['-n', 'rm', '-r', home]))
  const executable = join(home, 'node-as-root')
  writeFileSync(executable, `#!/bin/sh\nexec sudo -n --preserve-env '${process.execPath}' "$@"\n`, { mode: 0o755 })
  const app = new RunningApp({ home, executable })
  await app.says('"complete":true')
  expect(windowTitles()).toEqual(['Kiroa Desktop'])
  await new RunningApp({ home, executable, args: ['--kiroa-task=quit'] }).exited
  expect(await app.exited).toBe(0)
})

it.runIf(maySudo)('opens after a power failure under another name of the computer, and never beside another computer', async () => {
  const home = newHome()
  const executable = join(home, 'node-renamed')
  // The new name holds only inside the separate UTS namespace, so the computer keeps its own.
  // `setpriv` then goes back from root to the user of the test, to whom the files in the home
  // belong.
  const asRenamed = `hostname renamed && exec setpriv --reuid=${process.getuid!()} --regid=${process.getgid!()} --init-groups "$@"`
  // The lone `-` fills `$0` of the inner shell. Without it the path of node would land there and
  // be missing from `"$@"`.
  writeFileSync(executable, `#!/bin/sh\nexec sudo -n --preserve-env unshare --uts sh -c '${asRenamed}' - '${process.execPath}' "$@"\n`, {
    mode: 0o755
  })
  // The lock is a link whose target is text, not a file: host name, hyphen, process id. A host
  // name may have hyphens too, so of "my-pc-4321" only the last part, 4321, is the id.
  const lock = join(userDataIn(home), 'browser', 'SingletonLock')
  const first = new RunningApp({ home })
  await first.says('"complete":true')
  // Both at once, or the one that is left would clean up.
  process.kill(Number(readlinkSync(lock).split('-').at(-1)), 'SIGKILL')
  await first.crash()
  // The old lock has to be left behind under the old name, or the next start would have nothing to
  // overcome.
  expect(readlinkSync(lock)).toContain(hostname())

  const renamed = new RunningApp({ home, executable })
  await renamed.says('"complete":true')
  expect(readlinkSync(lock)).toMatch(/^renamed-/)
  await new RunningApp({ home, args: ['--kiroa-task=quit'] }).exited
  expect(await renamed.exited).toBe(0)

  // The home folder may lie on a network.
  symlinkSync('elsewhere-1', lock)
  expect(await new RunningApp({ home, environment: { KIROA_BROWSER: '/bin/false', DISPLAY: ':none' } }).exited).toBe(1)
  // A lock from another host may still be in use there, so the app must leave it as it was.
  expect(readlinkSync(lock)).toBe('elsewhere-1')
})

/** Has the app's main thread come to nothing while the browser opens its window, as on a busy machine. */
function busyStart(home: string): NodeJS.ProcessEnv {
  const script = join(home, 'busy-start.cjs')
  // Node loads this script ahead of the app. It polls until the browser's folder exists, then
  // spins for 2000 ms, because only a loop that never yields keeps the thread from handling
  // events. Worker threads load it too, but `isMainThread` keeps them out. The home must be new:
  // with the folder already there, the pause would come too early.
  const busyOnceBrowserStarts = `
    const watch = require('node:worker_threads').isMainThread && setInterval(() => {
      if (!require('node:fs').existsSync(${JSON.stringify(join(userDataIn(home), 'browser'))})) return
      clearInterval(watch)
      for (const end = Date.now() + 2000; Date.now() < end; );
    })`
  writeFileSync(script, busyOnceBrowserStarts)
  return { NODE_OPTIONS: `--require ${script}` }
}

it('has the chosen colour from the first moment on, whatever the colours of the system, and soon its name', async () => {
  const home = newHome()
  mkdirSync(userDataIn(home), { recursive: true })
  writeFileSync(join(userDataIn(home), 'settings.json'), JSON.stringify({ preferences: { appearance: { theme: 'dark' } } }))
  // Filming begins before the app starts, and the array goes on filling while the test runs, so a
  // short flash is caught as well.
  const colors = await colorsAt(300, 300)
  const app = new RunningApp({ home, environment: busyStart(home) })
  await app.says('first_window_shown')
  expect(colors).toContain('171717')
  // Six lower-case hex digits sort as text just as they do as numbers: "ffffff" comes after
  // "171717", "000000" before it. This covers what the screen showed before the window, too.
  expect(colors.filter((color) => color > '171717')).toEqual([])
  // For a moment the browser calls the window by an address. None of its switches prevents that.
  await eventually(() => windowTitles().includes('Kiroa Desktop'))
  expect(await app.quit()).toBe(0)
})

it('starts once, however quickly it is started twice', async () => {
  const home = newHome()
  const apps = [new RunningApp({ home }), new RunningApp({ home })]
  // Either of the two may be the one that gives way, so the test waits for whichever ends first
  // and later tells both to quit.
  await Promise.race(apps.map((app) => app.exited))
  await eventually(() => windowTitles().includes('Kiroa Desktop'))
  // Gives a second window time to appear before the titles are compared.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(windowTitles()).toEqual(['Kiroa Desktop'])
  await Promise.all(apps.map((app) => app.quit()))
})

it('loads its page again when the browser closes it unasked', async () => {
  const app = new RunningApp()
  const page = await app.mainPage()
  await app.says('"complete":true')
  await page.close()
  await app.says('loaded again')
  // The browser ends with its last window.
  await eventually(() => !page.context().browser()!.isConnected())
  // The old page belonged to the browser that has ended, so a new one is fetched, and only after
  // the disconnection, or it might come from the browser that is closing.
  const again = await app.mainPage()
  await again.getByRole('button', { name: 'Sign in via browser' }).waitFor()
  expect(await app.quit()).toBe(0)
})

it('goes on with a refused page address and without a log file', async () => {
  const home = newHome()
  const userData = join(home, 'config', 'Kiroa Desktop Dev')
  mkdirSync(userData, { recursive: true })
  // A file in the place of the folder keeps the app from writing logs there.
  writeFileSync(join(userData, 'logs'), 'no folder')
  const app = new RunningApp({ home, args: ['--kiroa-renderer-url=http://example.com/'] })
  expect(await (await app.mainPage()).title()).toBe('Kiroa Desktop')
  expect(app.output).toContain('Ignoring non-loopback renderer URL override')
  expect(app.output).toMatch(/log/i)
  expect(await app.quit()).toBe(0)
})

it('gives the page of a development server its bridge before its scripts', async () => {
  const server = createServer(({ url }, response) => {
    const isScript = url?.endsWith('.js')
    response.setHeader('content-type', isScript ? 'text/javascript' : 'text/html')
    // The title records what the script found when it ran: "object" if the bridge was already
    // there, "undefined" if it came too late.
    response.end(isScript ? 'document.title = typeof desktopBridge' : '<script src="script.js"></script>')
  }).listen(0, 'localhost')
  onTestFinished(() => {
    // `close` alone only refuses new connections. Those that the browser keeps open have to be
    // ended as well.
    server.close().closeAllConnections()
  })
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const app = new RunningApp({ environment: { KIROA_RENDERER_URL: `http://localhost:${port}/app/index.html` } })
  const page = await app.mainPage()
  expect(await eventually(() => page.title())).toBe('object')
  expect(await app.quit()).toBe(0)
})

it('opens its own page when the server of the development page does not run', async () => {
  const app = new RunningApp({ environment: { KIROA_RENDERER_URL: 'http://localhost:1/' } })
  expect(await (await app.mainPage()).title()).toBe('Kiroa Desktop')
  expect(app.output).toContain('Ignoring renderer URL override that nobody answers')
  expect(await app.quit()).toBe(0)
})

it('says plainly why it cannot open a window', async () => {
  const home = newHome()
  writeFileSync(join(home, 'config'), 'no folder')
  const withoutFolder = new RunningApp({ home, environment: { DISPLAY: '' } })
  const withoutBrowser = new RunningApp({ environment: { KIROA_BROWSER: '/nowhere/chromium', DISPLAY: '' } })
  // Neither run has a display, yet each message below must name the folder or the program, so
  // those problems have to be noticed first.
  expect([await withoutFolder.exited, await withoutBrowser.exited]).toEqual([1, 1])
  expect(withoutFolder.output).toMatch(/could not open its window\. .+\/config/)
  expect(withoutBrowser.output).toMatch(/could not open its window\. .+\/nowhere\/chromium/)
})

it('passes on what the browser says when it cannot start', async () => {
  const home = newHome()
  const browser = join(home, 'chromium')
  writeFileSync(browser, `#!/bin/sh\necho '[1:1:0101/120000:FATAL:zygote.cc:128] No usable sandbox!' >&2\nexit 1\n`, { mode: 0o755 })
  const app = new RunningApp({ home, environment: { KIROA_BROWSER: browser, DISPLAY: ':none' } })
  expect(await app.exited).toBe(1)
  expect(app.output).toContain(`could not open its window. The browser could not start. If ${browser} doesn't open by itself either`)
  // Only the text after the bracketed prefix is passed on: "[1:1:0101/120000:FATAL:zygote.cc:128]
  // No usable sandbox!" is cut down to "No usable sandbox!", with the exit code before it.
  expect(app.output).toContain('(exit code 1: No usable sandbox!)')
})
