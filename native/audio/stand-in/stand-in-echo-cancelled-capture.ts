import type { EchoCancelledCapture, EchoCancelledCaptureConfig } from '../audio-module.ts'
import type { DefaultDevices } from './default-devices.ts'
import { loadEchoCanceller, unloadEchoCanceller } from './echo-canceller.ts'
import { recordDevice, sampleRateOf, type Recorder } from '../sound-server.ts'
import { TwoChannels } from './two-channels.ts'

const FORMAT = { sampleRate: 16_000, channels: 1 }
/** Of 10 ms with two channels. */
const BYTES_PER_FRAME = 640

/** The microphone without its echo, and the sound of the default output. The echo canceller gives no figures of its work. */
export class StandInEchoCancelledCapture implements EchoCancelledCapture {
  readonly #inputDeviceId: number
  readonly #devices: DefaultDevices
  #recorders: Recorder[] = []
  #loading: Promise<void> | undefined
  #isStopped = false
  #isBypassed = false
  #bytes = 0
  #record = (): void => undefined
  #onStopped = (): void => undefined

  constructor(inputDeviceId: number, devices: DefaultDevices) {
    this.#inputDeviceId = inputDeviceId
    this.#devices = devices
  }

  start(
    { bypass }: EchoCancelledCaptureConfig,
    onAudio: (chunk: Buffer) => void,
    onStarted: (isStarted: boolean, failure?: string) => void,
    onError: (failure: string) => void,
    onStopped: () => void
  ): boolean {
    const { isPipeWire, ...devices } = this.#devices.now
    const microphone = devices.microphone?.name
    const output = devices.output?.name
    if (!microphone || !output) {
      onStarted(false, 'no-default-input')
      return false
    }
    this.#isBypassed = bypass
    this.#onStopped = onStopped

    const onFrames = (frames: Buffer): void => {
      if (frames.length === 0) return
      if (this.#bytes === 0) onStarted(true)
      this.#bytes += frames.length
      onAudio(frames)
    }
    let withoutEcho = microphone
    let recorded = ''
    this.#record = () => {
      const sources = [this.#isBypassed ? microphone : withoutEcho, `${this.#devices.now.output?.name ?? output}.monitor`]
      if (this.#isStopped || String(sources) === recorded) return
      recorded = String(sources)
      // Both begin anew: one alone would leave the other behind.
      for (const recorder of this.#recorders) recorder.stop()
      const channels = new TwoChannels()
      this.#recorders = sources.map((source, channel) =>
        recordDevice(source, FORMAT, {
          onAudio: (chunk) => onFrames(channels.add(channel === 0 ? 0 : 1, chunk)),
          onEnd: () => onError('io-stalled')
        })
      )
    }

    // PipeWire's canceller can stay silent for as long as it runs, and a server may lack one. Better the echo than a user whom nobody hears.
    const loading = isPipeWire ? Promise.resolve(microphone) : loadEchoCanceller(microphone, output).catch(() => microphone)
    this.#loading = loading.then((source) => {
      withoutEcho = source
      this.#record()
    })
    return true
  }

  stop(): boolean {
    if (!this.#loading || this.#isStopped) return false
    this.#isStopped = true
    for (const recorder of this.#recorders) recorder.stop()
    this.#loading.then(unloadEchoCanceller).then(this.#onStopped, this.#onStopped)
    return true
  }

  /** Called after each change of the devices, too: the far side may come out of another one now. */
  setBypass(isBypassed: boolean): void {
    this.#isBypassed = isBypassed
    if (this.#recorders.length > 0) this.#record()
  }

  getStats(): unknown {
    const { microphone } = this.#devices.now
    return {
      framesProcessed: Math.floor(this.#bytes / BYTES_PER_FRAME),
      framesDropped: 0,
      bypass: this.#isBypassed,
      inputSampleRate: microphone && sampleRateOf(microphone)
    }
  }

  getInputDeviceId(): number {
    return this.#inputDeviceId
  }
}
