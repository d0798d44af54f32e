import {
  compareWindowProgress,
  epochScopeKeyOf,
  windowKeyOf,
  type RealtimeTranscriptEvent,
  type TranscriptWindowIdentity
} from '#packages/transcription-protocol/index.ts'
import type { LiveTranscriptEntry } from '#shared/windows/live-transcript.ts'
import { reduceLiveEntries } from '#shared/recording/reduce-live-entries.ts'

/** The lines that `reduceLiveEntries` gives, kept so that a piece of speech costs no more in the fourth hour than in the first. */
export class LiveEntryList {
  readonly #finals: LiveTranscriptEntry[] = []
  readonly #finalWindows = new Set<string>()
  readonly #furthestFinals = new Map<string, TranscriptWindowIdentity>()
  /** All that the reducer has to see: the pending lines, and of each run of finals between them the last. */
  #outline: readonly LiveTranscriptEntry[] = []
  #entries: readonly LiveTranscriptEntry[] | undefined

  /** The same list until something changes. It is put together only when somebody looks. */
  get entries(): readonly LiveTranscriptEntry[] {
    return (this.#entries ??= this.#unfoldOutline())
  }

  /** Whether the lines have changed. */
  add(speech: RealtimeTranscriptEvent): boolean {
    if (this.#isTooLate(speech)) return false
    const next = reduceLiveEntries(this.#outline, speech)
    if (next === this.#outline) return false
    if (!speech.isPartial) this.#keepFinal(next.at(-1)!)
    this.#setOutline(next)
    return true
  }

  /** Drops the lines that are not final. Whether there were any. */
  dropPending(): boolean {
    if (this.#outline.every(({ isFinal }) => isFinal)) return false
    this.#setOutline(this.#finals.slice(-1))
    return true
  }

  /** What the reducer would refuse because of a final that the outline has left out. */
  #isTooLate({ window, isPartial }: RealtimeTranscriptEvent): boolean {
    if (!window) return false
    return isPartial ? !this.#isAheadOfFinals(window) : this.#finalWindows.has(windowKeyOf(window))
  }

  #isAheadOfFinals(window: TranscriptWindowIdentity): boolean {
    const furthest = this.#furthestFinals.get(epochScopeKeyOf(window))
    return !furthest || compareWindowProgress(window, furthest) > 0
  }

  #keepFinal(final: LiveTranscriptEntry): void {
    this.#finals.push(final)
    if (!final.window) return
    this.#finalWindows.add(windowKeyOf(final.window))
    if (this.#isAheadOfFinals(final.window)) this.#furthestFinals.set(epochScopeKeyOf(final.window), final.window)
  }

  #setOutline(lines: readonly LiveTranscriptEntry[]): void {
    this.#outline = lines.filter((line, index) => !(line.isFinal && lines[index + 1]?.isFinal))
    this.#entries = undefined
  }

  #unfoldOutline(): LiveTranscriptEntry[] {
    const entries = this.#finals.slice()
    let place = 0
    for (const line of this.#outline) {
      if (line.isFinal) place = entries.lastIndexOf(line) + 1
      else entries.splice(place++, 0, line)
    }
    return entries
  }
}
