import { audioDurationMs } from '#packages/transcription-protocol/index.ts'
import { subscribeMeetingMediaAudio } from '../../capture/meeting-media-audio.ts'
import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { DELAY_MS, SoundPace } from '../../transcription/sound-pace.ts'
import { salvageAudio } from '../export/salvage-audio.ts'
import type { AudioMetadata } from '../session/audio-tally.ts'
import type { MeetingAudioStore } from '../session/audio-store.ts'

/** The sound of a video: that of the meeting's recording, which runs anyway. */
export class MeetingSound {
  readonly #store: MeetingAudioStore
  readonly #pace = new SoundPace()
  readonly #unsubscribe: () => void

  constructor(store: MeetingAudioStore) {
    this.#store = store
    this.#unsubscribe = subscribeMeetingMediaAudio((packet) => {
      this.#pace.note(audioDurationMs(packet.pcm16.byteLength, packet.channels))
      // A packet is refused only after a failure, of which the store has told.
      store.append(packet).catch(() => {})
    })
  }

  /**
   * Completes its files when all has come that was said until now. After a standstill of the app that is still on its way. The page can
   * have ended the video before, and of what was said since then nothing is kept.
   */
  async finalize(endedAt = Infinity): Promise<AudioMetadata> {
    const pace = this.#pace
    const wholeMs = pace.heardMs + pace.lateMs
    // The recording may have ended, and then no more comes.
    if (pace.isBehind) await pace.catchUp(() => pace.heardMs >= wholeMs)
    this.#unsubscribe()
    const frames = Math.round((pace.heardUntil(endedAt + DELAY_MS) * SAMPLE_RATE) / 1000)
    const audio = await this.#store.finalize()
    if (frames >= audio.frames) return audio
    const shortened = await salvageAudio(this.#store.folder, frames).catch(() => undefined)
    // An export puts partial sound in order.
    return shortened ? { ...shortened, partial: audio.partial } : { ...audio, partial: true }
  }
}
