import {
  REQUEST_COMPLETED_RESYNC_REASON,
  trailingReply,
  transformInFlightMessages,
  transformMessages,
  WSMessageType,
  type BackendChatMessage,
  type ChatRoomFrame,
  type TransformedMessages,
  type UIMessage
} from '../model/index.ts'
import { createChatConnectionError } from '../room/connection-errors.ts'
import { fetchRoomStatus, type StreamStatus } from '../room/room-status.ts'
import { earlierHalfOf } from '../turns/reply-chunks.ts'
import type { StreamCloseReason } from '../turns/stream-diagnostics.ts'
import type { Turn, TurnSettings } from '../turns/turn.ts'
import { decideResync, keepTurnOnScreen, ResyncStorm, STREAM_ENDED, STREAM_MISMATCH, type ResyncOutcome } from './resync.ts'
import { RoomTransport, type RedialReason } from './room-transport.ts'
import type { HydrationSinks, RoomTransportOptions } from './transport-options.ts'

/** After these redials only a resync is left. */
const MAX_GAP_RECONNECTS_PER_STREAM = 3
const MAX_HEARTBEAT_REDIALS_PER_STREAM = 3
const SILENCE_CHECK_MS = 4000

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

/** Carries a turn across trouble: first by dialling again with the cursor, then by a resync from the stored history. */
export abstract class RecoveringTransport<Options extends RoomTransportOptions> extends RoomTransport<Options> {
  /** Each request of the user's begins the count anew: what an earlier one needed is no circle. */
  protected readonly storm = new ResyncStorm()
  /** Names the resync that is running. When its turn ends or another begins, it has no say any more. */
  #resync: symbol | undefined
  /** Of a stored reply that was found running, what the room will not send again. */
  #earlierHalf: UIMessage | undefined

  /** Reads the room's stored history; absent where the owner gave no way to. */
  protected abstract historyReader(roomId: string): (() => Promise<BackendChatMessage[]>) | undefined

  /** Forgets the requests that have arrived after all, and answers whether one is still owed. */
  protected settleOwedRequests?(reason: string, rows: BackendChatMessage[]): boolean

  /** Puts a stored history on screen. With a stream in flight its text is left out, since the room sends it again. */
  hydrate(rows: readonly BackendChatMessage[], sinks: HydrationSinks, { streamInFlight = false } = {}): TransformedMessages {
    const history = streamInFlight ? transformInFlightMessages(rows) : transformMessages(rows)
    sinks.setMessages(history.messages, streamInFlight)
    sinks.setFeedback?.(history.feedbackByMessageId)
    this.cursor.clear()
    this.connection.dropControls()
    this.#earlierHalf = streamInFlight ? earlierHalfOf(trailingReply(rows)) : undefined
    // Only a new socket is sent a stream from its start.
    if (streamInFlight && !this.turn) this.connection.teardownSocket()
    return history
  }

  protected roomStatus(roomId: string, signal?: AbortSignal): Promise<StreamStatus> {
    return fetchRoomStatus({ host: this.options.getHost(), party: this.party, id: roomId }, this.currentAuthToken(), signal)
  }

  protected override beginTurn(settings: TurnSettings): Turn {
    const continued = settings.continued ?? (settings.provenance === 'resumed' ? this.#earlierHalf : undefined)
    const turn = super.beginTurn({ ...settings, continued })
    this.#resync = this.#earlierHalf = undefined
    const timer = setInterval(
      () => this.expectsFramesAtOnce(turn) && this.onStuck(turn),
      this.options.timing?.silenceCheckMs ?? SILENCE_CHECK_MS
    )
    turn.atEnd(() => clearInterval(timer))
    return turn
  }

  /** Whether silence means that the reply has ended without us. */
  protected expectsFramesAtOnce(turn: Turn): boolean {
    return turn.stage === 'awaiting-replay'
  }

  protected override releaseTurn(reason: StreamCloseReason): Turn | undefined {
    this.abandonResync()
    return super.releaseTurn(reason)
  }

  protected abandonResync(): void {
    this.#resync = undefined
  }

  protected override closeWebSocket(failure?: unknown): void {
    this.storm.clear()
    super.closeWebSocket(failure)
  }

  /** A reply that ended while nobody listened sends nothing more, so the room is asked. */
  protected override onStuck(turn: Turn): void {
    const { connectedRoomId: roomId, isOpen } = this.connection
    if (!roomId || !isOpen) return
    const { chunkCount } = turn.diagnostics
    const isStillSilent = () => this.turn === turn && this.connection.isOpen && turn.diagnostics.chunkCount === chunkCount
    this.roomStatus(roomId).then(
      (status) => status === 'not_streaming' && isStillSilent() && this.triggerResync(STREAM_ENDED),
      // The next check asks again.
      () => {}
    )
  }

  /** Deals with a frame that calls for a resync, and answers whether it was one. */
  protected takesForResync({ type, reason, stream_id: streamId }: ChatRoomFrame): boolean {
    const given = this.turn?.stage === 'awaiting-replay' ? this.turn.given : undefined
    if (type === WSMessageType.RESYNC_REQUIRED) this.triggerResync(reason ?? 'unknown')
    else if (type === WSMessageType.ASSISTANT_DELTA && given && streamId && streamId !== given.streamId) this.triggerResync(STREAM_MISMATCH)
    else return false
    return true
  }

  protected override triggerReconnect(reason: RedialReason): void {
    const { appliedStreamId, appliedSeq, redials } = this.cursor
    const facts = { ...this.describe(), reason, appliedStreamId, appliedSeq }
    if (++redials[reason] > BUDGETS[reason].most) {
      this.log.error(BUDGETS[reason].log, { ...facts, gapReconnects: redials.gap_detected, heartbeatRedials: redials.heartbeat_dead_peer })
      return this.triggerResync(BUDGETS[reason].reason)
    }
    this.log.warn('Reconnect triggered', { ...facts, gapReconnects: redials.gap_detected })
    if (!this.connection.redial()) this.log.warn('Reconnect requested but no socket', { reason })
  }

  protected triggerResync(reason: string): void {
    const resync = (this.#resync = Symbol(reason))
    const isCurrent = () => this.#resync === resync
    this.#runResync(reason, isCurrent).catch((error: unknown) => {
      if (!isCurrent()) return
      this.log.error(this.texts.log.resyncFailed, { reason, error: error instanceof Error ? error.message : error })
      this.closeWebSocket(createChatConnectionError(this.texts.resyncFailed))
    })
  }

  async #runResync(reason: string, isCurrent: () => boolean): Promise<void> {
    this.storm.note(reason, this.log)
    this.log.warn(this.texts.log.resync, { ...this.describe(), reason })
    this.connection.teardownSocket()
    const roomId = this.connection.connectedRoomId
    const readHistory = roomId && this.historyReader(roomId)
    const sinks = this.options.hydrationSinks
    if (!readHistory || !sinks) {
      this.log.error(this.texts.log.resyncWithoutOptions)
      return this.closeWebSocket(createChatConnectionError(this.texts.resyncNotAvailable))
    }

    // The room is asked first: a reply that ends between the two requests is then whole in the history.
    const hasEnded = reason === REQUEST_COMPLETED_RESYNC_REASON || reason === STREAM_ENDED
    const status = hasEnded ? 'not_streaming' : await this.roomStatus(roomId).catch(() => undefined)
    if (!isCurrent()) return
    const rows = await readHistory()
    if (!isCurrent()) return

    const isStreaming = status && status === 'streaming'
    const isRequestOwed = this.settleOwedRequests?.(reason, rows) ?? false
    const outcome = decideResync({ reason, isStreaming, rows, turn: this.turn, isRequestOwed })
    this.#showHistory(outcome, rows, sinks, isStreaming)
    this.log.info('Resync hydrate applied', { reason, outcome, rowCount: rows.length, lastRole: rows.at(-1)?.role })
    if (outcome !== 'resend' && outcome !== 'await-replay') return this.#endTurnAfterResync(outcome, roomId)

    if (this.storm.forbidsDialling) throw new Error('Too many resyncs')
    if (outcome === 'await-replay') this.turn?.enter('awaiting-replay')
    await this.connection.connectWebSocket(roomId)
    if (outcome === 'resend') this.log.info('Resync completed; owed request re-sent', { reason })
    else this.log.warn(this.texts.log.resyncAwaitsReplay, { reason })
  }

  #showHistory(outcome: ResyncOutcome, storedRows: BackendChatMessage[], sinks: HydrationSinks, isStreaming: boolean | undefined): void {
    const { turn } = this
    if (!turn || outcome === 'complete' || outcome === 'follow')
      return void this.hydrate(storedRows, sinks, { streamInFlight: outcome === 'follow' })
    const { rows, kept } = keepTurnOnScreen(turn, storedRows, this.options.getMessages())
    const setMessages: HydrationSinks['setMessages'] = (messages, inFlight) => sinks.setMessages([...messages, ...kept], inFlight)
    this.hydrate(rows, { ...sinks, setMessages }, { streamInFlight: kept.length === 0 && isStreaming !== false })
  }

  #endTurnAfterResync(outcome: 'complete' | 'follow' | 'lost', roomId: string): void {
    if (outcome === 'lost')
      return this.closeWebSocket(createChatConnectionError('Connection lost. Your message may be incomplete. Please try again.'))
    if (this.turn) {
      this.log.info(this.texts.log.resyncFinalized, this.describe())
      this.completeStream()
    }
    if (this.storm.forbidsDialling) return
    // The engine has to finish the old stream before it can take another.
    if (outcome === 'follow') setTimeout(() => !this.disposed && this.options.resumeStream?.())
    // An idle chat socket hears of replies that the backend carries on by itself. Without one, the next turn dials.
    else if (this.party === 'chat') this.connection.connectWebSocket(roomId).catch(() => {})
  }
}
