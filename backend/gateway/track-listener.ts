import type { Word } from './parse-words.ts'
import type { Recogniser } from './recogniser.ts'
import { UtteranceCutter, type Utterance } from './utterance-cutter.ts'

const DRAFT_EVERY_MS = 500
/** Drafts keep the words that are older than this, so that a long utterance isn't gone through from its start each time. */
const SETTLED_AFTER_MS = 2000

/** One takes its time for what stays, one is quick for what is shown while somebody speaks. */
export interface Recognisers {
  careful: Recogniser
  quick: Recogniser
}

/** What was understood of one utterance: drafts while it lasts, and then the whole. */
export interface Heard {
  /** Counts the utterances of the track. */
  utterance: number
  words: Word[]
  isFinal: boolean
}

interface ListenerOptions {
  recognisers: Recognisers
  /** Where the track begins on the recording's timeline. All times are on it. */
  startMs: number
  /** Nothing more is wanted once it is aborted. */
  signal: AbortSignal
  onHeard: (heard: Heard) => void
  onFailure: (error: unknown) => void
}

/** Listens to one track. */
export class TrackListener {
  readonly #options: ListenerOptions
  readonly #cutter: UtteranceCutter
  #utterance = 0
  #draft: Word[] = []
  #draftedToMs = 0
  #isDrafting = false
  #openFinals = 0
  #lastFinal: Promise<void> = Promise.resolve()

  constructor(options: ListenerOptions) {
    this.#options = options
    this.#cutter = new UtteranceCutter(options.startMs)
  }

  /** Up to where the sound is understood or on its way to be. */
  get handedOnMs(): number {
    return this.#cutter.settledMs
  }

  hear(samples: Int16Array): void {
    for (const utterance of this.#cutter.push(samples)) this.#finish(utterance)
    // A draft must not come before the final of the utterance before.
    if (this.#isDrafting || this.#openFinals > 0 || this.#cutter.heardMs < this.#draftedToMs + DRAFT_EVERY_MS) return
    this.#isDrafting = true
    void this.#writeDraft()
      .catch(this.#options.onFailure)
      .finally(() => (this.#isDrafting = false))
  }

  /** Resolves when everything that was said has been passed on. */
  async end(): Promise<void> {
    for (const utterance of this.#cutter.end()) this.#finish(utterance)
    await this.#lastFinal
  }

  #finish(speech: Utterance): void {
    const utterance = this.#utterance++
    const draft = this.#draft
    this.#draft = []
    this.#openFinals++
    this.#lastFinal = this.#understand('careful', speech)
      // What was shown isn't taken back.
      .then((words) => this.#pass({ utterance, words: words.length > 0 ? words : draft, isFinal: true }))
      .catch(this.#options.onFailure)
      .finally(() => this.#openFinals--)
  }

  async #writeDraft(): Promise<void> {
    const utterance = this.#utterance
    this.#draftedToMs = this.#cutter.heardMs
    const settled = this.#draft.filter(({ endMs }) => endMs < this.#draftedToMs - SETTLED_AFTER_MS)
    const speech = this.#cutter.current(settled.at(-1)?.endMs)
    const words = speech ? await this.#understand('quick', speech) : []
    if (utterance !== this.#utterance) return
    this.#draft = [...settled, ...words]
    this.#pass({ utterance, words: this.#draft, isFinal: false })
  }

  async #understand(effort: keyof Recognisers, { startMs, samples }: Utterance): Promise<Word[]> {
    const { recognisers, signal } = this.#options
    const words = await recognisers[effort].recognise(samples, signal)
    return words.map((word) => ({ ...word, startMs: startMs + word.startMs, endMs: startMs + word.endMs }))
  }

  #pass(heard: Heard): void {
    if (heard.words.length > 0 && !this.#options.signal.aborted) this.#options.onHeard(heard)
  }
}
