import { type MicrophoneRecording, recordMicrophone } from '#native/audio/microphone.ts'
import { WholeSamples } from '#native/audio/whole-samples.ts'
import type { AudioRoute } from './audio-route.ts'
import { log } from './engine-log.ts'

export interface MicrophoneCallbacks {
  /** Whole samples of one channel, whose end was heard so long ago. */
  onAudio: (pcm: Buffer, delayMs: number) => void
  /** The microphone broke off. Nothing comes after it. */
  onError: (error: Error) => void
}

/** The microphone in one run of capture. */
export class Microphone {
  readonly #micStartedAt = performance.now()
  readonly #samples = new WholeSamples()
  readonly #recording: MicrophoneRecording
  /** How long it took until the first sound came. */
  firstDataAfterMs: number | undefined

  constructor(route: AudioRoute, { onAudio, onError }: MicrophoneCallbacks) {
    this.#recording = recordMicrophone({
      onAudio: (chunk, delayMs) => {
        if (this.firstDataAfterMs === undefined) this.#noteFirstData(route)
        const pcm = this.#samples.take(chunk)
        if (pcm.length > 0) onAudio(pcm, delayMs)
      },
      onError
    })
  }

  get openForMs(): number {
    return Math.round(performance.now() - this.#micStartedAt)
  }

  stop(): void {
    this.#recording.stop()
  }

  #noteFirstData(route: AudioRoute): void {
    this.firstDataAfterMs = this.openForMs
    log.info('Mic stream first data after %dms (route %s)', this.firstDataAfterMs, route.observeRoute('mic-first-data'))
  }
}
