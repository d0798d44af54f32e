import { audioDurationMs } from '#packages/transcription-protocol/index.ts'
import { subscribeMeetingMediaAudio } from '../../capture/meeting-media-audio.ts'
import { SoundPace } from '../../transcription/sound-pace.ts'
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

  /** Completes its files when all has come that was said until now. After a standstill of the app that is still on its way. */
  async finalize(): Promise<AudioMetadata> {
    const pace = this.#pace
    const wholeMs = pace.heardMs + pace.lateMs
    // The recording may have ended, and then no more comes.
    if (pace.isBehind) await pace.catchUp(() => pace.heardMs >= wholeMs)
    this.#unsubscribe()
    return await this.#store.finalize()
  }
}
