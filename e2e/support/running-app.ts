import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { tethered } from '../../scripts/tethered.mjs'
import { PATIENCE_MS } from './patience.ts'

export interface AppOptions {
  /** Folder that stands for the user's home; a new one unless the test starts the app again on the same data. */
  home?: string
  /** Where the built app lies. */
  folder?: string
  /** The Node that runs it. */
  executable?: string
  /** Starts it with `npm start`, which builds it and brings its backend along. */
  withNpm?: boolean
  args?: readonly string[]
  environment?: NodeJS.ProcessEnv
}

/** The whole app, started as a user starts it, with its real windows. */
export class RunningApp {
  readonly home: string
  readonly exited: Promise<number | null>
  output = ''
  readonly #process: ChildProcess
  #browser: Browser | undefined

  constructor({
    home = newHome(),
    folder = 'dist',
    executable = process.execPath,
    withNpm = false,
    args = [],
    environment = {}
  }: AppOptions = {}) {
    this.home = home
    const [program, ...start] = withNpm ? ['npm', 'start', '--'] : [executable, join(folder, 'main/main.js')]
    this.#process = spawn(...tethered(program!, [...start, ...args]), {
      env: {
        ...process.env,
        HOME: home,
        XDG_CONFIG_HOME: join(home, 'config'),
        XDG_DATA_HOME: join(home, 'data'),
        KIROA_BROWSER_SWITCHES: '--remote-debugging-port=0',
        ...environment
      },
      stdio: ['ignore', 'pipe', 'pipe']
    })
    for (const stream of [this.#process.stdout!, this.#process.stderr!])
      stream.on('data', (text: Buffer) => (this.output += text.toString()))
    // A test that failed has not ended it.
    const end = (): void => void this.#process.kill()
    process.once('exit', end)
    this.#process.once('exit', () => process.off('exit', end))
    this.exited = once(this.#process, 'exit').then(([code]) => code as number | null)
  }

  get pid(): number {
    return this.#process.pid!
  }

  get userData(): string {
    return userDataIn(this.home)
  }

  get log(): string {
    return readFileSync(join(this.userData, 'logs', 'main.log'), 'utf8')
  }

  /** The main window's page, once it is loaded. */
  async mainPage(): Promise<Page> {
    if (!this.#browser?.isConnected()) this.#browser = await connectToBrowser(join(this.userData, 'browser'), profileInSight(this.home))
    const pages = () => this.#browser!.contexts().flatMap((context) => context.pages())
    try {
      return await eventually(() => pages().find((page) => page.url().includes('/app/index.html')))
    } catch (cause) {
      const addresses = pages().map((page) => page.url())
      const browser = this.#browser!.isConnected() ? `Its browser shows ${JSON.stringify(addresses)}` : 'Its browser has ended'
      throw new Error(`The main window has no page. ${browser}. The app said:\n${this.output}`, { cause })
    }
  }

  /** The page of a floating window, by its folder. Of the notices' pages, the one that has a notice. */
  async smallPage(name: string): Promise<Page> {
    const ending = `/${name}/index.html${name === 'notification' ? '#' : ''}`
    const context = (await this.mainPage()).context()
    return await eventually(() => context.pages().find((page) => page.url().includes(ending)))
  }

  async says(text: string): Promise<void> {
    await eventually(() => this.output.includes(text))
  }

  /** Ends it as a power cut does: nothing gets the time to clean up. */
  async crash(): Promise<void> {
    this.#process.kill('SIGKILL')
    await this.exited
  }

  /** Quits the way a user's session does, and waits for the end. */
  async quit(): Promise<number | null> {
    this.#process.kill('SIGTERM')
    return await this.exited
  }
}

/** Takes the reins of a browser that was started on one of these profiles with a port for it. */
export async function connectToBrowser(...profiles: string[]): Promise<Browser> {
  const files = profiles.map((profile) => join(profile, 'DevToolsActivePort'))
  // The browser of an app that has just crashed may still be ending, and takes no more connections.
  const connect = (file: string) =>
    chromium.connectOverCDP(`http://127.0.0.1:${readFileSync(file, 'utf8').split('\n')[0]}`).catch(() => undefined)
  const browser = await eventually(() => files.filter(existsSync).map(connect)[0])
  // Otherwise the next browser on this profile would be looked for at the old port.
  for (const file of files) rmSync(file, { force: true })
  browser.contexts()[0]?.setDefaultTimeout(PATIENCE_MS)
  // Left alone, the testing library agrees to every unload, and now and then before the shell has refused it.
  browser.contexts()[0]?.on('dialog', (dialog) => dialog.type() !== 'beforeunload' && dialog.dismiss())
  return browser
}

export function newHome(): string {
  return mkdtempSync(join(tmpdir(), 'kiroa-home-'))
}

export function userDataIn(home: string): string {
  return join(home, 'config', 'Kiroa Desktop Dev')
}

/** Where the browser's profile lies once a confined browser has used it. */
export function profileInSight(home: string): string {
  return join(home, basename(userDataIn(home)), 'browser')
}

/** Waits until `find` gives something. */
export async function eventually<T>(find: () => T | Promise<T>, limitMs = PATIENCE_MS): Promise<NonNullable<T>> {
  const end = Date.now() + limitMs
  for (;;) {
    const found = await find()
    if (found) return found
    if (Date.now() > end) throw new Error(`Not within ${limitMs / 1000} s: ${find.toString()}`)
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
}
