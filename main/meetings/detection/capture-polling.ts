import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import type { DetectionUpdate } from './detection-update.ts'
import { MicrophoneApps } from './microphone-apps.ts'
import { detectActiveCapture, type CaptureDetection } from './windows-capture.ts'

/** Customers follow one another within seconds. On Linux a look costs nothing as long as nothing has changed. */
const WINDOWS_POLL_INTERVAL_MS = process.platform === 'linux' ? 1000 : 5000

const log = logger.child({ service: 'MeetingDetection' })

/** Looks every few seconds who captures, in the Windows edition. */
export class CapturePolling {
  readonly #onUpdate: (update: DetectionUpdate) => void
  readonly #microphoneApps = new MicrophoneApps()
  #timer: NodeJS.Timeout | undefined
  #isPolling = false
  #lastFailure = ''
  #lastIdentities = ''

  constructor(onUpdate: (update: DetectionUpdate) => void) {
    this.#onUpdate = onUpdate
  }

  startWindowsPolling(): void {
    const poll = () => detach(this.#poll(), 'look who captures')
    this.#timer = setInterval(poll, WINDOWS_POLL_INTERVAL_MS)
    poll()
    log.info('Started Windows meeting-detection polling (capture-based, interval=%dms)', WINDOWS_POLL_INTERVAL_MS)
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
    this.#microphoneApps.stop()
  }

  async #poll(): Promise<void> {
    // A slow answer would otherwise undo a later one.
    if (this.#isPolling) return
    this.#isPolling = true
    const detection = await this.#detect()
    this.#isPolling = false
    if (detection && this.#timer) this.#report(detection)
  }

  /** Undefined when it is not known who captures: that is no reason to think that nobody does. */
  async #detect(): Promise<CaptureDetection | undefined> {
    try {
      const detection = await detectActiveCapture(() => this.#microphoneApps.read())
      this.#lastFailure = ''
      return detection
    } catch (error) {
      // A computer without sound would fill the log with it.
      if (String(error) !== this.#lastFailure) log.warn('Windows meeting detection failed: %s', error)
      this.#lastFailure = String(error)
      return undefined
    }
  }

  #report({ apps, activeCaptureCount }: CaptureDetection): void {
    const names = apps.map(({ identity }) => identity).join(',')
    if (names !== this.#lastIdentities) log.info('Windows meeting apps capturing: %s', names || '(none)')
    this.#lastIdentities = names
    this.#onUpdate({
      pollAt: Date.now(),
      processes: apps.map(({ bundleId, identity }) => ({ bundleId, pid: 0, deviceUID: '', deviceName: identity })),
      activeInputCount: activeCaptureCount,
      isApiSupported: true
    })
  }
}
