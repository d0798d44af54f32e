import { START_WITHDRAWN_MESSAGE } from '#shared/recording/recording-state.ts'
import type { RecordingList } from './recording-list.ts'
import type { RecordingNeeds } from './recording-needs.ts'
import type { Recording, RecordingStart } from './recording.ts'
import type { Writing } from './writing.ts'

export interface RecordingWriterParts {
  /** Resolves when the recording is being written down. Once the signal aborts it gives up. After a failure nothing of it is left running. */
  write: (recording: Recording, request: RecordingStart, signal: AbortSignal) => Promise<Writing>
  onWriting: (writing: Writing) => void
  /** Resolves when the last words are here, or will not come. It never fails. */
  finish: (writing: Writing) => Promise<void>
  onWritten: (writing: Writing, end: Recording['end']) => void
}

interface RecordingWriterTools extends RecordingWriterParts {
  recordings: RecordingList
  needs: RecordingNeeds
}

/** Writes recordings down, one at a time, each from its start to its last word or until it breaks off. */
export class RecordingWriter {
  readonly #tools: RecordingWriterTools
  /** Settles when nothing is being written down any more, nor begun. */
  #whenFree: Promise<unknown> = Promise.resolve()

  constructor(tools: RecordingWriterTools) {
    this.#tools = tools
  }

  /** Resolves when it records. It fails when it is stopped before: then what was said is written down. */
  async start(recording: Recording, request: RecordingStart): Promise<void> {
    if (this.#tools.recordings.isClosed) throw new Error('The app is about to quit')
    this.#tools.needs.noteStart(recording)
    const abort = new AbortController()
    const outcome = this.#whenFree.then(() => this.#write(recording, request, abort.signal))
    recording.start = { request, abort, outcome }
    this.#whenFree = outcome.catch(() => undefined)
    await outcome
  }

  /** Resolves when its last word is written down, or it has to go on later. */
  finish(recording: Recording, writing: Writing): Promise<void> {
    writing.lastWords ??= this.#tools.finish(writing).then(() => this.noteWritten(recording, writing))
    this.#whenFree = Promise.allSettled([this.#whenFree, writing.lastWords])
    return writing.lastWords
  }

  /** Nothing more of it comes now. */
  noteWritten(recording: Recording, writing: Writing): void {
    const { recordings, needs, onWritten } = this.#tools
    recording.writing = undefined
    // The meeting is finished with its last word, not each time that a part of it is written down.
    const hasMore = writing.isOver && !recording.sound.isEmpty
    onWritten(writing, hasMore ? 'stop' : recording.end)
    if (recording.end) this.#keepRest(recording)
    else if (recording.need && recording.facts.meetingId !== null) needs.goOnLater(recording, writing)
    else {
      recordings.remove(recording)
      needs.tellOfEnd(recording.interruption)
    }
    needs.noteWritten(recording)
    needs.look()
  }

  async #write(recording: Recording, request: RecordingStart, signal: AbortSignal): Promise<void> {
    const { recordings, needs, write, onWriting } = this.#tools
    try {
      // The user may wish otherwise by now.
      signal.throwIfAborted()
      const writing = await write(recording, request, signal)
      recording.writing = writing
      recording.note({
        isPartWritten: true,
        session: writing.session,
        meetingTitle: writing.details.meetingTitle ?? recording.facts.meetingTitle
      })
      needs.noteWriting(recording)
      onWriting(writing)
      if (signal.aborted || recording.end) await this.finish(recording, writing)
    } catch (error) {
      // Nobody can ask for it again.
      if (recording.facts.meetingId === null) recordings.remove(recording)
      if (!signal.aborted) throw error
    } finally {
      if (recording.start?.request === request) recording.start = undefined
    }
    if (signal.aborted || recording.end) throw new Error(START_WITHDRAWN_MESSAGE)
  }

  /** What could not be written down waits for its turn. */
  #keepRest(recording: Recording): void {
    const { recordings } = this.#tools
    const { meetingId, account } = recording.facts
    const isSame = (other: Recording) =>
      other !== recording && other.facts.account === account && (other.isOf(meetingId) || recording.isOf(other.facts.meetingId))
    // The meeting may be wanted again by now.
    const next = recordings.all.find(isSame)
    next?.sound.putBefore(recording.sound)
    if (recording.sound.isEmpty || meetingId === null) recordings.remove(recording)
  }
}
