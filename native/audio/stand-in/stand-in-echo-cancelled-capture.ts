/*
 * Records the microphone and the monitor of the default output side by side and gives out their
 * sound as interleaved stereo, microphone first. start() keeps the recording step in a field, so
 * that setBypass() can run it again when the output or the bypass has changed. Both recorders and
 * the echo canceller sit in one list and end together.
 */
import type { EchoCancelledCapture, EchoCancelledCaptureConfig } from '../audio-module.ts'
import type { DefaultDevices } from './default-devices.ts'
import { EchoFreeMicrophone } from '../echo/echo-free-microphone.ts'
import { recordDevice, sampleRateOf, type Recorder } from '../sound-server.ts'
import { TwoChannels } from './two-channels.ts'

/**
 * One format for both recordings, so that their samples pair up: 10 ms are 160 samples of 2 bytes,
 * 320 bytes a channel.
 */
const FORMAT = { sampleRate: 16_000, channels: 1 }
/** Of 10 ms with two channels. */
const BYTES_PER_FRAME = 640

/** The microphone without its echo, and the sound of the default output. The echo canceller gives no figures of its work. */
export class StandInEchoCancelledCapture implements EchoCancelledCapture {
  readonly #inputDeviceId: number
  readonly #devices: DefaultDevices
  #recorders: Recorder[] = []
  #isBypassed = false
  /**
   * Counts what was given out since this object was made. Recorders that begin anew do not reset
   * it, so onStarted(true) comes once.
   */
  #bytes = 0
  #record = (): void => undefined

  constructor(inputDeviceId: number, devices: DefaultDevices) {
    this.#inputDeviceId = inputDeviceId
    this.#devices = devices
  }

  start(
    { bypass }: EchoCancelledCaptureConfig,
    onAudio: (chunk: Buffer) => void,
    onStarted: (isStarted: boolean, failure?: string) => void,
    onError: (failure: string) => void
  ): boolean {
    const microphone = this.#devices.now.microphone?.name
    const output = this.#devices.now.output?.name
    if (!microphone || !output) {
      onStarted(false, 'no-default-input')
      return false
    }
    this.#isBypassed = bypass

    const onFrames = (frames: Buffer): void => {
      // TwoChannels answers with an empty buffer until both sides have enough, which must not
      // count as a start.
      if (frames.length === 0) return
      if (this.#bytes === 0) onStarted(true)
      this.#bytes += frames.length
      onAudio(frames)
    }
    let recorded = ''
    this.#record = () => {
      const isBypassed = this.#isBypassed
      // While there is no default output, the one found at the start is used.
      const computer = `${this.#devices.now.output?.name ?? output}.monitor`
      const wanted = `${computer} ${isBypassed}`
      // With the same output and bypass as before, the recorders run on undisturbed.
      if (wanted === recorded) return
      recorded = wanted
      // Both begin anew: one alone would leave the other behind.
      this.#stopRecorders()
      const channels = new TwoChannels()
      const withoutEcho = new EchoFreeMicrophone((chunk) => onFrames(channels.add(0, chunk)))
      const onEnd = (): void => onError('io-stalled')
      this.#recorders = [
        recordDevice(microphone, FORMAT, { onAudio: (chunk) => withoutEcho.hear(chunk), onEnd }),
        recordDevice(computer, FORMAT, {
          onAudio: (chunk) => {
            const pass = (sound: Buffer): void => onFrames(channels.add(1, sound))
            if (isBypassed) pass(chunk)
            else withoutEcho.hearComputer(chunk, pass)
          },
          onEnd
        }),
        { stop: () => withoutEcho.end() }
      ]
    }
    this.#record()
    return true
  }

  /** Everything ends at once. */
  stop(): boolean {
    this.#stopRecorders()
    return false
  }

  /** Called after each change of the devices, too: the far side may come out of another one now. */
  setBypass(isBypassed: boolean): void {
    this.#isBypassed = isBypassed
    // Before start() and after stop() the list is empty, so the choice is only remembered.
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

  /**
   * The list is emptied before the first recorder stops, so a second call finds nothing to stop.
   */
  #stopRecorders(): void {
    for (const recorder of this.#recorders.splice(0)) recorder.stop()
  }
}
