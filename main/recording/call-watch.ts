import { isBrowserBundleId, isHelperBundleId, isMeetingBundleId } from '../meetings/apps/macos-meeting-apps.ts'
import type { DetectionUpdate } from '../meetings/detection/detection-update.ts'
import { log } from './recording-log.ts'

const DETECTION_GRACE_MS = 3000
const DETECTION_GRACE_UNCORROBORATED_MS = 5000
/** So long an app has to hold the microphone before it counts for the whole recording. */
const UNKNOWN_HOST_SUSTAIN_MS = 60_000
/** Without a microphone no call can be seen. Whoever plugs one in later than this may be in the next. */
export const LONGEST_REPAIR_MS = 2 * 60_000
/** What was seen longer ago says nothing: detection may have broken off. */
const SIGHTING_LIFETIME_MS = 30_000

/**
 * Watches who holds the microphone during a meeting, and notices when the app that hosted the call has let go of it. Usually that is
 * a meeting app or a browser; without one it is whatever has held the microphone for a minute. A meeting whose recording breaks off and
 * goes on keeps it.
 */
export class CallWatch {
  /** When the meeting's calendar event ends, in milliseconds since the epoch, once that is known. */
  scheduledEndAt = Infinity
  /** The hosts of the call when there were any last, and when that was. */
  #lastSeenMeetingProcesses: DetectionUpdate['processes'] = []
  #lastPresentPollAt = 0
  /** The time since the hosts are gone, and whether every poll since then has proved that the call is over. */
  #detectionWindowAnchorPollAt: number | undefined
  #detectionAbsenceCorroborated = false
  #allowlistedSince: number | undefined
  #sawAllowlistedMeeting = false
  /** The other apps at the microphone, each with the time since when it has held it. */
  #unknownHolderSince = new Map<string, number>()
  readonly #unknownCallHosts = new Set<string>()
  /** No app can hold a microphone that is unplugged. When it is back, they need a moment to take it again. */
  #microphoneMissingSince: number | undefined
  /** The call's hosts let go of a microphone that was there, so that it makes no difference when it is unplugged afterwards. */
  #hasHungUp = false

  /** Whether the hosts of the call have let go of the microphone, if only for a moment. */
  get isAway(): boolean {
    return this.#detectionWindowAnchorPollAt !== undefined
  }

  /** Whether a meeting app holds the call. A browser proves nothing, since it outlives the calls in its tabs. */
  isCallLive(): boolean {
    if (this.isAway || Date.now() - this.#lastPresentPollAt > SIGHTING_LIFETIME_MS) return false
    return this.#lastSeenMeetingProcesses.some(({ bundleId }) => isMeetingBundleId(bundleId) && !isBrowserBundleId(bundleId))
  }

  /** The hosts have just let go, and there is a microphone. */
  noteHangUp(): void {
    this.#hasHungUp = this.isAway && this.#microphoneMissingSince === undefined
  }

  /** Answers whether that explains the absence of the hosts, for now. */
  noteMicrophone(isThere: boolean): boolean {
    if (this.#hasHungUp) return false
    const missingSince = this.#microphoneMissingSince ?? (isThere ? undefined : Date.now())
    this.#microphoneMissingSince = isThere ? undefined : missingSince
    const explainsAbsence = missingSince !== undefined && Date.now() - missingSince < LONGEST_REPAIR_MS
    if (explainsAbsence && this.isAway) this.#detectionWindowAnchorPollAt = Infinity
    return explainsAbsence
  }

  /** Answers whether the call is over, as far as the holders of the microphone can tell. */
  noteUpdate(update: DetectionUpdate): boolean {
    if (!update.isApiSupported) return false
    const hosts = this.#callHostsIn(update)
    if (hosts.length > 0) {
      this.#lastSeenMeetingProcesses = hosts
      this.#lastPresentPollAt = update.pollAt
      this.#detectionWindowAnchorPollAt = undefined
      this.#microphoneMissingSince = undefined
      this.#hasHungUp = false
      return false
    }
    return this.#lastSeenMeetingProcesses.length > 0 && this.#isAbsentForLong(update)
  }

  /** A single poll without hosts decides nothing: the next one may find them again. */
  #isAbsentForLong(update: DetectionUpdate): boolean {
    const { pollAt } = update
    const isProven = this.#hasEndOfCallSignal(update)
    if (this.#detectionWindowAnchorPollAt === undefined) {
      // After a sleep of the computer the apps need a moment to take the microphone again.
      const hasSlept = pollAt - this.#lastPresentPollAt > SIGHTING_LIFETIME_MS
      this.#detectionWindowAnchorPollAt = hasSlept ? pollAt : this.#lastPresentPollAt
      this.#detectionAbsenceCorroborated = isProven
      return false
    }
    this.#detectionAbsenceCorroborated &&= isProven
    // The clock may have gone back, or the hosts could not be there until now.
    this.#detectionWindowAnchorPollAt = Math.min(this.#detectionWindowAnchorPollAt, pollAt)
    const absentFor = pollAt - this.#detectionWindowAnchorPollAt
    const grace = this.#detectionAbsenceCorroborated ? DETECTION_GRACE_MS : DETECTION_GRACE_UNCORROBORATED_MS
    if (absentFor < grace) return false
    const message = 'Meeting bundle absent for %dms (grace=%dms, endOfCallSignal=%s) — triggering auto-stop'
    log.info(message, absentFor, grace, this.#detectionAbsenceCorroborated)
    return true
  }

  #callHostsIn({ pollAt, processes, otherProcesses = [] }: DetectionUpdate): DetectionUpdate['processes'] {
    this.#allowlistedSince = processes.length > 0 ? (this.#allowlistedSince ?? pollAt) : undefined
    if (this.#allowlistedSince !== undefined && pollAt - this.#allowlistedSince >= UNKNOWN_HOST_SUSTAIN_MS)
      this.#sawAllowlistedMeeting = true

    this.#unknownHolderSince = new Map(otherProcesses.map(({ bundleId }) => [bundleId, this.#unknownHolderSince.get(bundleId) ?? pollAt]))
    for (const [bundleId, since] of this.#unknownHolderSince) {
      if (pollAt - since < UNKNOWN_HOST_SUSTAIN_MS || this.#unknownCallHosts.has(bundleId)) continue
      log.info('Treating %s as the call host after %dms on the mic', bundleId, pollAt - since)
      this.#unknownCallHosts.add(bundleId)
    }
    if (this.#sawAllowlistedMeeting || processes.length > 0) return processes
    return otherProcesses.filter(({ bundleId }) => this.#unknownCallHosts.has(bundleId))
  }

  /** Whether it is sure that the hosts have not just lost the microphone for a moment, as they do when another device is chosen. */
  #hasEndOfCallSignal({ activeInputCount }: DetectionUpdate): boolean {
    // Nobody at the microphone at all looks the same when the system's sound service has stalled.
    if (activeInputCount === 0) return false
    return this.#lastSeenMeetingProcesses.every(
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
