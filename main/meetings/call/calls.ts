import { EventEmitter } from 'node:events'
import { noteWindowsCaptureApps } from '../../capture/followed-app.ts'
import { detach } from '../../core/detach.ts'
import { permissions } from '../../core/permissions/permissions.ts'
import { normalizeBundleId } from '../apps/macos-meeting-apps.ts'
import type { DetectionUpdate } from '../detection/detection-update.ts'
import { meetingDetectionService } from '../detection/meeting-detection-service.ts'
import { Call, LIKELIHOOD, SHORTEST_CALL_MS } from './call.ts'

/** Who is seen at the microphone first has taken it since the last look, or since this, if nobody has looked for long. */
const LONGEST_LOOK_INTERVAL_MS = 5000
/** What has been on beside a call for longer is not the next one, but a telephone in a browser's tab, or something shared. */
const LONGEST_OVERLAP_MS = 2 * 60_000

type MeetingDetection = Pick<typeof meetingDetectionService, 'on' | 'off' | 'start' | 'stop'>

/** Knows which calls are on. Another app at the microphone is another call, perhaps that of the next customer, or none. */
export class Calls extends EventEmitter<{ update: [update: DetectionUpdate] }> {
  /** The earliest first. */
  all: readonly Call[] = []
  readonly #detection: MeetingDetection
  readonly #hasMicrophone: () => Promise<boolean>
  #lookedAt = 0

  constructor(detection: MeetingDetection, hasMicrophone: () => Promise<boolean>) {
    super()
    this.#detection = detection
    this.#hasMicrophone = hasMicrophone
  }

  /** The call that the user is in. The others may be the next ones, or a telephone in a browser's tab that waits all day. */
  get current(): Call | undefined {
    const hasMadeWay = (call: Call) => call.hasLetGo && this.hasNext(call)
    const calls = this.all.filter((call) => call.likelihood > LIKELIHOOD.unknown && !hasMadeWay(call))
    const isMoreLikely = (call: Call) => call.likelihood > calls[0]!.likelihood && call.hasLasted(SHORTEST_CALL_MS)
    return calls.findLast(({ isRecorded }) => isRecorded) ?? calls.find(isMoreLikely) ?? calls[0]
  }

  /** Whether the user has gone on to another call, as far as one can see. */
  hasNext({ since }: Call): boolean {
    return this.all.some((call) => call.since > since && !call.isAway && !call.hasLasted(LONGEST_OVERLAP_MS) && call.isLikelyCustomer)
  }

  /** Calls back at each look, until the answered function is called. What may end with a call hears of it before who offers the next. */
  follow(listener: (update: DetectionUpdate) => void, { isLast = false } = {}): () => void {
    if (this.listenerCount('update') === 0) {
      this.#lookedAt = Date.now()
      this.#detection.on('update', this.#noteUpdate)
    }
    this.#detection.start()
    if (isLast) this.on('update', listener)
    else this.prependListener('update', listener)
    return () => {
      this.off('update', listener)
      if (this.listenerCount('update') === 0) this.#detection.off('update', this.#noteUpdate)
      this.#detection.stop()
    }
  }

  readonly #noteUpdate = (update: DetectionUpdate): void => {
    const { pollAt, processes, otherProcesses = [], isApiSupported } = update
    if (!isApiSupported) return
    const since = Math.max(this.#lookedAt, pollAt - LONGEST_LOOK_INTERVAL_MS)
    for (const process of [...processes, ...otherProcesses]) {
      const isKnown = this.all.some(({ app }) => app === normalizeBundleId(process.bundleId))
      if (!isKnown) this.all = [...this.all, new Call(process, processes.includes(process), since)]
    }
    this.#lookedAt = pollAt
    const away = this.all.filter((call) => call.noteUpdate(update))
    if (away.length === 0) this.#tell(update)
    else detach(this.#judge(away, update), 'see whether a call has ended')
  }

  async #judge(away: Call[], update: DetectionUpdate): Promise<void> {
    const hasMicrophone = await this.#hasMicrophone()
    for (const call of away) call.noteMicrophone(hasMicrophone)
    this.all = this.all.filter(({ isOver }) => !isOver)
    this.#tell(update)
  }

  #tell(update: DetectionUpdate): void {
    // Who records them says so at each look.
    for (const call of this.all) call.isRecorded = false
    this.emit('update', update)
    noteWindowsCaptureApps(this.current ? [this.current.identity] : [])
  }
}

export const calls = new Calls(meetingDetectionService, () => permissions.arePermissionsGranted(['microphone']))
