import { audioDurationMs } from '#packages/transcription-protocol/index.ts'
import { subscribeMeetingMediaAudio } from '../../capture/meeting-media-audio.ts'
import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { SoundPace } from '../../transcription/sound-pace.ts'
import { shortenAudio } from '../export/salvage-audio.ts'
import type { AudioMetadata } from '../session/audio-tally.ts'
import type { MeetingAudioStore } from '../session/audio-store.ts'

/** What is said comes up to so much later. */
const DELAY_MS = 1000
const MARK_INTERVAL_MS = 1000

/** The sound of a video: that of the meeting's recording, which runs anyway. */
export class MeetingSound {
  readonly #store: MeetingAudioStore
  readonly #pace = new SoundPace()
  readonly #unsubscribe: () => void
  /** How much was heard by when, on the clock of the day and on the one that nobody sets. None is made while some is still to come. */
  readonly #marks = [{ clock: Date.now(), at: performance.now(), heardMs: 0 }]
  #nextMarkAt = 0

  constructor(store: MeetingAudioStore) {
    this.#store = store
    this.#unsubscribe = subscribeMeetingMediaAudio((packet) => {
      this.#pace.note(audioDurationMs(packet.pcm16.byteLength, packet.channels))
      this.#mark()
      // A packet is refused only after a failure, of which the store has told.
      store.append(packet).catch(() => {})
    })
  }

  /**
   * Completes its files when all has come that was said until now. After a standstill of the app that is still on its way. The page can
   * have ended the video long ago, and of what was said since nothing is kept.
   */
  async finalize(endedAt = Infinity): Promise<AudioMetadata> {
    const pace = this.#pace
    const wholeMs = pace.heardMs + pace.lateMs
    // The recording may have ended, and then no more comes.
    if (pace.isBehind) await pace.catchUp(() => pace.heardMs >= wholeMs)
    this.#unsubscribe()
    const audio = await this.#store.finalize()
    const frames = Math.round((this.#heardUntil(endedAt + DELAY_MS) * SAMPLE_RATE) / 1000)
    if (frames >= audio.frames) return audio
    const shortened = await shortenAudio(this.#store.folder, frames).catch(() => undefined)
    // An export puts partial sound in order.
    return shortened ? { ...shortened, partial: audio.partial } : { ...audio, partial: true }
  }

  #mark(): void {
    const { isBehind, lateMs, heardMs } = this.#pace
    const at = performance.now()
    // On a busy machine the rest can be slow, but hardly takes longer than it was spoken.
    if (isBehind) this.#nextMarkAt = at + lateMs
    if (at < this.#nextMarkAt) return
    this.#marks.push({ clock: Date.now(), at, heardMs })
    this.#nextMarkAt = at + MARK_INTERVAL_MS
  }

  /** How much will have been heard of what was said until then. */
  #heardUntil(time: number): number {
    const clockAhead = Date.now() - performance.now()
    // The clock can have been set since, or the computer has slept. Nothing that was said before may be lost for that.
    const sinceMs = ({ clock, at }: { clock: number; at: number }) => time - Math.min(clock, at + clockAhead)
    const mark = this.#marks.findLast((each) => sinceMs(each) >= 0)
    return mark ? mark.heardMs + sinceMs(mark) : Infinity
  }
}
