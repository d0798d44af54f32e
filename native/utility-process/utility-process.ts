import { fork, type ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'

export interface UtilityProcessOptions {
  /** Variables that the process gets on top of this process's own. */
  env?: Record<string, string>
  /** The name that the process carries in the system's list of processes. */
  serviceName: string
}

export interface UtilityProcessEvents {
  spawn: []
  message: [message: unknown]
  /** The process has ended or could not be started. A process ended by a signal has no code. */
  exit: [code: number | null]
}

/** Runs a script in a process of its own. The script speaks through `parentPort` and ends with this process. */
export function forkUtilityProcess(scriptPath: string, args: readonly string[], options: UtilityProcessOptions): UtilityProcess {
  const child = fork(scriptPath, args, {
    env: { ...process.env, ...options.env },
    execArgv: [`--title=${options.serviceName}`],
    serialization: 'advanced',
    stdio: ['ignore', 'inherit', 'inherit', 'ipc']
  })
  return new UtilityProcess(child)
}

/** A script that runs beside this process: messages go both ways as structured values. */
export class UtilityProcess extends EventEmitter<UtilityProcessEvents> {
  readonly #child: ChildProcess

  constructor(child: ChildProcess) {
    super()
    this.#child = child
    child.on('spawn', () => this.emit('spawn'))
    child.on('message', (message) => this.emit('message', message))
    child.on('exit', (code) => this.emit('exit', code))
    // A process that never started reports this alone. Later errors, such as a signal that came too late, change nothing.
    child.on('error', () => {
      if (child.pid === undefined) this.emit('exit', null)
    })
  }

  get pid(): number | undefined {
    return this.#child.pid
  }

  /** Sends a value to the script. One that has ended misses it. */
  postMessage(message: NonNullable<unknown>): void {
    this.#child.send(message, () => undefined)
  }

  /** Asks the process to end; answers false when it is gone already. */
  kill(): boolean {
    return this.#child.kill()
  }
}
