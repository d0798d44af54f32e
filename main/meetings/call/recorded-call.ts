import { type Call, LIKELIHOOD } from './call.ts'
import type { Calls } from './calls.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND
/** A recording and a call that begin further apart may be two things. */
const LONGEST_WAY_TO_CALL_MS = 6 * MINUTE
/** Nobody answered, the line was bad, or somebody dictated or sent a voice message. */
const SHORTEST_RECORDED_CALL_MS = 30 * SECOND
/** A browser shows the lobby of a call that goes on in its own app, and lets go of the microphone then. */
const LONGEST_LOBBY_MS = 2 * MINUTE
/** So long it takes at most from a lobby, or a talk with colleagues, to the call itself. */
const LONGEST_HAND_OVER_MS = 45 * SECOND
/** The next customer is often called a minute after the last. */
const LONGEST_PAUSE_MS = 75 * SECOND
/** A call that has lasted so long is the recorded one, whatever a browser or colleagues do beside it. */
const LONGEST_DOUBT_MS = 10 * MINUTE

/**
 * The calls in which a recording is made: the one that begins nearest to the press on its button, before or after it, with what was on beside
 * it and what it only led to. A meeting whose recording breaks off and goes on keeps them.
 */
export class RecordedCall {
  /** When the meeting's calendar event ends, in milliseconds since the epoch, once that is known. */
  scheduledEndAt = Infinity
  readonly calls: Calls
  readonly #pressedAt = Date.now()
  /** Whoever begins notes in a call that is recorded already wants them of the next. */
  readonly #recordedBefore: ReadonlySet<Call>
  /** All that were on since the press, but for those that were over too soon to count. */
  #known: readonly Call[] = []

  constructor(calls: Calls) {
    this.calls = calls
    this.#recordedBefore = new Set(calls.all.filter(({ isRecorded }) => isRecorded))
  }

  /** The likeliest of them, if there is one. */
  get current(): Call | undefined {
    return this.#all.toSorted((a, b) => Number(a.isAway) - Number(b.isAway) || b.likelihood - a.likelihood || b.since - a.since)[0]
  }

  /** Whether this call is one of them, and cannot as well be the next customer's. */
  isSurelyIn(call: Call): boolean {
    const nearest = this.#nearest
    const isInDoubt = nearest && isLongEnough(nearest) && !this.#isOld(nearest) && this.#isFurther(call, nearest)
    return this.#all.includes(call) && (call === nearest || !isInDoubt)
  }

  /** Answers whether they are all over. */
  look(): boolean {
    const present = this.calls.all.filter(({ isAway }) => !isAway)
    this.#known = [...new Set([...this.#known, ...present])].filter((call) => !call.isOver || isLongEnough(call))
    const all = this.#all
    if (all.some(isLongEnough) && this.#areOver(all)) return true
    // What has just begun may be the next customer's.
    for (const call of all) if (call.since <= this.#pressedAt || isLongEnough(call)) call.isRecorded = true
    return false
  }

  /** The recording has broken off for want of it. */
  noteMicrophoneGone(): void {
    for (const call of this.#all) call.noteMicrophone(false)
  }

  get #all(): Call[] {
    const nearest = this.#nearest
    return nearest ? this.#known.filter((call) => call === nearest || this.#isBeside(nearest, call) || this.#leadsTo(nearest, call)) : []
  }

  /** Of the calls that are long enough, if there is one. Colleagues who call later don't change whose notes they are. */
  get #nearest(): Call | undefined {
    const isIntruder = (call: Call) => call.isChat && call.since > this.#pressedAt
    const doubtsAbout = (call: Call) => [!isLongEnough(call), isIntruder(call), this.#isOld(call)].map(Number).join('')
    const byDoubts = (a: Call, b: Call) => doubtsAbout(a).localeCompare(doubtsAbout(b))
    // All that were on when the app was started have begun then, as far as it knows.
    const byDistance = (a: Call, b: Call) => this.#distanceOf(a) - this.#distanceOf(b) || b.likelihood - a.likelihood
    return this.#known
      .filter((call) => call.since - this.#pressedAt < LONGEST_WAY_TO_CALL_MS || call.hasLasted(LONGEST_LOBBY_MS))
      .toSorted((a, b) => byDoubts(a, b) || byDistance(a, b))[0]
  }

  #isBeside(nearest: Call, call: Call): boolean {
    if (call.since > this.#pressedAt) return !this.#isFurther(call, nearest)
    if (call.likelihood === LIKELIHOOD.meetingApp && !call.isChat) return true
    // Whoever begins notes late in a browser's call may have a colleague ring meanwhile.
    const isShortCallLater = nearest.since > this.#pressedAt && !nearest.hasLasted(LONGEST_LOBBY_MS)
    // A telephone waits in a browser's tab all day.
    const isNearby = call.isChat || nearest.since - call.since < LONGEST_WAY_TO_CALL_MS
    // Notes that were begun in the last call can be of one in another tab. What begins long after the press is not what they are of.
    const isSoon = nearest.since - this.#pressedAt < LONGEST_HAND_OVER_MS
    const isTheCall = isSoon && nearest.isLikelyCustomer && nearest.hasLasted(LONGEST_DOUBT_MS) && !this.#recordedBefore.has(nearest)
    return isShortCallLater || (isNearby && !isTheCall)
  }

  /** Whether the nearest may only be a lobby, a talk with colleagues or the last customer's call before this one. */
  #leadsTo(nearest: Call, call: Call): boolean {
    const isLobby = !nearest.isChat && !this.#isOld(nearest)
    // In a browser the next call may have begun in another tab, and the microphone tells nothing of that.
    const restMs = nearest.seenAt - this.#pressedAt
    const isInNextTab = nearest.likelihood === LIKELIHOOD.browser && !this.#recordedBefore.has(nearest) && restMs > LONGEST_LOBBY_MS
    if (call.isChat || ((isLobby || isInNextTab) && call.likelihood < LIKELIHOOD.meetingApp)) return false
    const isSoon = call.since - Math.max(nearest.since, this.#pressedAt) < LONGEST_WAY_TO_CALL_MS
    const pause = this.#pauseAfter(nearest)
    return isSoon && pause > 0 && call.since > nearest.since && call.since - nearest.seenAt < pause
  }

  #areOver(all: Call[]): boolean {
    const [newest] = all.toSorted((a, b) => b.since - a.since)
    const [last] = all.toSorted((a, b) => b.seenAt - a.seenAt)
    // Nobody waits for an app that has let go while the next call is on.
    const isNextOn = this.calls.hasNext(newest!)
    if (!all.every((call) => call.isOver || (isNextOn && call.hasLetGo))) return false
    if (!isNextOn && Date.now() - last!.seenAt <= Math.min(...all.map((call) => this.#pauseAfter(call)))) return false
    last!.logAutoStop()
    return true
  }

  /** So long the call itself may take to begin, when this one may only lead to it. */
  #pauseAfter(call: Call): number {
    const restMs = call.seenAt - this.#pressedAt
    if (restMs >= LONGEST_WAY_TO_CALL_MS) return 0
    if (this.#isOld(call)) {
      // Nobody begins notes of a call that is as good as over.
      return restMs < MINUTE ? Infinity : LONGEST_PAUSE_MS
    }
    const isLobby = !call.hasLasted(LONGEST_LOBBY_MS) && (call.likelihood === LIKELIHOOD.browser || restMs < SHORTEST_RECORDED_CALL_MS)
    return call.isChat || isLobby ? LONGEST_HAND_OVER_MS : 0
  }

  /** Whether it may be the last customer's call, or a talk with colleagues, when notes are wanted of the next. */
  #isOld(call: Call): boolean {
    return this.#recordedBefore.has(call) || this.#pressedAt - call.since > (call.isChat ? MINUTE : LONGEST_WAY_TO_CALL_MS)
  }

  #isFurther(call: Call, nearest: Call): boolean {
    return this.#isOld(nearest) || this.#distanceOf(call) >= this.#distanceOf(nearest)
  }

  #distanceOf(call: Call): number {
    return Math.abs(call.since - this.#pressedAt)
  }
}

/** Nobody knows what an app does that is on no list. */
function isLongEnough(call: Call): boolean {
  return call.hasLasted(call.likelihood === LIKELIHOOD.unknown ? MINUTE : SHORTEST_RECORDED_CALL_MS)
}
