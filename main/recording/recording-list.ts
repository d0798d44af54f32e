import type { GatewayRecordingProvider } from '../transcription/gateway-recording-provider.ts'
import type { Recording } from './recording.ts'
import type { Writing } from './writing.ts'

export interface RecordingListParts {
  provider: Pick<GatewayRecordingProvider, 'isRecordingActive'>
  /** Who is signed in; empty when nobody is. */
  account: () => string
}

/** Which recordings there are, and whose turn it is. */
export class RecordingList {
  readonly #parts: RecordingListParts
  #all: readonly Recording[] = []
  /** The app is about to quit, and nothing begins any more. */
  isClosed = false

  constructor(parts: RecordingListParts) {
    this.#parts = parts
  }

  /** Who is signed in; empty when nobody is. */
  get account(): string {
    return this.#parts.account()
  }

  /** Those that are over stand in the order of their turns. */
  get all(): readonly Recording[] {
    return this.#all
  }

  /** The recording that has the microphone, unless that is missing. */
  get heard(): Recording | undefined {
    return this.#all.find(({ end }) => !end)
  }

  /** The recording that is being written down, be it only its last words. */
  get written(): Recording | undefined {
    return this.#all.find(({ writing }) => writing)
  }

  get writing(): Writing | undefined {
    return this.written?.writing
  }

  /** The same, unless somebody has ended it. */
  get running(): Writing | undefined {
    return this.writing?.lastWords ? undefined : this.writing
  }

  /** The recording whose start a further request has to share or leave alone. */
  get starting(): Recording | undefined {
    return this.#all.find(({ start }) => start)
  }

  /** The recording that ended last, until its last word is written down. */
  get left(): Recording | undefined {
    return this.#all.findLast(({ end }) => end)
  }

  /** The recordings that wait for something, the one that is heard first. What others have said is none of this user's business. */
  get waiting(): Recording[] {
    const { heard, account } = this
    // Until the last of it is heard, a recording that has just ended can be void.
    const over = this.#all.filter(({ end, facts, hearing, isVoid }) => end && facts.account === account && !(hearing && isVoid))
    return [...(heard ? [heard] : []), ...over].filter(({ writing }) => !writing)
  }

  /** The recording whose turn it is. One that is over and has no meeting keeps no others waiting. */
  get next(): Recording | undefined {
    return this.waiting.find(({ end, need }) => !end || need !== 'meeting')
  }

  /** This user's recording of a meeting, but for one that only ends. */
  find(meetingId: string | null): Recording | undefined {
    const { account } = this
    const isEnding = ({ writing }: Recording) => writing && (writing.lastWords || !this.#parts.provider.isRecordingActive())
    return this.#all.find(
      (recording) => recording.isOf(meetingId) && ['', recording.facts.account].includes(account) && !isEnding(recording)
    )
  }

  /** This meeting's recording, if it is its turn and its user is there. */
  findToStart(meetingId: string | null): Recording | undefined {
    const { next, account } = this
    const candidates = next?.end ? this.waiting : [next]
    return candidates.find((recording) => recording?.isOf(meetingId) && recording.facts.account === account)
  }

  /** Adds it, or has it wait for its turn behind the others. */
  putLast(recording: Recording): void {
    this.#all = [...this.#all.filter((other) => other !== recording), recording]
  }

  letGo(recording: Recording): void {
    this.#all = this.#all.filter((other) => other !== recording)
    recording.close()
  }

  /** What was said for it goes with it. */
  remove(recording: Recording): void {
    this.letGo(recording)
    recording.sound.clear()
  }
}
