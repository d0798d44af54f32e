import { isBrowserBundleId, isHelperBundleId, isMeetingBundleId } from '#shared/meetings/meeting-bundle-ids.ts'
import { logger } from '../core/log/logger.ts'
import type { DetectionUpdate } from './detection/detection-update.ts'

const log = logger.child({ service: 'Recording' })

const DETECTION_GRACE_MS = 3000
const DETECTION_GRACE_UNCORROBORATED_MS = 5000
/** So long an app has to hold the microphone before it counts for the whole recording. */
const SUSTAIN_MS = 60_000
/** What was seen longer ago says nothing: detection may have broken off. */
const SIGHTING_LIFETIME_MS = 30_000

/**
 * Watches who holds the microphone during a recording, and notices when the app that hosted the call has let go of it. Usually
 * that is a meeting app or a browser; without one it is whatever has held the microphone for a minute.
 */
export class CallWatch {
  readonly #onCallEnded: () => void
  /** The hosts of the call when there were any last, and when that was. */
  #hosts: DetectionUpdate['processes'] = []
  #hostsSeenAt = 0
  /** The time since the hosts are gone, and whether every poll since then has proved that the call is over. */
  #absence: { since: number; isProven: boolean } | undefined
  #meetingAppSince: number | undefined
  #hasMeetingApp = false
  /** The other apps at the microphone, each with the time since when it has held it. */
  #othersSince = new Map<string, number>()
  readonly #otherHosts = new Set<string>()

  constructor(onCallEnded: () => void) {
    this.#onCallEnded = onCallEnded
  }

  /** Whether a meeting app holds the call. A browser proves nothing, since it outlives the calls in its tabs. */
  isCallLive(): boolean {
    if (this.#absence || Date.now() - this.#hostsSeenAt > SIGHTING_LIFETIME_MS) return false
    return this.#hosts.some(({ bundleId }) => isMeetingBundleId(bundleId) && !isBrowserBundleId(bundleId))
  }

  noteUpdate(update: DetectionUpdate): void {
    if (!update.isApiSupported) return
    const hosts = this.#callHostsIn(update)
    if (hosts.length > 0) {
      this.#hosts = hosts
      this.#hostsSeenAt = update.pollAt
      this.#absence = undefined
    } else if (this.#hosts.length > 0) {
      this.#noteAbsence(update)
    }
  }

  /** A single poll without hosts decides nothing: the next one may find them again. */
  #noteAbsence(update: DetectionUpdate): void {
    const { pollAt } = update
    const isProven = this.#hasEndOfCallSignal(update)
    if (!this.#absence) {
      this.#absence = { since: this.#hostsSeenAt, isProven }
      return
    }
    this.#absence.isProven &&= isProven
    // The clock may have gone back.
    this.#absence.since = Math.min(this.#absence.since, pollAt)
    const absentFor = pollAt - this.#absence.since
    const grace = this.#absence.isProven ? DETECTION_GRACE_MS : DETECTION_GRACE_UNCORROBORATED_MS
    if (absentFor < grace) return
    const message = 'Meeting bundle absent for %dms (grace=%dms, endOfCallSignal=%s) — triggering auto-stop'
    log.info(message, absentFor, grace, this.#absence.isProven)
    this.#onCallEnded()
  }

  #callHostsIn({ pollAt, processes, otherProcesses = [] }: DetectionUpdate): DetectionUpdate['processes'] {
    this.#meetingAppSince = processes.length > 0 ? (this.#meetingAppSince ?? pollAt) : undefined
    if (this.#meetingAppSince !== undefined && pollAt - this.#meetingAppSince >= SUSTAIN_MS) this.#hasMeetingApp = true

    this.#othersSince = new Map(otherProcesses.map(({ bundleId }) => [bundleId, this.#othersSince.get(bundleId) ?? pollAt]))
    for (const [bundleId, since] of this.#othersSince) {
      if (pollAt - since < SUSTAIN_MS || this.#otherHosts.has(bundleId)) continue
      log.info('Treating %s as the call host after %dms on the mic', bundleId, pollAt - since)
      this.#otherHosts.add(bundleId)
    }
    if (this.#hasMeetingApp || processes.length > 0) return processes
    return otherProcesses.filter(({ bundleId }) => this.#otherHosts.has(bundleId))
  }

  /** Whether it is sure that the hosts have not just lost the microphone for a moment, as they do when another device is chosen. */
  #hasEndOfCallSignal({ activeInputCount }: DetectionUpdate): boolean {
    // Nobody at the microphone at all looks the same when the system's sound service has stalled.
    if (activeInputCount === 0) return false
    return this.#hosts.every(
      ({ bundleId, pid }) =>
        isMeetingBundleId(bundleId) && !isBrowserBundleId(bundleId) && !isHelperBundleId(bundleId) && pid > 0 && !isProcessAlive(pid)
    )
  }
}

function isProcessAlive(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH'
  }
}
