/*
 * Measures one stream by two clocks: the time since any chunk, and the time since the last chunk
 * that counts as progress. Both timers start with the object, while `noteChunk` moves the clocks
 * on and logs the first byte and the first visible token. A pause in progress becomes a stall
 * span, logged as it opens, grows and closes; long silence of the whole stream is logged and
 * handed to the owner. `end` has to be called when the stream is over, since it alone stops the
 * timers and the page subscription.
 */
import { msSince, type ChatTransportLogger, type LogAttributes } from '../room/room-log.ts'
import type { ChatTransportHost } from '../room/transport-host.ts'
import { isChunk, isVisibleTokenChunk, progressChunkKind } from './chunk-kinds.ts'

const STALL_THRESHOLD_MS = 2000
const STALL_TICK_MS = 2000
/**
 * Has to stay in ascending order, because `#checkStall` takes the last entry that the gap has
 * reached: 12 s gives 10,000.
 */
const STALL_TIERS_MS = [2000, 5000, 10_000, 30_000, 60_000, 120_000]
const STUCK_CHECK_INTERVAL_MS = 30_000
const STUCK_SILENCE_THRESHOLD_MS = 120_000

/** Whether a turn was started here, or joined. */
export type Provenance = 'sent' | 'resumed'

export type StreamCloseReason = 'done' | 'stop' | 'error' | 'teardown'

export interface DiagnosticsOwner {
  log: ChatTransportLogger
  host?: ChatTransportHost
  /** What the transport adds to each record. */
  describe(): LogAttributes
  /** Called at each check that finds the stream silent for too long. */
  onStuck(): void
  /** The page is on screen again. */
  onVisible(): void
}

/** Times one stream, and reports where it makes no progress and what happens to the page and the network meanwhile. */
export class StreamDiagnostics {
  readonly streamProvenance: Provenance
  /** When the request was written, or the stream joined. */
  streamStartTime: number | null
  lastChunkTime: number | null = null
  /**
   * Counts whatever reaches `noteChunk`, also data that is no valid chunk.
   */
  chunkCount = 0
  /** Goes along with the timing marks. */
  marks: { turnIndex?: number; socketPreOpened?: boolean; newChatPreOpenEnabled?: boolean } = {}
  readonly #owner: DiagnosticsOwner
  /** For a stream that was joined, the time of joining. */
  readonly #userSendTime = Date.now()
  /**
   * Field initialisers run before the constructor's body, when `#owner` is not yet set. That is
   * harmless, as an interval can first fire only after the constructor has returned.
   */
  readonly #stallTimer = setInterval(() => this.#checkStall(), STALL_TICK_MS)
  readonly #stuckCheckInterval = setInterval(() => this.#checkStuck(), STUCK_CHECK_INTERVAL_MS)
  readonly #disposeStreamLifecycle: (() => void) | undefined
  /**
   * Tool calls without an output so far, from call id to the name that a stall record shows.
   */
  readonly #inFlightTools = new Map<string, string>()
  #hasVisibleToken = false
  #lastProgressAt: number | null = null
  #lastProgressKind: string | null = null
  #gapNonRenderChunks = 0
  /**
   * Null as long as the current gap has not been reported by the timer.
   */
  #openGapId: string | null = null
  #openGapTier = 0
  #stuckSilenceLogged = false

  constructor(provenance: Provenance, owner: DiagnosticsOwner) {
    this.streamProvenance = provenance
    this.#owner = owner
    // A sent turn has no start time yet; `Turn.enter('waiting')` sets it, so the time spent
    // preparing is not counted.
    this.streamStartTime = provenance === 'resumed' ? Date.now() : null
    const { host, log, describe } = owner
    this.#disposeStreamLifecycle = host?.subscribeStreamLifecycle({
      onVisibilityChange: () => {
        const { visibilityState, hasFocus } = host.getNetworkSnapshot()
        const times = { msSinceStreamStart: msSince(this.streamStartTime), msSinceLastChunk: msSince(this.lastChunkTime) }
        log.info('Tab visibility changed mid-stream', { ...describe(), visibilityState, hasFocus, ...times })
        if (visibilityState === 'visible') owner.onVisible()
      },
      onOffline: () => log.warn('Browser went offline mid-stream', describe()),
      onOnline: () => log.info('Browser came online mid-stream', describe())
    })
  }

  noteChunk(chunk: unknown): void {
    this.lastChunkTime = Date.now()
    // New data ends the silence, so the next one is logged again.
    this.#stuckSilenceLogged = false
    // A joined stream has no known moment of sending, so this measure stays null for it.
    const sinceSend = this.streamProvenance === 'sent' ? msSince(this.#userSendTime) : null
    if (++this.chunkCount === 1) {
      this.#mark('First byte received', { timeToFirstTokenMs: msSince(this.streamStartTime), timeToFirstTokenFromSendMs: sinceSend })
    }
    if (!this.#hasVisibleToken && isChunk(chunk) && isVisibleTokenChunk(chunk)) {
      this.#hasVisibleToken = true
      this.#mark('First visible token', { chunkType: chunk.type, timeToFirstVisibleTokenMs: sinceSend })
    }
    this.#noteProgress(chunk)
  }

  end(closeReason: StreamCloseReason): void {
    clearInterval(this.#stallTimer)
    clearInterval(this.#stuckCheckInterval)
    this.#disposeStreamLifecycle?.()
    // Only a gap that the timer has already opened gets a closing record here.
    if (this.#openGapId) this.#logStallSpan('close', closeReason)
  }

  #mark(message: string, timing: LogAttributes): void {
    // Later spreads win, so a key in `marks` replaces the same key from the owner or the timing.
    this.#owner.log.info(message, { ...this.#owner.describe(), ...timing, provenance: this.streamProvenance, ...this.marks })
  }

  #noteProgress(chunk: unknown): void {
    const kind = progressChunkKind(chunk)
    // Such a chunk leaves the gap running. A stream can therefore stall here while `#checkStuck`,
    // which looks at any chunk, sees it alive.
    if (!kind || !isChunk(chunk)) {
      this.#gapNonRenderChunks++
      return
    }
    // Comes before the resets below, because the record reads the gap's id, its length and what
    // preceded it. A gap that fell between two ticks also lands here: progress at 0.5 s and again
    // at 2.6 s makes 2.1 s, though the tick at 2 s saw only 1.5 s. Its record gets an id of its
    // own.
    if (this.#gapMs() >= STALL_THRESHOLD_MS) this.#logStallSpan('close', 'content')
    this.#openGapId = null
    this.#openGapTier = 0
    this.#lastProgressAt = Date.now()
    this.#lastProgressKind = kind
    this.#gapNonRenderChunks = 0
    if (chunk.type === 'tool-input-start' || chunk.type === 'tool-input-available') {
      // Keyed by call id, so the start and the full input of one call count as one tool.
      this.#inFlightTools.set(chunk.toolCallId, chunk.toolName || chunk.toolCallId)
    } else if (chunk.type.startsWith('tool-output') && 'toolCallId' in chunk) this.#inFlightTools.delete(chunk.toolCallId)
  }

  #gapMs(): number {
    // Before any progress the gap runs from the stream's start. With no time to measure from it
    // counts as 0, which reaches no tier.
    return msSince(this.#lastProgressAt ?? this.streamStartTime) ?? 0
  }

  #checkStall(): void {
    const tier = STALL_TIERS_MS.findLast((ms) => ms <= this.#gapMs()) ?? 0
    // Each tier is logged once per gap. Ticks that find gaps of 2, 4 and 6 s give the tiers 2000,
    // 2000 and 5000, hence `open`, nothing, `update`.
    if (tier <= this.#openGapTier) return
    const phase = this.#openGapId ? 'update' : 'open'
    // Kept until progress comes, so that the records of one gap share an id.
    this.#openGapId ??= crypto.randomUUID()
    this.#openGapTier = tier
    this.#logStallSpan(phase, null)
  }

  #logStallSpan(phase: 'open' | 'update' | 'close', closeReason: StreamCloseReason | 'content' | null): void {
    this.#owner.log.info('Stall span', {
      ...this.#owner.describe(),
      gapId: this.#openGapId ?? crypto.randomUUID(),
      phase,
      gapMs: this.#gapMs(),
      closeReason,
      activeTools: [...this.#inFlightTools.values()],
      beforeFirstContent: this.#lastProgressAt === null,
      gapAfter: this.#lastProgressKind,
      provenance: this.streamProvenance,
      msSinceLastChunk: msSince(this.lastChunkTime),
      chunksDuringGap: this.#gapNonRenderChunks
    })
  }

  #checkStuck(): void {
    // Without a chunk the silence counts from the stream's start, and before that from the
    // creation of this object.
    const msSinceLastFrame = Date.now() - (this.lastChunkTime ?? this.streamStartTime ?? this.#userSendTime)
    if (msSinceLastFrame < STUCK_SILENCE_THRESHOLD_MS) return
    // The warning appears once per silence, but `onStuck` below is called again at every check, 30
    // s apart, while the silence lasts.
    if (!this.#stuckSilenceLogged) {
      const { streamProvenance: provenance, chunkCount } = this
      const silence = { msSinceLastFrame, msSinceStreamStart: msSince(this.streamStartTime) }
      this.#owner.log.warn('Stream stuck: no frames received', { ...this.#owner.describe(), provenance, chunkCount, ...silence })
    }
    this.#stuckSilenceLogged = true
    this.#owner.onStuck()
  }
}
