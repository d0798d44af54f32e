import { logger } from '../../core/log/logger.ts'
import { isBrowserBundleId, isChatBundleId, isMeetingBundleId, normalizeBundleId } from '../apps/macos-meeting-apps.ts'
import type { DetectedProcess, DetectionUpdate } from '../detection/detection-update.ts'

const DETECTION_GRACE_MS = 3000
const DETECTION_GRACE_UNCORROBORATED_MS = 5000
/** Without a microphone no call can be seen. Whoever plugs one in later than this may be in the next. */
export const LONGEST_REPAIR_MS = 2 * 60_000
/** What was seen longer ago says nothing: detection may have broken off. */
const SIGHTING_LIFETIME_MS = 30_000
/** Polls come at least every five seconds, unless the computer sleeps. */
const LONGEST_POLL_GAP_MS = 10_000

const log = logger.child({ service: 'Recording' })

/** Who uses the microphone for a shorter time may only record a message. */
export const SHORTEST_CALL_MS = 10_000

/** How likely a call is what an app does at the microphone. A browser does much else there, and nobody knows an app that is on no list. */
export const LIKELIHOOD = { unknown: 0, browser: 1, meetingApp: 2 }

/** The time without a call's app at the microphone. */
interface Absence {
  since: number
  /** Zero at the first poll that missed the app: the next one may find it again. */
  lasted: number
  /** Whether every poll since then has proved that the call is over. */
  isProven: boolean
}

/** One app's use of the microphone, until it has let go of it for good. Helpers count as their app. */
export class Call {
  readonly app: string
  readonly likelihood: number
  /** Colleagues talk there, and send voice messages. */
  readonly isChat: boolean
  readonly since: number
  /** Somebody records it. */
  isRecorded = false
  isOver = false
  /** Its processes when there were any last, and when that was. */
  #hosts: DetectedProcess[] = []
  #lastPresentPollAt: number
  #absence: Absence | undefined
  /** No app can hold a microphone that is unplugged. When it is back, they need a moment to take it again. */
  #microphoneMissingSince: number | undefined
  /** The app let go of a microphone that was there, so that it makes no difference when it is unplugged afterwards. */
  #hasHungUp = false

  constructor({ bundleId }: DetectedProcess, isOnList: boolean, since: number) {
    this.app = normalizeBundleId(bundleId)
    const isMeetingApp = isMeetingBundleId(bundleId) && !isBrowserBundleId(bundleId)
    this.likelihood = isMeetingApp ? LIKELIHOOD.meetingApp : isOnList ? LIKELIHOOD.browser : LIKELIHOOD.unknown
    this.isChat = isChatBundleId(bundleId)
    this.since = this.#lastPresentPollAt = since
  }

  /** The name of its program, where the system tells that. */
  get identity(): string {
    return this.#hosts[0]!.deviceName
  }

  /** Whether it is neither a talk with colleagues nor in an app on no list, which may only record. */
  get isLikelyCustomer(): boolean {
    return !this.isChat && this.likelihood > LIKELIHOOD.unknown
  }

  /** Whether its app has let go of the microphone, if only for a moment. */
  get isAway(): boolean {
    return this.#absence !== undefined
  }

  /** The same, and not only at a single poll. */
  get hasLetGo(): boolean {
    return this.#absence !== undefined && this.#absence.lasted > 0
  }

  /** Whether a meeting app holds it now. A browser proves nothing, since it outlives the calls in its tabs. */
  get isLive(): boolean {
    return this.likelihood === LIKELIHOOD.meetingApp && !this.isAway && Date.now() - this.#lastPresentPollAt <= SIGHTING_LIFETIME_MS
  }

  /** When its app was last at the microphone. */
  get seenAt(): number {
    return this.#lastPresentPollAt
  }

  hasLasted(ms: number): boolean {
    return this.#lastPresentPollAt - this.since >= ms
  }

  /** Answers whether its app is away, and it depends on the microphone what that means. */
  noteUpdate(update: DetectionUpdate): boolean {
    const hosts = [...update.processes, ...(update.otherProcesses ?? [])].filter(({ bundleId }) => normalizeBundleId(bundleId) === this.app)
    if (hosts.length === 0) return this.#noteAbsence(update)
    this.#hosts = hosts
    this.#lastPresentPollAt = update.pollAt
    this.#absence = this.#microphoneMissingSince = undefined
    this.#hasHungUp = false
    return false
  }

  /** After a long absence the call is over, unless there was no microphone. */
  noteMicrophone(isThere: boolean): void {
    const missingSince = this.#microphoneMissingSince ?? (isThere ? undefined : Date.now())
    this.#microphoneMissingSince = isThere ? undefined : missingSince
    if (!this.#absence) return
    this.#hasHungUp ||= missingSince === undefined || Date.now() - missingSince >= LONGEST_REPAIR_MS
    if (!this.#isAbsentForLong) return
    if (this.#hasHungUp) this.isOver = true
    else this.#absence.since = Date.now()
  }

  /** A recording ends with it. */
  logAutoStop(): void {
    const { lasted, isProven } = this.#absence!
    log.info('Meeting bundle absent for %dms (grace=%dms, endOfCallSignal=%s) — triggering auto-stop', lasted, this.#grace, isProven)
  }

  get #grace(): number {
    return this.#absence?.isProven ? DETECTION_GRACE_MS : DETECTION_GRACE_UNCORROBORATED_MS
  }

  /** Unless it is recorded, it makes way for the next as soon as a second poll misses it. */
  get #isAbsentForLong(): boolean {
    return this.hasLetGo && (!this.isRecorded || this.#absence!.lasted >= this.#grace)
  }

  #noteAbsence(update: DetectionUpdate): boolean {
    const { pollAt } = update
    const known = this.#absence
    // After a sleep of the computer the app needs a moment to take the microphone again.
    const hasSlept = pollAt - this.#lastPresentPollAt > LONGEST_POLL_GAP_MS
    // The clock may have gone back.
    const since = Math.min(known?.since ?? (hasSlept ? pollAt : this.#lastPresentPollAt), pollAt)
    const isProven = known?.isProven !== false && this.#hasEndOfCallSignal(update)
    this.#absence = { since, lasted: known ? pollAt - since : 0, isProven }
    return !known || this.#isAbsentForLong
  }

  /** Whether it is sure that the app has not just lost the microphone for a moment, as it does when another device is chosen. */
  #hasEndOfCallSignal({ activeInputCount }: DetectionUpdate): boolean {
    // Nobody at the microphone at all looks the same when the system's sound service has stalled.
    if (activeInputCount === 0 || this.likelihood < LIKELIHOOD.meetingApp) return false
    // A helper can be started anew.
    return this.#hosts.every(({ bundleId, pid }) => bundleId === this.app && pid > 0 && !isProcessAlive(pid))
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
