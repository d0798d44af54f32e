import { spawn, type ChildProcess } from 'node:child_process'
import { readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import type { Protocol } from 'devtools-protocol'
import { app } from './app.ts'
import { isInSight, moveIntoSight, prepareProfile, profileEnvironment, profileFolder } from './browser-profile.ts'
import { findBrowserProgram } from './browser-program.ts'
import { APP_SWITCHES, startSwitches } from './browser-switches.ts'
import { DevtoolsConnection, type DevtoolsSession } from './devtools-connection.ts'
import { guardFrames } from './guard-frames.ts'
import { spawnWatched } from './spawn-watched.ts'
import { StrayWindows } from './stray-windows.ts'

const START_TIMEOUT_MS = 30_000
const END_TIMEOUT_MS = 3000
/** The browser's exit code when it cannot write to its profile. */
const PROFILE_REFUSED = 21

export interface WindowRequest {
  /** A word that stands nowhere else, by which the new window is recognised. */
  token: string
  firstPage: string
  switches: string[]
}

interface RunningBrowser {
  process: ChildProcess
  connection: DevtoolsConnection
  /** Settles once it holds its profile, or has ended. */
  started: Promise<unknown>
}

/** The page of a window, as the browser's control connection knows it. */
export interface PageTarget {
  id: string
  session: DevtoolsSession
  /** The whole browser’s, which outlasts the page. */
  browserSession: DevtoolsSession
  /** Closes the window without asking the page. */
  close(): void
}

interface AwaitedWindow {
  token: string
  /** The start that hands the window to the running browser. */
  messenger?: ChildProcess
  resolve(target: PageTarget): void
  reject(error: Error): void
}

/** The one browser process behind all windows of the app. It starts with the first window and ends with the app, whatever way the app ends. */
export class Browser {
  readonly #extraSwitches: readonly string[]
  readonly #awaited = new Set<AwaitedWindow>()
  readonly #openPages = new Set<DevtoolsSession>()
  #running: RunningBrowser | undefined
  /** Settles when the browser has ended that was closed last. */
  #ending: Promise<void> | undefined
  #isClosed = false
  #hasFailed = false

  constructor(extraSwitches: readonly string[]) {
    this.#extraSwitches = extraSwitches
  }

  get isRunning(): boolean {
    return this.#running !== undefined
  }

  /** True from an end that nobody asked for until the next start. */
  get hasFailed(): boolean {
    return this.#hasFailed
  }

  /** Opens a window without browser controls and gives its page. */
  async openWindow(request: WindowRequest): Promise<PageTarget> {
    // Even a wait for nothing would let the caller's next steps hold up the browser's start.
    if (this.#ending) await this.#ending
    if (this.#isClosed) throw new Error('The app is ending.')
    return await this.#awaitWindow(request)
  }

  async close(): Promise<void> {
    this.#isClosed = true
    this.#giveUpWindows('The app is ending.')
    if (this.#running) this.#ending = end(this.#running)
    await this.#ending
  }

  #awaitWindow(request: WindowRequest): Promise<PageTarget> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => fail(new Error(`The browser opened no window within ${START_TIMEOUT_MS / 1000} s.`)), START_TIMEOUT_MS)
      const fail = (error: Error): void => {
        clearTimeout(timer)
        this.#awaited.delete(awaited)
        // Where it found no browser, it would become one, which the app knows nothing of.
        awaited.messenger?.kill('SIGKILL')
        reject(error)
      }
      const awaited: AwaitedWindow = {
        token: request.token,
        reject: fail,
        resolve: (target) => {
          clearTimeout(timer)
          this.#awaited.delete(awaited)
          resolve(target)
        }
      }
      this.#awaited.add(awaited)
      try {
        if (this.#running) this.#openNext(this.#running, request, awaited).catch(fail)
        else this.#start(request)
      } catch (error) {
        fail(error as Error)
      }
    })
  }

  #arguments(request: WindowRequest): string[] {
    return [
      ...startSwitches(profileFolder()),
      // No banner over the page, as each start would bring about some of the app's switches.
      '--test-type',
      ...(process.platform === 'linux' ? [`--class=${app.name}`] : []),
      ...this.#extraSwitches,
      ...request.switches,
      `--app=${request.firstPage}`
    ]
  }

  #start(request: WindowRequest): void {
    const program = findBrowserProgram()
    if (process.platform === 'linux' && !process.env.DISPLAY)
      throw new Error('There is no display to open a window on: DISPLAY is not set.')
    const profile = profileFolder()
    endLeftoverBrowser(profile)
    prepareProfile(profile)
    removeLockOfFormerName(profile)
    const args = ['--remote-debugging-pipe', ...APP_SWITCHES, ...this.#arguments(request)]
    // Otherwise it would stay mute to a screen reader that is switched on after it.
    const environment = { ACCESSIBILITY_ENABLED: '1', ...profileEnvironment() }
    const { child, ended } = spawnWatched(program, args, { pipes: ['pipe', 'pipe'], environment })
    const connection = new DevtoolsConnection(child.stdio[3] as Writable, child.stdio[4] as Readable)
    const strays = new StrayWindows(connection.browser)
    const started = connection.browser
      .send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
      .catch(() => ended)
    const running = (this.#running = { process: child, connection, started })
    this.#hasFailed = false
    void ended.then((failure = 'it ended at once') => {
      if (child.exitCode === PROFILE_REFUSED && this.#running === running && this.#startInSight(request)) return
      const advice = `If ${program} doesn't open by itself either, install it again, or another one in its place: Chromium, Chrome or Edge.`
      this.#ended(running, `The browser could not start. ${advice} (${failure})`)
    })
    connection.browser.on('Target.attachedToTarget', (event) => this.#attached(connection, strays, event))
    connection.browser.on('Target.detachedFromTarget', ({ sessionId }) => {
      // In this order: a window that is opened again at once must not be asked of a browser that ends with this one.
      this.#pageClosed(connection.session(sessionId))
      connection.endSession(sessionId)
    })
  }

  /** Starts again with a profile that is not hidden, unless that can't be what the browser lacks. Answers whether it does. */
  #startInSight(request: WindowRequest): boolean {
    if (process.platform !== 'linux' || isInSight() || this.#awaited.size === 0) return false
    const holder = lockHolder(profileFolder())
    if (holder && holder.host !== hostname()) return false
    try {
      moveIntoSight()
      this.#start(request)
      return true
    } catch (error) {
      app.emit('problem', "The browser's profile could not be moved to where that may write", error)
      return false
    }
  }

  /** A second start on the same profile hands its window to the running browser and leaves. Begun too early, it could take the profile itself. */
  async #openNext(running: RunningBrowser, request: WindowRequest, awaited: AwaitedWindow): Promise<void> {
    await running.started
    if (!this.#awaited.has(awaited)) return
    if (this.#running && this.#running !== running) return await this.#openNext(this.#running, request, awaited)
    awaited.messenger = spawn(...endingWithApp(findBrowserProgram(), this.#arguments(request)), { stdio: 'ignore' })
    awaited.messenger.once('error', (error) => awaited.reject(new Error(`The browser opened no window (${error.message}).`)))
  }

  #attached(
    connection: DevtoolsConnection,
    strays: StrayWindows,
    { sessionId, targetInfo, waitingForDebugger }: Protocol.Target.AttachedToTargetEvent
  ): void {
    const session = connection.session(sessionId)
    const awaited = [...this.#awaited].find(({ token }) => targetInfo.url.includes(token))
    if (targetInfo.type === 'page' && !awaited) return strays.close(session, targetInfo.targetId)
    if (waitingForDebugger) session.post('Runtime.runIfWaitingForDebugger')
    if (!awaited) return
    this.#openPages.add(session)
    guardFrames(connection, session)
    awaited.resolve({
      id: targetInfo.targetId,
      session,
      browserSession: connection.browser,
      close: () => this.#closePage(targetInfo.targetId, session)
    })
  }

  #closePage(targetId: string, session: DevtoolsSession): void {
    session.post('Target.closeTarget', { targetId })
    this.#pageClosed(session)
  }

  /** A browser ends with its last window, and the next one can only start once it has. */
  #pageClosed(session: DevtoolsSession): void {
    if (!this.#openPages.delete(session) || this.#openPages.size > 0 || this.#awaited.size > 0 || !this.#running) return
    this.#ending = end(this.#running)
    this.#running = undefined
  }

  #ended(running: RunningBrowser, message: string): void {
    if (this.#running !== running) return
    this.#running = undefined
    this.#hasFailed = true
    this.#openPages.clear()
    this.#giveUpWindows(message)
    running.connection.endAllSessions()
  }

  #giveUpWindows(why: string): void {
    for (const awaited of [...this.#awaited]) awaited.reject(new Error(why))
  }
}

/**
 * When the app crashes, its browser ends. A start that was to hand it a window would then become a browser itself, and take the
 * window of the app's next start. On Linux the kernel ends it.
 */
function endingWithApp(program: string, args: string[]): [program: string, args: string[]] {
  return process.platform === 'linux' ? ['setpriv', ['--pdeathsig', 'KILL', program, ...args]] : [program, args]
}

async function end({ process, connection }: RunningBrowser): Promise<void> {
  const ended = new Promise<void>((resolve) => process.once('exit', () => resolve()))
  connection.browser.post('Browser.close')
  const killer = setTimeout(() => process.kill('SIGKILL'), END_TIMEOUT_MS)
  await ended
  clearTimeout(killer)
}

/**
 * A browser that still holds the profile would take the new window and hide it from the app. Since one app at a time
 * runs on a user-data folder, such a browser is what an earlier run left behind.
 */
function endLeftoverBrowser(profile: string): void {
  if (process.platform !== 'linux') return
  const pid = lockHolder(profile)?.pid
  if (!pid) return
  try {
    if (!readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(profile)) return
    process.kill(pid, 'SIGKILL')
    while (isAlive(pid)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20)
  } catch {
    // The process is gone.
  }
}

/**
 * The browser takes a lock under another name for another computer's, and does not start. But many computers get their names from the
 * network, so the lock can be this one's, from before its power failed. A note in the profile tells, since the profile may be shared.
 */
function removeLockOfFormerName(profile: string): void {
  if (process.platform !== 'linux') return
  const note = join(profile, 'last-computer')
  try {
    const computer = readFileSync('/etc/machine-id', 'utf8')
    const holder = lockHolder(profile)
    if (holder && holder.host !== hostname()) {
      if (readFileSync(note, 'utf8') !== computer + holder.host) return
      rmSync(join(profile, 'SingletonLock'))
    }
    writeFileSync(note, computer + hostname())
  } catch {
    // Nothing tells whose the lock is, so it stays.
  }
}

/** The browser that has taken the profile. It writes this down, and leaves it after a crash. */
function lockHolder(profile: string): { host: string; pid: number } | undefined {
  try {
    const [, host, pid] = /^(.*)-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))!
    return { host: host!, pid: Number(pid) }
  } catch {
    return undefined
  }
}

function isAlive(pid: number): boolean {
  try {
    return !readFileSync(`/proc/${pid}/stat`, 'utf8').includes(') Z ')
  } catch {
    return false
  }
}
