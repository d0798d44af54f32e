import { onHeadphoneChange, removeHeadphoneChangeListener } from '../../core/sound/audio-module.ts'
import { AUDIO_ROUTE_SETTLE_MS } from '../capture-limits.ts'
import { log } from './engine-log.ts'

/** Tells when other sound devices have become the default ones. One change is announced several times, so it waits for quiet. */
export class RouteWatch {
  #isWatching = false
  #settleTimer: NodeJS.Timeout | undefined

  start(onSettled: () => void): void {
    if (this.#isWatching) return
    this.#isWatching = true
    onHeadphoneChange((outputType) => {
      log.info('Default audio device changed (output type %s)', outputType)
      clearTimeout(this.#settleTimer)
      this.#settleTimer = setTimeout(onSettled, AUDIO_ROUTE_SETTLE_MS)
    })
  }

  stop(): void {
    clearTimeout(this.#settleTimer)
    removeHeadphoneChangeListener()
    this.#isWatching = false
  }
}
