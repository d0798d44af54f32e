import { type Call, LIKELIHOOD, SHORTEST_CALL_MS } from './call.ts'
import type { Calls } from './calls.ts'

/** A recording and a call that begin further apart may be two things. */
export const LONGEST_WAY_TO_CALL_MS = 5 * 60_000
/** So long an app has to hold the microphone before it takes the place of one that is less likely to hold the call. */
const SUSTAIN_MS = 60_000

/** The call in which a recording is made, if there is one. A meeting whose recording breaks off and goes on keeps it. */
export class RecordedCall {
  /** When the meeting's calendar event ends, in milliseconds since the epoch, once that is known. */
  scheduledEndAt = Infinity
  current: Call | undefined
  readonly calls: Calls
  readonly #pressedAt = Date.now()

  constructor(calls: Calls) {
    this.calls = calls
  }

  /** Answers whether it is over. */
  look(): boolean {
    this.current = this.#find()
    if (this.current) this.current.isRecorded = true
    if (!this.current?.isOver) return false
    this.current.logAutoStop()
    return true
  }

  #find(): Call | undefined {
    const known = this.current
    const others = this.calls.all.filter(isCandidate).toSorted((a, b) => b.likelihood - a.likelihood || b.since - a.since)
    if (!known || this.#wasNone(known, others.length > 0)) return others[0]
    // It can be the last call, a telephone that waits in a browser's tab, or no call at all.
    const isDoubtful = known.likelihood === LIKELIHOOD.unknown || !this.#isNear(known)
    const isBetter = (call: Call) => known.isOver || (call.likelihood > known.likelihood && call.hasLasted(SUSTAIN_MS))
    return (isDoubtful && others.find((call) => this.#isNear(call) && isBetter(call))) || known
  }

  /** Whether it began around the press. */
  #isNear({ since }: Call): boolean {
    return Math.abs(since - this.#pressedAt) < LONGEST_WAY_TO_CALL_MS
  }

  /** What was short was no call, unless the user has pressed the button in it. Even then it may go on in another app. */
  #wasNone(call: Call, canGoOn: boolean): boolean {
    if (!call.isOver || call.hasLasted(this.#isNear(call) ? SHORTEST_CALL_MS : SUSTAIN_MS)) return false
    return canGoOn || call.since > this.#pressedAt
  }
}

/** Whether a recording may be of it. */
function isCandidate(call: Call): boolean {
  const isLikely = call.likelihood > LIKELIHOOD.unknown || call.hasLasted(SUSTAIN_MS)
  return isLikely && !call.isAway && call.leavingUntil <= Date.now()
}
