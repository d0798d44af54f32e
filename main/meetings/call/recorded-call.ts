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
    return this.current?.isOver === true
  }

  #find(): Call | undefined {
    const known = this.current
    const isNear = ({ since }: Call) => Math.abs(since - this.#pressedAt) < LONGEST_WAY_TO_CALL_MS
    const isEligible = (call: Call) =>
      !call.isAway && call.leavingUntil <= Date.now() && (call.likelihood > LIKELIHOOD.unknown || call.hasLasted(SUSTAIN_MS))
    const others = this.calls.all.filter(isEligible).toSorted((a, b) => b.likelihood - a.likelihood || b.since - a.since)
    // What was short was no call, unless the user has pressed the button in it. Even then it may go on in another app.
    const wasNone =
      known?.isOver &&
      !known.hasLasted(isNear(known) ? SHORTEST_CALL_MS : SUSTAIN_MS) &&
      (known.since > this.#pressedAt || others.length > 0)
    if (!known || wasNone) return others[0]
    const isUnknown = known.likelihood === LIKELIHOOD.unknown
    if (isNear(known) && !isUnknown) return known
    // One that was on long before the press may be the last one, or a telephone in a browser's tab.
    const isBetter = (call: Call) => known.isOver || (call.likelihood > known.likelihood && call.hasLasted(SUSTAIN_MS))
    return others.find((call) => (isUnknown || isNear(call)) && isBetter(call)) ?? known
  }
}
