import { onHeadphoneChange, removeHeadphoneChangeListener } from '../../core/sound/audio-module.ts'
import { log } from './engine-log.ts'

const AUDIO_ROUTE_SETTLE_MS = 750

/** Tells when other sound devices have become the default ones. One change is announced several times, so it waits for quiet. */
export class RouteWatch {
  #headphoneListenerAttached = false
  #audioRouteSettleTimer: NodeJS.Timeout | undefined

  start(onSettled: () => void): void {
    if (this.#headphoneListenerAttached) return
    this.#headphoneListenerAttached = true
    onHeadphoneChange((outputType) => {
      log.info('Default audio device changed (output type %s)', outputType)
      clearTimeout(this.#audioRouteSettleTimer)
      this.#audioRouteSettleTimer = setTimeout(onSettled, AUDIO_ROUTE_SETTLE_MS)
    })
  }

  stop(): void {
    clearTimeout(this.#audioRouteSettleTimer)
    removeHeadphoneChangeListener()
    this.#headphoneListenerAttached = false
  }
}
