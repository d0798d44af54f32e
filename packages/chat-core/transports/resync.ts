import {
  countQuestions,
  endsWithAssistantRow,
  REQUEST_COMPLETED_RESYNC_REASON,
  resyncReplayExpected,
  stripInFlightAssistant,
  type BackendChatMessage,
  type UIMessage
} from '../model/index.ts'
import type { ChatTransportLogger } from '../room/room-log.ts'
import type { Turn } from '../turns/turn.ts'

const RESYNC_STORM_WINDOW_MS = 60_000
const RESYNC_STORM_THRESHOLD = 3

/** The reason of a resync that begins because the room has said that nothing streams any more. */
export const STREAM_ENDED = 'stream_ended'

/** The room is sending another stream than the one that the turn has read from. */
export const STREAM_MISMATCH = 'stream_mismatch'

/** What becomes of a turn once the room and the history have been asked. */
export type ResyncOutcome =
  /** The request never arrived, and goes out again. */
  | 'resend'
  /** The reply is running; the room sends it again. */
  | 'await-replay'
  /** The reply stands in the history. */
  | 'complete'
  /** The turn is over or there is none, and another reply is running. */
  | 'follow'
  /** The run has died without an answer. */
  | 'lost'

interface ResyncFacts {
  reason: string
  /** Undefined where the room could not be asked. */
  isStreaming: boolean | undefined
  rows: BackendChatMessage[]
  turn: Turn | undefined
  isRequestOwed: boolean
}

export function decideResync({ reason, isStreaming, rows, turn, isRequestOwed }: ResyncFacts): ResyncOutcome {
  if (!turn) return (isStreaming ?? resyncReplayExpected(reason)) ? 'follow' : 'complete'
  if (isRequestOwed) return 'resend'
  if (reason === REQUEST_COMPLETED_RESYNC_REASON) return 'complete'
  // While a reply runs, an assistant row at the end of the history is only its first half. Not knowing must not end a turn either.
  if (isStreaming !== false) return reason === STREAM_MISMATCH && turn.given ? 'follow' : 'await-replay'
  if (endsWithAssistantRow(rows)) return 'complete'
  return reason === STREAM_ENDED ? 'lost' : 'await-replay'
}

/** The rows that may replace what is on screen, and the messages that must stay there because the turn goes on. */
export function keepTurnOnScreen(
  turn: Turn,
  rows: BackendChatMessage[],
  onScreen: UIMessage[]
): { rows: readonly BackendChatMessage[]; kept: UIMessage[] } {
  const last = onScreen.at(-1)
  if (last?.role === 'assistant' && (turn.given || turn.isContinuation)) return { rows: stripInFlightAssistant(rows), kept: [last] }
  return { rows, kept: last?.role === 'user' && countQuestions(rows) < countQuestions(onScreen) ? [last] : [] }
}

/** Counts resyncs, so that a room which answers each dial by asking for one is not served for ever. */
export class ResyncStorm {
  #resyncTimestamps: number[] = []

  note(reason: string, log: ChatTransportLogger): void {
    const now = Date.now()
    this.#resyncTimestamps = [...this.#resyncTimestamps.filter((time) => now - time <= RESYNC_STORM_WINDOW_MS), now]
    const count = this.#resyncTimestamps.length
    if (count === RESYNC_STORM_THRESHOLD) log.error('Resync storm detected', { reason, count, windowMs: RESYNC_STORM_WINDOW_MS })
  }

  get forbidsDialling(): boolean {
    return this.#resyncTimestamps.length > RESYNC_STORM_THRESHOLD
  }

  clear(): void {
    this.#resyncTimestamps = []
  }
}
