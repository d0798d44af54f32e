import type { AudioOutputType } from '../audio-module.ts'
import { hearSoundEvents } from '../sound-events.ts'
import { askServer, askServerAtOnce, type SoundDevice } from './sound-server.ts'

export interface Defaults {
  microphone?: SoundDevice
  output?: SoundDevice
  /** Whether PipeWire plays the part of PulseAudio. */
  isPipeWire: boolean
}

const QUESTIONS = [['info'], ['list', 'sources'], ['list', 'sinks']]

/**
 * The default microphone and output. A native module knows them at any moment, and a recording asks dozens of times before it
 * begins. So the sound server is asked once, and again in the background when it has news.
 */
export class DefaultDevices {
  readonly #onNews: () => void
  #known: Defaults | undefined
  #isListening = false
  #hasNews = false
  #isAsking = false

  /** `onNews` is called after each look at the devices that follows news of them. */
  constructor(onNews: () => void) {
    this.#onNews = onNews
  }

  /** Without an answer of the server there are none. */
  get now(): Defaults {
    if (!this.#isListening) this.#listen()
    try {
      return (this.#known ??= toDefaults(QUESTIONS.map((question) => askServerAtOnce(...question))))
    } catch {
      return { isPipeWire: false }
    }
  }

  #listen(): void {
    this.#isListening = true
    const onEnd = (): void => {
      this.#isListening = false
      this.#known = undefined
    }
    hearSoundEvents(['server', 'source', 'sink'], () => void this.#askAgain(), onEnd)
  }

  async #askAgain(): Promise<void> {
    this.#hasNews = true
    if (this.#isAsking) return
    this.#isAsking = true
    // News come in bursts.
    while (this.#hasNews) {
      this.#hasNews = false
      const answers = await Promise.all(QUESTIONS.map((question) => askServer(...question))).catch(() => undefined)
      if (answers) this.#known = toDefaults(answers)
    }
    this.#isAsking = false
    if (this.#isListening) this.#onNews()
  }
}

/** What the sound comes out of, by the signs that `audio-capture-linux` goes by, too. */
export function outputTypeOf(output: SoundDevice | undefined): AudioOutputType {
  if (!output) return 'unknown'
  const { 'device.bus': bus, 'device.api': api, 'device.form_factor': form } = output.properties
  if (bus === 'bluetooth' || api?.startsWith('bluez')) return 'bluetooth'
  return form?.startsWith('head') || output.active_port?.includes('head') ? 'headphones' : 'speaker'
}

function toDefaults([info, sources, sinks]: unknown[]): Defaults {
  const { server_name, default_source_name, default_sink_name } = info as Record<string, string>
  return {
    microphone: (sources as SoundDevice[]).find(({ name }) => name === default_source_name),
    output: (sinks as SoundDevice[]).find(({ name }) => name === default_sink_name),
    isPipeWire: /pipewire/i.test(server_name ?? '')
  }
}
