import { execFileSync } from 'node:child_process'
import type { MicrophoneMonitor } from '#native/audio/microphone-monitor.ts'
import { isMeetingBundleId } from '../apps/macos-meeting-apps.ts'
import type { DetectionUpdate } from './detection-update.ts'

/** Sorts the processes that hold a microphone into meeting apps, others and the app's own. Runs in the detection worker. */
export class MicrophoneWatch {
  readonly #monitor: MicrophoneMonitor
  readonly #mainProcess: number
  readonly #parentOf: (pid: number) => number
  /** Whether a process is the app's own, as long as it holds a microphone. */
  readonly #known = new Map<number, boolean>()

  constructor(monitor: MicrophoneMonitor, mainProcess = process.ppid, parentOf = readParent) {
    this.#monitor = monitor
    this.#mainProcess = mainProcess
    this.#parentOf = parentOf
  }

  poll(): DetectionUpdate {
    const all = this.#monitor.getActiveInputProcesses()
    for (const pid of this.#known.keys()) if (!all.some((one) => one.pid === pid)) this.#known.delete(pid)
    const processes = all.filter(({ bundleId }) => isMeetingBundleId(bundleId))
    return {
      pollAt: Date.now(),
      processes,
      otherProcesses: all.filter((one) => !processes.includes(one) && !this.#isOwn(one.pid)),
      activeInputCount: all.length,
      isApiSupported: this.#monitor.isSupported
    }
  }

  #isOwn(pid: number): boolean {
    if (pid === this.#mainProcess || pid === process.pid) return true
    let isOwn = this.#known.get(pid)
    if (isOwn === undefined) {
      try {
        isOwn = this.#parentOf(pid) === this.#mainProcess
      } catch {
        // The process has probably just ended. If not, the next poll asks again.
        return true
      }
      this.#known.set(pid, isOwn)
    }
    return isOwn
  }
}

function readParent(pid: number): number {
  return Number.parseInt(execFileSync('ps', ['-o', 'ppid=', '-p', String(pid)], { encoding: 'utf8' }), 10)
}
