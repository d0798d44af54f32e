import { EventEmitter } from 'node:events'
import type { AppWindow } from '#native/shell/app-window.ts'
import { PageDelivery, type RecordingChannel, type RecordingPayload } from './page-delivery.ts'
import { log } from './recording-log.ts'

/** What only the main process hears. */
export const RECORDING_SERVICE_EVENTS = {
  MAIN_WINDOW_CHANGED: 'recording-service:main-window-changed',
  /** The microphone has been opened for a recording. Without a connection, its start comes later. */
  HEARD: 'recording-service:heard',
  CLEANUP: 'recording-service:cleanup'
} as const

/** The events that the page gets, under the same names, and those for the main process alone. */
export type RecordingServiceEvents = { [C in RecordingChannel]: [RecordingPayload<C>] } & {
  [RECORDING_SERVICE_EVENTS.MAIN_WINDOW_CHANGED]: [AppWindow]
  [RECORDING_SERVICE_EVENTS.HEARD]: []
  [RECORDING_SERVICE_EVENTS.CLEANUP]: []
}

/**
 * Tells what happens in a recording: first the main window's page, which gets it later if it doesn't listen yet, then the
 * listeners in the main process.
 */
export abstract class RecordingBroadcaster extends EventEmitter<RecordingServiceEvents> {
  protected readonly delivery = new PageDelivery(
    () => this.pageGone(),
    (channel, data) => this.emitToAll(channel, data)
  )
  #mainWindow: AppWindow | undefined

  /** The document of the page is replaced or lost. */
  protected abstract pageGone(): void

  get isRendererReady(): boolean {
    return this.delivery.isReady
  }

  setMainWindow(window: AppWindow): void {
    if (window === this.#mainWindow) return
    this.#mainWindow = window
    this.delivery.watchRendererLifecycle(window)
    this.emitToAll(RECORDING_SERVICE_EVENTS.MAIN_WINDOW_CHANGED, window)
  }

  protected broadcast<C extends RecordingChannel>(channel: C, data: RecordingPayload<C>): void {
    this.delivery.sendToRenderer(channel, data)
  }

  /** For what is worth nothing later, such as the level of the sound. Answers whether the page got it. */
  protected broadcastEphemeral<C extends RecordingChannel>(channel: C, data: RecordingPayload<C>): boolean {
    const isSeen = this.delivery.sendIfSeen(channel, data)
    this.emitToAll(channel, data)
    return isSeen
  }

  /** A listener that fails keeps neither the others nor the recording from going on. */
  protected emitToAll(event: keyof RecordingServiceEvents, ...payload: unknown[]): void {
    for (const listener of this.rawListeners(event)) {
      try {
        Reflect.apply(listener, this, payload)
      } catch (error) {
        log.error('A listener of %s failed:', event, error)
      }
    }
  }
}
