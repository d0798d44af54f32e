import { type Call, LIKELIHOOD, SHORTEST_CALL_MS, SUSTAIN_MS } from './call.ts'
import type { Calls } from './calls.ts'

/** A recording and a call that begin further apart may be two things. */
export const LONGEST_WAY_TO_CALL_MS = 5 * 60_000

/** The call in which a recording is made, if there is one. A meeting whose recording breaks off and goes on keeps it. */
export class RecordedCall {
  /** When the meeting's calendar event ends, in milliseconds since the epoch, once that is known. */
  scheduledEndAt = Infinity
  readonly calls: Calls
  readonly #pressedAt = Date.now()
  #call: Call | undefined

  constructor(calls: Calls) {
    this.calls = calls
  }

  get current(): Call | undefined {
    return this.#call
  }

  /** Answers whether it is over. */
  look(): boolean {
    const call = this.#find()
    if (call) call.isRecorded = true
    const wasCall = call && (call.since <= this.#pressedAt || call.hasLasted(SHORTEST_CALL_MS))
    this.#call = call?.isOver && !wasCall ? undefined : call
    return this.#call?.isOver === true
  }

  /** Nothing is recorded of it for now. */
  release(): void {
    if (this.#call) this.#call.isRecorded = false
  }

  /** The likeliest, and of several the one that began nearest to the press. */
  #find(): Call | undefined {
    const known = this.#call
    const distance = ({ since }: Call) => Math.abs(since - this.#pressedAt)
    const others = this.calls.all
      .filter(
        (call) => !call.isAway && call.leavingUntil <= Date.now() && (call.likelihood > LIKELIHOOD.other || call.hasLasted(SUSTAIN_MS))
      )
      .toSorted((a, b) => b.likelihood - a.likelihood || distance(a) - distance(b))
    if (!known) return others[0]
    // One that was on long before the press may be the last one, or a telephone in a browser's tab.
    const isOther = known.likelihood === LIKELIHOOD.other
    const isDoubtful = isOther || distance(known) >= LONGEST_WAY_TO_CALL_MS
    const isBetter = (call: Call) => {
      if (!isOther && distance(call) >= LONGEST_WAY_TO_CALL_MS) return false
      if (!isDoubtful && !known.canGoOnIn(call)) return false
      return known.isOver ? isDoubtful || !known.hasLasted(SUSTAIN_MS) : call.likelihood > known.likelihood && call.hasLasted(SUSTAIN_MS)
    }
    return others.find(isBetter) ?? known
  }
}
