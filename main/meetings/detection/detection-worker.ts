import { join } from 'node:path'
import { bundledProgramsFolder } from '#native/audio/bundled-programs.ts'
import { app } from '#native/shell/app.ts'
import { forkUtilityProcess, type UtilityProcess } from '#native/utility-process/utility-process.ts'
import { logger } from '../../core/log/logger.ts'
import { isDetectionUpdate, type DetectionUpdate } from './detection-update.ts'

const MAX_WORKER_RESTARTS = 3
const BACKOFF_BASE_MS = 1000
/** A worker that has run for so long gets all its restarts back. */
const STABLE_WORKER_UPTIME_MS = 30_000
const WORKER_KILL_TIMEOUT_MS = 2000

const log = logger.child({ service: 'MeetingDetection' })

export interface DetectionWorkerListeners {
  onUpdate: (update: DetectionUpdate) => void
  /** The worker can't be kept running. */
  onGivenUp: () => void
}

/** Keeps the process running that watches the microphone, in the macOS edition. */
export class DetectionWorker {
  readonly #listeners: DetectionWorkerListeners
  #worker: UtilityProcess | undefined
  #restarts = 0
  #restartTimer: NodeJS.Timeout | undefined
  #updateCount = 0

  constructor(listeners: DetectionWorkerListeners) {
    this.#listeners = listeners
  }

  spawnWorker(): void {
    const workerPath = join(app.getPath('resources'), 'main', 'workers', 'meeting-detection-worker.js')
    const nativeModulePath = join(bundledProgramsFolder(), 'mic-process-monitor')
    log.info('Forking detection worker — workerPath=%s nativeModulePath=%s', workerPath, nativeModulePath)
    try {
      this.#follow(forkUtilityProcess(workerPath, [nativeModulePath], { serviceName: 'kiroa-meeting-detection' }))
    } catch (error) {
      log.error('Failed to fork meeting detection worker: %s', error)
      this.#listeners.onGivenUp()
    }
  }

  killWorker(): void {
    clearTimeout(this.#restartTimer)
    const worker = this.#worker
    // Whatever it still says or does is of no interest.
    this.#worker = undefined
    if (!worker) return
    worker.kill()
    const secondTry = setTimeout(() => worker.kill(), WORKER_KILL_TIMEOUT_MS)
    worker.once('exit', () => clearTimeout(secondTry))
  }

  #follow(worker: UtilityProcess): void {
    const startedAt = Date.now()
    this.#worker = worker
    worker.on('spawn', () => log.info('Meeting detection worker spawned (pid=%s)', worker.pid))
    worker.on('message', (message) => this.#worker === worker && this.#take(message))
    worker.on('exit', (code) => {
      log.warn('Meeting detection worker exited (code=%s)', code)
      if (this.#worker !== worker) return
      this.#worker = undefined
      if (Date.now() - startedAt >= STABLE_WORKER_UPTIME_MS) this.#restarts = 0
      this.#restart()
    })
  }

  #take(message: unknown): void {
    if (!isDetectionUpdate(message)) return log.warn('Ignoring malformed worker message: %j', message)
    this.#updateCount += 1
    if (this.#updateCount <= 3 || this.#updateCount % 6 === 0) {
      const bundleIds = message.processes.map(({ bundleId }) => bundleId).join(',') || '(none)'
      const { processes, isApiSupported } = message
      log.info(
        'Detection update #%d: processes=%d isApiSupported=%s bundleIds=%s',
        this.#updateCount,
        processes.length,
        isApiSupported,
        bundleIds
      )
    }
    this.#listeners.onUpdate(message)
  }

  #restart(): void {
    if (this.#restarts === MAX_WORKER_RESTARTS) {
      log.error('Meeting detection worker exceeded max restarts (%d) — giving up', MAX_WORKER_RESTARTS)
      return this.#listeners.onGivenUp()
    }
    this.#restarts += 1
    const delay = BACKOFF_BASE_MS * 2 ** (this.#restarts - 1)
    log.info('Restarting meeting detection worker in %dms (attempt %d/%d)', delay, this.#restarts, MAX_WORKER_RESTARTS)
    this.#restartTimer = setTimeout(() => this.spawnWorker(), delay)
  }
}
