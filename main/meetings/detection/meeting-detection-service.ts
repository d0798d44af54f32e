import { EventEmitter } from 'node:events'
import { hostPlatform } from '#native/host/host-platform.ts'
import { CapturePolling } from './capture-polling.ts'
import { DetectionWorker } from './detection-worker.ts'
import type { DetectionUpdate } from './detection-update.ts'

interface MeetingDetectionEvents {
  update: [update: DetectionUpdate]
  /** Detection can't run. It stays off until somebody starts it again. */
  unavailable: []
}

/**
 * Tells which meeting apps and browsers hold the microphone, as long as anybody wants to know: whoever calls `start` has to call
 * `stop` once, also after detection has become unavailable.
 */
export class MeetingDetectionService extends EventEmitter<MeetingDetectionEvents> {
  #users = 0
  /** As long as detection runs. */
  #stopDetection: (() => void) | undefined

  start(): void {
    this.#users += 1
    if (this.#stopDetection) return
    const onUpdate = (update: DetectionUpdate) => this.emit('update', update)
    if (hostPlatform() === 'darwin') {
      const worker = new DetectionWorker({ onUpdate, onGivenUp: () => this.#giveUp() })
      this.#stopDetection = () => worker.killWorker()
      worker.spawnWorker()
    } else {
      const polling = new CapturePolling(onUpdate)
      this.#stopDetection = () => polling.stop()
      polling.startWindowsPolling()
    }
  }

  stop(): void {
    this.#users = Math.max(0, this.#users - 1)
    if (this.#users > 0) return
    this.#stopDetection?.()
    this.#stopDetection = undefined
  }

  #giveUp(): void {
    this.#stopDetection = undefined
    this.emit('unavailable')
  }
}

export const meetingDetectionService = new MeetingDetectionService()
