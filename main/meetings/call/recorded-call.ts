import { type Call, LIKELIHOOD } from './call.ts'
import type { Calls } from './calls.ts'

const MINUTE = 60_000
/** A recording and a call that begin further apart may be two things. */
export const LONGEST_WAY_TO_CALL_MS = 6 * MINUTE
/** A browser shows the lobby of a call that goes on in its own app, and lets go of the microphone then. */
const LONGEST_LOBBY_MS = 2 * MINUTE
const LONGEST_VOICE_MESSAGE_MS = MINUTE
/** So long it takes at most from a talk or a lobby to the call itself. */
const LONGEST_HAND_OVER_MS = 25_000
/** So long the last call may still be on after the press that was meant for the next, and the next may then keep its user waiting. */
const LONGEST_PAUSE_MS = MINUTE

/**
 * The calls in which a recording is made: those that are on at the press on its button, or else the first one after it. Any later one is the
 * next customer's, unless what was on before may only have led to it. A meeting whose recording breaks off and goes on keeps them.
 */
export class RecordedCall {
  /** When the meeting's calendar event ends, in milliseconds since the epoch, once that is known. */
  scheduledEndAt = Infinity
  readonly calls: Calls
  readonly #pressedAt = Date.now()
  /** The calls at the press that may be the last customer's, or a talk with colleagues, when notes are wanted of the next. */
  readonly #doubtful: ReadonlySet<Call>
  /** The earliest first. */
  #all: Call[] = []

  constructor(calls: Calls) {
    this.calls = calls
    const isOld = (call: Call) => call.hasLasted(call.isChat ? MINUTE : LONGEST_WAY_TO_CALL_MS)
    this.#doubtful = new Set(calls.all.filter((call) => call.isRecorded || call.isLeft || isOld(call)))
  }

  /** The likeliest of them, if there is one. */
  get current(): Call | undefined {
    return this.#all.toSorted((a, b) => Number(a.isAway) - Number(b.isAway) || b.likelihood - a.likelihood || b.since - a.since)[0]
  }

  /** Answers whether they are all over. */
  look(): boolean {
    this.#update()
    for (const call of this.#all) call.isRecorded = true
    const last = this.#all.at(-1)
    if (!last) return false
    // Nobody waits for an app that has let go while the next call is on. What has long been on beside it is none: it may be a telephone.
    const isNext = (call: Call) => call.since > last.since && !this.#all.includes(call) && !call.hasLasted(LONGEST_LOBBY_MS)
    const isNextOn = this.calls.all.some((call) => isNext(call) && !call.isAway && isCall(call))
    if (!this.#all.every((call) => call.isOver || (isNextOn && call.hasLetGo))) return false
    if (!isNextOn && Date.now() - last.seenAt <= this.#pauseAfter(last)) return false
    last.logAutoStop()
    return true
  }

  /** The recording has broken off for want of it. */
  noteMicrophoneGone(): void {
    for (const call of this.#all) call.noteMicrophone(false)
  }

  #update(): void {
    const found = this.calls.all.filter((call) => !this.#all.includes(call) && this.#isOfIt(call))
    const candidates = [...this.#all, ...found]
    // Whoever presses in a call that has just begun in an app means that, and not what has long been on in a browser.
    const isMeant = (call: Call) => call.since <= this.#pressedAt && call.likelihood === LIKELIHOOD.meetingApp && !this.#doubtful.has(call)
    const isMeantInApp = candidates.some(isMeant)
    const isOthers = (call: Call) => (isMeantInApp && call.likelihood < LIKELIHOOD.meetingApp) || (call.isOver && call.isLeft)
    const all = candidates.filter((call) => !(this.#doubtful.has(call) && isOthers(call))).toSorted((a, b) => a.since - b.since)
    // What was on before a real call doesn't count any more: a telephone waits in a browser's tab all day, and colleagues talk on.
    const lasting = all.findLastIndex((call) => !call.isChat && call.hasLasted(LONGEST_LOBBY_MS))
    this.#all = all.filter((call, index) => index >= lasting || isInMeetingApp(call))
  }

  #isOfIt(call: Call): boolean {
    const afterMs = call.since - this.#pressedAt
    if (call.isAway || !isCall(call)) return false
    if (afterMs <= 0) return true
    const isSoon = afterMs < LONGEST_WAY_TO_CALL_MS
    // In a room somebody may try out an app.
    if (this.#all.length === 0) return isSoon || call.hasLasted(LONGEST_VOICE_MESSAGE_MS)
    const isInApp = call.likelihood === LIKELIHOOD.meetingApp
    return this.#all.every((known) => {
      if (isLobby(known) && known.isAway && isInApp) return true
      return isSoon && (known.isChat || (!call.isChat && this.#doubtful.has(known)))
    })
  }

  /** So long the call itself may take to begin, when what was on until now only led to it. */
  #pauseAfter(last: Call): number {
    const wasLeft = (call: Call) => this.#doubtful.has(call) && call.seenAt - this.#pressedAt < LONGEST_PAUSE_MS
    if (!this.#all.every((call) => call.isChat || isLobby(call) || wasLeft(call))) return 0
    return wasLeft(last) ? LONGEST_PAUSE_MS : LONGEST_HAND_OVER_MS
  }
}

/** Anything short is a voice message in an app where people write to one another, or in an unknown one. */
function isCall(call: Call): boolean {
  return (!call.isChat && call.likelihood > LIKELIHOOD.unknown) || call.hasLasted(LONGEST_VOICE_MESSAGE_MS)
}

function isInMeetingApp(call: Call): boolean {
  return call.likelihood === LIKELIHOOD.meetingApp && !call.isChat
}

function isLobby(call: Call): boolean {
  return call.likelihood === LIKELIHOOD.browser && !call.hasLasted(LONGEST_LOBBY_MS)
}
