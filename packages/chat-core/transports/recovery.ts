import {
  countQuestions,
  endsWithAssistantRow,
  REQUEST_COMPLETED_RESYNC_REASON,
  resyncReplayExpected,
  stripInFlightAssistant,
  WSMessageType,
  type BackendChatMessage,
  type ChatRoomFrame
} from '../model/index.ts'
import { CONNECTION_LOST, createChatConnectionError } from '../room/connection-errors.ts'
import type { RoomConnection } from '../room/room-connection.ts'
import type { ChatTransportLogger, LogAttributes } from '../room/room-log.ts'
import type { StreamStatus } from '../room/room-status.ts'
import type { Turn } from '../turns/turn.ts'
import type { OwedRequests } from './owed-requests.ts'
import type { ROOM_TEXTS } from './room-texts.ts'
import type { HydrationSinks, RoomTransportOptions } from './transport-options.ts'

const SILENCE_CHECK_MS = 4000
const RESYNC_STORM_WINDOW_MS = 60_000
const RESYNC_STORM_THRESHOLD = 3

/** After these redials only a resync is left. */
const MAX_GAP_RECONNECTS_PER_STREAM = 3
const MAX_HEARTBEAT_REDIALS_PER_STREAM = 3

const BUDGETS = {
  gap_detected: {
    most: MAX_GAP_RECONNECTS_PER_STREAM,
    log: 'Gap reconnect budget exhausted, falling back to resync',
    reason: 'gap_reconnect_exhausted'
  },
  heartbeat_dead_peer: {
    most: MAX_HEARTBEAT_REDIALS_PER_STREAM,
    log: 'Heartbeat redial budget exhausted, falling back to resync',
    reason: 'heartbeat_redials_exhausted'
  }
}

/** The reason of a resync that begins because the room has said that nothing streams any more. */
const STREAM_ENDED = 'stream_ended'

/** The room is sending another stream than the one that the turn has read from. */
const STREAM_MISMATCH = 'stream_mismatch'

/** What becomes of a turn once the room and the history have been asked. */
type ResyncOutcome =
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

/** The transport whose turns are carried on. */
interface RecoveryOwner {
  party: 'chat' | 'agent'
  options: RoomTransportOptions
  texts: (typeof ROOM_TEXTS)['chat']
  log: ChatTransportLogger
  connection: RoomConnection
  owed: OwedRequests
  getTurn(): Turn | undefined
  describe(): LogAttributes
  /** A rejection means that nobody knows. */
  getRoomStatus(roomId: string): Promise<StreamStatus>
  /** Undefined where the owner was given no way to read it. */
  historyReader(roomId: string): (() => Promise<BackendChatMessage[]>) | undefined
  hydrate(rows: readonly BackendChatMessage[], sinks: HydrationSinks, options: { streamInFlight: boolean }): void
  /** The reply is whole. */
  complete(): void
  fail(error: Error): void
  /** Has the engine follow the reply that is running now. */
  resume(): void
}

/** Carries a turn across trouble: first by dialling again with the cursor, then by a resync from the stored history. */
export class Recovery {
  readonly #owner: RecoveryOwner
  /** Names the resync that is running. When its turn ends or another begins, it has no say any more. */
  #resync: symbol | undefined
  /** Counted so that a room which answers each dial by asking for a resync is not served for ever. */
  #resyncTimestamps: number[] = []

  constructor(owner: RecoveryOwner) {
    this.#owner = owner
  }

  /** Each request of the user's begins the count anew: what an earlier one needed is no circle. */
  forgetResyncs(): void {
    this.#resyncTimestamps = []
  }

  abandonResync(): void {
    this.#resync = undefined
  }

  /** Looks after a turn that begins. */
  watch(turn: Turn): void {
    this.abandonResync()
    const { options, party, owed } = this.#owner
    const timer = setInterval(() => {
      // An agent is followed before it answers, and over a decision the backend may take its time: until then nothing streams.
      const isRejoined = party === 'chat' && turn.provenance === 'resumed' && !owed.hasAnswers
      if (turn.stage === 'awaiting-replay' || (turn.stage === 'waiting' && isRejoined)) this.onSilence(turn)
    }, options.timing?.silenceCheckMs ?? SILENCE_CHECK_MS)
    turn.atEnd(() => clearInterval(timer))
  }

  /** A reply that ended while nobody listened sends nothing more, so the room is asked. */
  onSilence(turn: Turn): void {
    const { connection, getTurn, getRoomStatus } = this.#owner
    if (!connection.connectedRoomId || !connection.isOpen) return
    const { chunkCount } = turn.diagnostics
    const isStillSilent = () => getTurn() === turn && connection.isOpen && turn.diagnostics.chunkCount === chunkCount
    getRoomStatus(connection.connectedRoomId).then(
      (status) => status === 'not_streaming' && isStillSilent() && this.triggerResync(STREAM_ENDED),
      // The next check asks again.
      () => {}
    )
  }

  triggerReconnect(reason: keyof typeof BUDGETS): void {
    const { connection, log, describe } = this.#owner
    const { appliedStreamId, appliedSeq, redials } = connection.cursor
    const facts = { ...describe(), reason, appliedStreamId, appliedSeq }
    if (++redials[reason] > BUDGETS[reason].most) {
      log.error(BUDGETS[reason].log, { ...facts, gapReconnects: redials.gap_detected, heartbeatRedials: redials.heartbeat_dead_peer })
      return this.triggerResync(BUDGETS[reason].reason)
    }
    log.warn('Reconnect triggered', { ...facts, gapReconnects: redials.gap_detected })
    if (!connection.redial()) log.warn('Reconnect requested but no socket', { reason })
  }

  /** Deals with a frame that calls for a resync, and answers whether it was one. */
  takesFrame({ type, reason, stream_id: streamId }: ChatRoomFrame): boolean {
    const turn = this.#owner.getTurn()
    const given = turn?.stage === 'awaiting-replay' ? turn.given : undefined
    if (type === WSMessageType.RESYNC_REQUIRED) this.triggerResync(reason ?? 'unknown')
    else if (type === WSMessageType.ASSISTANT_DELTA && given && streamId && streamId !== given.streamId) this.triggerResync(STREAM_MISMATCH)
    else return false
    return true
  }

  triggerResync(reason: string): void {
    const { texts, log, fail } = this.#owner
    const resync = (this.#resync = Symbol(reason))
    const isCurrent = () => this.#resync === resync
    this.#runResync(reason, isCurrent).catch((error: unknown) => {
      if (!isCurrent()) return
      log.error(texts.log.resyncFailed, { reason, error: error instanceof Error ? error.message : error })
      fail(createChatConnectionError(CONNECTION_LOST))
    })
  }

  async #runResync(reason: string, isCurrent: () => boolean): Promise<void> {
    const { connection, options, owed, texts, log, ...owner } = this.#owner
    this.#noteResync(reason)
    log.warn(texts.log.resync, { ...owner.describe(), reason })
    connection.teardownSocket()
    const roomId = connection.connectedRoomId
    const readHistory = roomId && owner.historyReader(roomId)
    const sinks = options.hydrationSinks
    if (!readHistory || !sinks) {
      log.error(texts.log.resyncWithoutOptions)
      return owner.fail(createChatConnectionError(CONNECTION_LOST))
    }

    // The room is asked first: a reply that ends between the two requests is then whole in the history.
    const isCompleted = reason === REQUEST_COMPLETED_RESYNC_REASON
    const status = isCompleted || reason === STREAM_ENDED ? 'not_streaming' : await owner.getRoomStatus(roomId).catch(() => undefined)
    if (!isCurrent()) return
    const rows = await readHistory()
    if (!isCurrent()) return

    const isStreaming = status && status === 'streaming'
    if (isCompleted) owed.pendingUserMessage = undefined
    owed.confirmByHistory(rows)
    const outcome = this.#decide(reason, isStreaming, rows)
    this.#showHistory(outcome, isStreaming, rows, sinks)
    log.info('Resync hydrate applied', { reason, outcome, rowCount: rows.length, lastRole: rows.at(-1)?.role })
    if (outcome !== 'resend' && outcome !== 'await-replay') return this.#endTurn(outcome, roomId)

    if (this.#isStorm) throw new Error('Too many resyncs')
    if (outcome === 'await-replay') owner.getTurn()?.enter('awaiting-replay')
    await connection.connectWebSocket(roomId)
    if (outcome === 'resend') log.info('Resync completed; owed request re-sent', { reason })
    else log.warn(texts.log.resyncAwaitsReplay, { reason })
  }

  #noteResync(reason: string): void {
    const now = Date.now()
    this.#resyncTimestamps = [...this.#resyncTimestamps.filter((time) => now - time <= RESYNC_STORM_WINDOW_MS), now]
    const count = this.#resyncTimestamps.length
    if (count === RESYNC_STORM_THRESHOLD)
      this.#owner.log.error('Resync storm detected', { reason, count, windowMs: RESYNC_STORM_WINDOW_MS })
  }

  get #isStorm(): boolean {
    return this.#resyncTimestamps.length > RESYNC_STORM_THRESHOLD
  }

  /** `isStreaming` is undefined where the room could not be asked. */
  #decide(reason: string, isStreaming: boolean | undefined, rows: BackendChatMessage[]): ResyncOutcome {
    const turn = this.#owner.getTurn()
    if (!turn) return (isStreaming ?? resyncReplayExpected(reason)) ? 'follow' : 'complete'
    if (this.#owner.owed.hasRequest) return 'resend'
    if (reason === REQUEST_COMPLETED_RESYNC_REASON) return 'complete'
    // While a reply runs, an assistant row at the end of the history is only its first half. Not knowing must not end a turn either.
    if (isStreaming !== false) return reason === STREAM_MISMATCH && turn.given ? 'follow' : 'await-replay'
    if (endsWithAssistantRow(rows)) return 'complete'
    return reason === STREAM_ENDED ? 'lost' : 'await-replay'
  }

  #showHistory(outcome: ResyncOutcome, isStreaming: boolean | undefined, rows: BackendChatMessage[], sinks: HydrationSinks): void {
    const { getTurn, hydrate, options } = this.#owner
    const turn = getTurn()
    if (!turn || outcome === 'complete' || outcome === 'follow') return hydrate(rows, sinks, { streamInFlight: outcome === 'follow' })
    // The turn goes on, so its last message stays on screen.
    const onScreen = options.getMessages()
    const last = onScreen.at(-1)
    const isReply = last?.role === 'assistant' && (turn.given !== undefined || turn.isContinuation)
    const isNewQuestion = last?.role === 'user' && countQuestions(rows) < countQuestions(onScreen)
    const kept = isReply || isNewQuestion ? [last] : []
    const setMessages: HydrationSinks['setMessages'] = (messages, inFlight) => sinks.setMessages([...messages, ...kept], inFlight)
    const streamInFlight = kept.length === 0 && isStreaming !== false
    hydrate(isReply ? stripInFlightAssistant(rows) : rows, { ...sinks, setMessages }, { streamInFlight })
  }

  #endTurn(outcome: 'complete' | 'follow' | 'lost', roomId: string): void {
    const { party, texts, log, connection, ...owner } = this.#owner
    if (outcome === 'lost') return owner.fail(createChatConnectionError(CONNECTION_LOST))
    if (owner.getTurn()) {
      log.info(texts.log.resyncFinalized, owner.describe())
      owner.complete()
    }
    if (this.#isStorm) return
    // The engine has to finish the old stream before it can take another.
    if (outcome === 'follow') setTimeout(owner.resume)
    // An idle chat socket hears of replies that the backend carries on by itself. Without one, the next turn dials.
    else if (party === 'chat') connection.connectWebSocket(roomId).catch(() => {})
  }
}
