import { START_WITHDRAWN_MESSAGE } from '#shared/recording/recording-state.ts'

/** What has to be done when a recording begins and ends. */
export interface RecordingWork<Request, Recording> {
  /** Resolves when it records. Once the signal aborts it gives up. After a failure nothing of it is left running. */
  begin(request: Request, signal: AbortSignal): Promise<Recording>
  /** The recording counts as the running one from now on. */
  began(recording: Recording): void
  /** Resolves when the recording has ended. It never fails. */
  end(recording: Recording): Promise<void>
  /** The recording doesn't count any more. */
  ended(recording: Recording): void
}

/** A start that is under way or waits for its turn. */
interface Start<Request> {
  request: Request
  abort: AbortController
  /** Settles as the start does; whoever asks for the same recording shares it. */
  outcome: Promise<void>
}

type Phase<Request, Recording> =
  | { name: 'idle' }
  | { name: 'starting'; start: Start<Request> }
  | { name: 'recording'; recording: Recording }
  /** Without a recording, it is a start that is being given up. */
  | { name: 'stopping'; recording?: Recording; pendingStop: Promise<void>; next?: Start<Request> }
  | { name: 'closed' }

/**
 * Lets one recording run at a time. The newest request wins.
 *
 *              start                it records
 *     idle ─────────────▶ starting ───────────▶ recording
 *      ▲ ▲     it failed   │ │  ▲                 │  │ it ended by itself
 *      │ └─────────────────┘ │  │ a start waits   │  └───────────────────▶ idle
 *      │                stop │  │                 │ stop
 *      │      it is over     ▼  │                 │
 *      └────────────────── stopping ◀─────────────┘
 *
 * A stop gives up a start that is under way, and one that waits for the end of "stopping". "closed" is the end of the app:
 * nothing starts any more.
 */
export class RecordingTurns<Request, Recording> {
  readonly #work: RecordingWork<Request, Recording>
  #phase: Phase<Request, Recording> = { name: 'idle' }

  constructor(work: RecordingWork<Request, Recording>) {
    this.#work = work
  }

  /** The recording that runs and that nobody has stopped. */
  get running(): Recording | undefined {
    return this.#phase.name === 'recording' ? this.#phase.recording : undefined
  }

  /** The recording that runs or is being ended. */
  get recording(): Recording | undefined {
    return 'recording' in this.#phase ? this.#phase.recording : undefined
  }

  /** The start that a further request has to share or leave alone. */
  get pendingStart(): Readonly<Start<Request>> | undefined {
    if (this.#phase.name === 'starting') return this.#phase.start
    return this.#phase.name === 'stopping' ? this.#phase.next : undefined
  }

  /** Resolves when it records. It fails when it is stopped before, or when there is no room for another recording. */
  async start(request: Request): Promise<void> {
    const phase = this.#phase
    const abort = new AbortController()
    const carryOut = () => this.#carryOut(request, abort.signal)
    if (phase.name === 'idle') {
      const start = { request, abort, outcome: carryOut() }
      this.#phase = { name: 'starting', start }
      await start.outcome
    } else if (phase.name === 'stopping' && !phase.next) {
      phase.next = { request, abort, outcome: phase.pendingStop.then(carryOut) }
      await phase.next.outcome
    } else {
      throw new Error(phase.name === 'closed' ? 'The app is about to quit' : 'Another recording is already active')
    }
  }

  /** Ends whatever runs, starts or waits to start. Resolves when all of it is over. */
  async stop(): Promise<void> {
    const phase = this.#phase
    if (phase.name === 'starting') {
      phase.start.abort.abort()
      // Whoever asked for the start hears of its failure.
      this.#stopUntil(phase.start.outcome.catch(() => undefined))
    } else if (phase.name === 'recording') {
      this.#stopUntil(this.#work.end(phase.recording), phase.recording)
    } else if (phase.name === 'stopping') {
      phase.next?.abort.abort()
      delete phase.next
    }
    await this.whenEnded()
  }

  /** Resolves when what is being ended is over. */
  async whenEnded(): Promise<void> {
    if (this.#phase.name === 'stopping') await this.#phase.pendingStop
  }

  /** Takes note that the running recording has ended by itself. One that is being stopped ends in its own time. */
  endedByItself(): void {
    if (this.#phase.name !== 'recording') return
    const { recording } = this.#phase
    this.#phase = { name: 'idle' }
    this.#work.ended(recording)
  }

  /** Gives everything up at once, for the end of the app. */
  close(): void {
    this.pendingStart?.abort.abort()
    this.#phase = { name: 'closed' }
  }

  async #carryOut(request: Request, signal: AbortSignal): Promise<void> {
    try {
      signal.throwIfAborted()
      const recording = await this.#work.begin(request, signal)
      if (signal.aborted) {
        await this.#work.end(recording)
        this.#work.ended(recording)
        signal.throwIfAborted()
      }
      this.#phase = { name: 'recording', recording }
      this.#work.began(recording)
    } catch (error) {
      if (signal.aborted) throw new Error(START_WITHDRAWN_MESSAGE, { cause: error })
      this.#phase = { name: 'idle' }
      throw error
    }
  }

  #stopUntil(end: Promise<void>, recording?: Recording): void {
    this.#phase = { name: 'stopping', recording, pendingStop: end.then(() => this.#stopped()) }
  }

  #stopped(): void {
    if (this.#phase.name !== 'stopping') return
    const { recording, next } = this.#phase
    this.#phase = next ? { name: 'starting', start: next } : { name: 'idle' }
    if (recording) this.#work.ended(recording)
  }
}
