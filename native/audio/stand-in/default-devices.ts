import { hearSoundEvents, oneAtATime } from '../sound-events.ts'
import { askServer, askServerAtOnce, type SoundDevice } from '../sound-server.ts'

export interface Defaults {
  microphone?: SoundDevice
  output?: SoundDevice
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
      return {}
    }
  }

  #listen(): void {
    this.#isListening = true
    const onEnd = (): void => {
      this.#isListening = false
      this.#known = undefined
    }
    hearSoundEvents(
      ['server', 'source', 'sink'],
      oneAtATime(() => this.#askAgain()),
      onEnd
    )
  }

  async #askAgain(): Promise<void> {
    const answers = await Promise.all(QUESTIONS.map((question) => askServer(...question))).catch(() => undefined)
    if (answers) this.#known = toDefaults(answers)
    if (this.#isListening) this.#onNews()
  }
}

function toDefaults([info, sources, sinks]: unknown[]): Defaults {
  const { default_source_name, default_sink_name } = info as Record<string, string>
  return {
    microphone: (sources as SoundDevice[]).find(({ name }) => name === default_source_name),
    output: (sinks as SoundDevice[]).find(({ name }) => name === default_sink_name)
  }
}
