import type { AppWindow } from '#native/shell/app-window.ts'
import type { EventChannel, EventPayload } from '#shared/channels/channel-contract.ts'
import type { DeliveryDiagnostics } from '#shared/recording/recording-diagnostics.ts'
import type { RecordingTranscriptEvent } from '#shared/recording/recording-events.ts'
import { log } from './recording-log.ts'

const MAX_PENDING_RENDERER_EVENTS = 500

export type RecordingChannel = Extract<EventChannel, `recording:${string}`>
export type RecordingPayload<C extends RecordingChannel> = EventPayload<C>[0]

/** One of the events with what it says. */
type RecordingEvent = { [C in RecordingChannel]: { channel: C; data: RecordingPayload<C> } }[RecordingChannel]

type NewsListener = <C extends RecordingChannel>(channel: C, data: RecordingPayload<C>) => void

type HeldEvent = RecordingEvent & { heldAtMs: number }

/**
 * Brings the recording events to the main window's page, in their order. While no page listens, because it is loading or has
 * crashed, they are held for it.
 */
export class PageDelivery {
  readonly #onPageGone: () => void
  readonly #onNews: NewsListener
  #window: AppWindow | undefined
  #rendererReady = false
  #pendingRendererEvents: HeldEvent[] = []
  #droppedRendererEvents = 0
  #rendererFlushCount = 0
  /** The longest wait that ended since the recording began. */
  #rendererOldestHeldHighWaterMs = 0

  /** The first callback hears of every document of the page that is replaced or lost, the other of whatever the page must not miss. */
  constructor(onPageGone: () => void, onNews: NewsListener) {
    this.#onPageGone = onPageGone
    this.#onNews = onNews
  }

  /** Whether the page that is there now has said that it listens. */
  get isReady(): boolean {
    return this.#rendererReady
  }

  /** Whether the page has still to hear of something. */
  get isHolding(): boolean {
    return this.#pendingRendererEvents.length > 0
  }

  /** Turns to another window. Its page has yet to say that it listens. */
  watchRendererLifecycle(window: AppWindow): void {
    this.#window = window
    this.#rendererReady = false
    window.page.on('did-start-document', () => this.#pageGone(window, 'is navigating to a new document'))
    window.page.on('process-gone', () => this.#pageGone(window, 'process gone'))
  }

  sendToRenderer<C extends RecordingChannel>(channel: C, data: RecordingPayload<C>): void {
    this.#sendOrHold(channel, data)
    this.#onNews(channel, data)
  }

  /** Sends what is worth nothing later, and nothing to a window that nobody sees. Answers whether a page was there to hear it. */
  sendIfSeen<C extends RecordingChannel>(channel: C, data: RecordingPayload<C>): boolean {
    return !this.#window?.isOutOfSight && this.sendIfReady(channel, data)
  }

  /** Answers whether a page was there to hear it. */
  sendIfReady<C extends RecordingChannel>(channel: C, data: RecordingPayload<C>): boolean {
    if (!this.#rendererReady || !this.#window || this.#window.isDestroyed) return false
    this.#window.page.send(channel, data)
    return true
  }

  /**
   * The page has begun to listen. First it gets the sentences that an earlier page got and did not save, then what was held. It
   * may say so more than once, to get once more what it could not save.
   */
  flushPendingRendererEvents(unsavedSentences: readonly RecordingTranscriptEvent[]): void {
    const held = this.#pendingRendererEvents
    this.#pendingRendererEvents = []
    this.#rendererReady = true
    const isHeld = new Set(held.map(({ channel, data }) => channel === 'recording:realtime-transcript' && data.segment))
    for (const sentence of unsavedSentences) if (!isHeld.has(sentence.segment)) this.#sendOrHold('recording:realtime-transcript', sentence)
    if (held.length === 0) return
    log.info('Flushing %d renderer events held while no window was available', held.length)
    this.#rendererOldestHeldHighWaterMs = Math.max(this.#rendererOldestHeldHighWaterMs, waitOf(held))
    this.#rendererFlushCount++
    for (const { channel, data } of held) this.#sendOrHold(channel, data)
  }

  /** The waits are counted anew. */
  beginRecording(): void {
    this.#rendererOldestHeldHighWaterMs = 0
  }

  /** Nothing that is held for this user may reach the next one, but for what concerns the computer. */
  forgetUser(): void {
    this.#pendingRendererEvents = this.#pendingRendererEvents.filter(({ channel }) => channel.startsWith('recording:permissions-'))
  }

  rendererDeliverySnapshot(): DeliveryDiagnostics {
    return {
      ipcPending: this.#pendingRendererEvents.length,
      ipcDropped: this.#droppedRendererEvents,
      rendererReady: this.#rendererReady,
      ipcFlushes: this.#rendererFlushCount,
      ipcOldestHeldMs: Math.max(this.#rendererOldestHeldHighWaterMs, waitOf(this.#pendingRendererEvents))
    }
  }

  #sendOrHold<C extends RecordingChannel>(channel: C, data: RecordingPayload<C>): void {
    if (this.sendIfReady(channel, data)) return
    if (this.#pendingRendererEvents.length >= MAX_PENDING_RENDERER_EVENTS) this.#dropOne()
    this.#pendingRendererEvents.push({ channel, data, heldAtMs: Date.now() } as HeldEvent)
  }

  #pageGone(window: AppWindow, what: string): void {
    if (window !== this.#window) return
    this.#onPageGone()
    if (this.#rendererReady) log.info('Renderer %s; holding events until it signals ready again', what)
    this.#rendererReady = false
  }

  /** Half-said sentences go first. A finished one never goes. */
  #dropOne(): void {
    const partial = this.#pendingRendererEvents.findIndex(
      ({ channel, data }) => channel === 'recording:realtime-transcript' && data.isPartial
    )
    const index = partial === -1 ? this.#pendingRendererEvents.findIndex((event) => !isSentence(event)) : partial
    if (index === -1) return
    this.#pendingRendererEvents.splice(index, 1)
    this.#droppedRendererEvents++
    log.warn('Renderer event queue full at %d; oldest dropped (%d total)', MAX_PENDING_RENDERER_EVENTS, this.#droppedRendererEvents)
  }
}

function isSentence(event: RecordingEvent): boolean {
  return event.channel === 'recording:realtime-transcript' && !event.data.isPartial
}

function waitOf([oldest]: readonly HeldEvent[]): number {
  return oldest ? Math.max(0, Date.now() - oldest.heldAtMs) : 0
}
