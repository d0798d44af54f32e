import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { becomeSingleInstance } from './single-instance.ts'

export type AppPath = 'home' | 'appData' | 'userData' | 'logs' | 'resources'

/** An event whose default outcome a listener can prevent. */
export class CancelableEvent {
  defaultPrevented = false
  preventDefault(): void {
    this.defaultPrevented = true
  }
}

export interface AppEvents {
  /** The user or the app asked to quit; preventing it keeps the app running until the next request. */
  'before-quit': [event: CancelableEvent]
  /** The app was started again; its command line is handed to this instance. */
  'second-instance': [argv: string[]]
  /** macOS hands a link of a registered scheme to the running app. */
  'open-url': [event: CancelableEvent, url: string]
  'window-focus': []
  'window-all-closed': []
  /** macOS: the app was reopened, for example from the dock. */
  activate: []
  /** The user came to one of the app's windows from another program. */
  'did-become-active': []
  /** Something went wrong that the shell could live with; for the log. */
  problem: [message: string, error?: unknown]
}

/** The application as the desktop sees it: its identity, its folders and its life from start to quit. */
export class DesktopApp extends EventEmitter<AppEvents> {
  /** True only for a build made for users, false for one run from its sources. */
  readonly isPackaged = process.env.BUILD_PACKAGED === 'true'
  /** The build script puts the version of package.json here. */
  readonly version = process.env.BUILD_VERSION ?? '0.0.0'
  name = 'Kiroa'
  readonly #lastTasks: (() => Promise<void>)[] = []
  #relaunchArguments: readonly string[] | undefined
  #isQuitting = false
  #isEnding = false
  readonly #paths = new Map<AppPath, string>()

  getPath(name: AppPath): string {
    return this.#paths.get(name) ?? this.#defaultPath(name)
  }

  /** Makes the folder where it is missing, closed to other users. */
  setPath(name: AppPath, path: string): void {
    mkdirSync(path, { recursive: true, mode: 0o700 })
    this.#paths.set(name, path)
  }

  /** Path of the app's picture. */
  get icon(): string {
    return join(this.getPath('resources'), 'pages', 'icon.svg')
  }

  /** Answers whether this process is the only one on the user-data folder; if not, the other one has been told of this start. */
  async requestSingleInstanceLock(): Promise<boolean> {
    const isFirst = await becomeSingleInstance(this.getPath('userData'), process.argv, (argv) => {
      if (this.#isQuitting) return false
      this.emit('second-instance', argv)
      return true
    })
    if (isFirst) void tellStarter({ isUp: true })
    return isFirst
  }

  /** Asks the app to quit. A listener of `before-quit` can hold this up; then nothing happens until the next request. */
  quit(): void {
    this.#beginToQuit()
    const event = new CancelableEvent()
    this.emit('before-quit', event)
    if (!event.defaultPrevented) void this.#end(0)
  }

  /** Ends the app without asking anybody. */
  exit(code: number): void {
    void this.#end(code)
  }

  /** Starts the app again once this process has ended. */
  relaunch(args: readonly string[]): void {
    this.#relaunchArguments = args
  }

  /** Takes the terminal's and the system's request to end as a request to quit; a second one is not kept waiting. */
  quitOnSignals(): void {
    let isAsked = false
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
      process.on(signal, () => {
        if (isAsked) this.exit(1)
        else this.quit()
        isAsked = true
      })
    }
  }

  /** Something that has to end before the process does. */
  beforeExit(task: () => Promise<void>): void {
    this.#lastTasks.push(task)
  }

  /** Ends what the app has started outside its own process. */
  async release(): Promise<void> {
    await Promise.allSettled(this.#lastTasks.map((task) => task()))
  }

  #beginToQuit(): void {
    this.#isQuitting = true
    void tellStarter({ isUp: false })
  }

  async #end(code: number): Promise<void> {
    if (this.#isEnding) return
    this.#isEnding = true
    this.#beginToQuit()
    await this.release()
    if (this.#relaunchArguments) await startAgain(this.#relaunchArguments)
    process.exit(code)
  }

  #defaultPath(name: AppPath): string {
    switch (name) {
      case 'home':
        return homedir()
      case 'appData':
        if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
        if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming')
        return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
      case 'userData':
        return join(this.getPath('appData'), this.name)
      case 'logs':
        return join(this.getPath('userData'), 'logs')
      case 'resources':
        return join(import.meta.dirname, '..')
    }
  }
}

/** Where a script keeps a backend and a display for the app, that has to do this itself: they would end with this process. */
async function startAgain(args: readonly string[]): Promise<void> {
  if (process.connected) await tellStarter({ relaunch: args })
  else spawn(process.execPath, args, { detached: true, stdio: 'ignore' }).unref()
}

/** Settles once the script that started the app has the message, or is gone. */
async function tellStarter(message: { isUp: boolean } | { relaunch: readonly string[] }): Promise<void> {
  if (process.connected) await new Promise((resolve) => process.send!(message, resolve))
}

export const app = new DesktopApp()
