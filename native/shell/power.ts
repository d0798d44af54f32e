import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { createInterface } from 'node:readline'
import { app } from './app.ts'

export interface PowerEvents {
  /** The computer is about to sleep. */
  suspend: []
  /** The computer is awake again. */
  resume: []
  'lock-screen': []
  'unlock-screen': []
}

/** What the login manager of Linux says, as `gdbus` prints it. */
const SLEEP_SIGNAL = /\.Manager\.PrepareForSleep \((true|false),\)/
const LOCK_SIGNAL = /'LockedHint': <(true|false)>/

/** Tells when the computer sleeps and wakes, and when its screen is locked: on Linux with a login manager; elsewhere it never says anything. */
export class Power extends EventEmitter<PowerEvents> {
  #isListening = false

  override on<E extends keyof PowerEvents>(event: E, listener: () => void): this {
    if (!this.#isListening && process.platform === 'linux') this.#listen()
    return super.on(event, listener as never)
  }

  #listen(): void {
    this.#isListening = true
    const monitor = spawn('gdbus', ['monitor', '--system', '--dest', 'org.freedesktop.login1'], { stdio: ['ignore', 'pipe', 'ignore'] })
    // Without the tool there is nothing to hear.
    monitor.once('error', () => {})
    createInterface(monitor.stdout).on('line', (line) => {
      const isGoingToSleep = SLEEP_SIGNAL.exec(line)?.[1]
      if (isGoingToSleep) this.emit(isGoingToSleep === 'true' ? 'suspend' : 'resume')
      const isLocked = LOCK_SIGNAL.exec(line)?.[1]
      if (isLocked) this.emit(isLocked === 'true' ? 'lock-screen' : 'unlock-screen')
    })
    app.beforeExit(async () => void monitor.kill())
  }
}

export const power = new Power()
