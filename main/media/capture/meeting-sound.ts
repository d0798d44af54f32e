import { setImmediate as nextTurn, setTimeout as delay } from 'node:timers/promises'
import { audioDurationMs } from '#packages/transcription-protocol/index.ts'
import { subscribeMeetingMediaAudio } from '../../capture/meeting-media-audio.ts'
import { SoundPace } from '../../transcription/sound-pace.ts'
import type { AudioMetadata } from '../session/audio-tally.ts'
import type { MeetingAudioStore } from '../session/audio-store.ts'

/** What was said during a standstill of the app then comes far faster than it can be spoken. */
const CATCH_UP_MS = 250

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
    if (this.#pace.isBehind) await this.#catchUp()
    this.#unsubscribe()
    return await this.#store.finalize()
  }

  /** Settles also when no more comes than is being said: the recording may have ended. */
  async #catchUp(): Promise<void> {
    const wholeMs = this.#pace.heardMs + this.#pace.lateMs
    let heardMs: number
    do {
      heardMs = this.#pace.heardMs
      // By the time of a turn that took long, the pause would be over already.
      await nextTurn()
      await delay(CATCH_UP_MS)
    } while (this.#pace.heardMs < wholeMs && this.#pace.heardMs - heardMs > 2 * CATCH_UP_MS)
  }
}
