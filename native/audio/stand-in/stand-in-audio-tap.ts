/*
 * Records the monitor source of the default output and hands each chunk on with its sample rate.
 * The output is looked up once, in start(), and the recorder held from then on tells whether the
 * tap runs; stop() and the recorder's own end both clear it.
 */
import type { AudioTap, AudioTapConfig, AudioTapStartError } from '../audio-module.ts'
import type { DefaultDevices } from './default-devices.ts'
import { recordDevice, sampleRateOf, type Recorder } from '../sound-server.ts'

/** Hears everything that comes out of the default output, at that device's own rate. */
export class StandInAudioTap implements AudioTap {
  readonly #devices: DefaultDevices
  #recorder: Recorder | undefined
  #startError: AudioTapStartError | undefined

  constructor(devices: DefaultDevices) {
    this.#devices = devices
  }

  start(
    { channels }: AudioTapConfig,
    onData: (chunk: Buffer, sampleRate: number) => void,
    onStarted: (isStarted: boolean, status?: number) => void
  ): boolean {
    const { output } = this.#devices.now
    if (!output) {
      // onStarted is not called here; the reason is kept for lastStartError().
      this.#startError = { stage: 'output_device', status: 0 }
      return false
    }
    const sampleRate = sampleRateOf(output)
    // The first chunk proves the start, so onStarted(true) comes once, just before it; a recorder
    // that ends without any sound reports false.
    let isStarted = false
    const onAudio = (chunk: Buffer): void => {
      if (!isStarted) onStarted((isStarted = true))
      onData(chunk, sampleRate)
    }
    const onEnd = (): void => {
      this.#recorder = undefined
      if (!isStarted) onStarted(false)
    }
    this.#recorder = recordDevice(`${output.name}.monitor`, { sampleRate, channels }, { onAudio, onEnd })
    return true
  }

  stop(): void {
    this.#recorder?.stop()
    this.#recorder = undefined
  }

  isRunning(): boolean {
    return this.#recorder !== undefined
  }

  lastStartError(): AudioTapStartError | undefined {
    return this.#startError
  }
}
