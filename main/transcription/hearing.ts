import type { EventEmitter } from 'node:events'
import { setImmediate as nextTurn, setTimeout as delay } from 'node:timers/promises'
import { audioDurationMs } from '#packages/transcription-protocol/index.ts'
import { type CaptureMode, type CaptureSelection, channelsForMode } from '#shared/recording/capture-mode.ts'
import { isHeadphonesConnected } from '../capture/audio-output.ts'
import { CAPTURE_EVENTS, type CaptureEventMap } from '../capture/capture-events.ts'
import type { AudioCaptureEngine } from '../capture/engine/audio-capture-engine.ts'
import { clearRecordingTags, setRecordingTags } from '../core/errors/error-reporting.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { log } from './provider-log.ts'
import type { SoundLog } from './sound-log.ts'

/** A microphone comes back without a word, and looking for it costs little. */
const LISTEN_AGAIN_MS = 2000
/** Sound comes ten times a second. After so long without any, the app or the machine has stood still. */
const STANDSTILL_MS = 500
/** What was heard meanwhile then comes far faster than it can be spoken. */
const CATCH_UP_MS = 250
const LOOK_INTERVAL_MS = 25
/** So long the last piece before a standstill may have been due. */
const PIECE_MS = 100

/** The capture engine, or one that plays it in a test. */
export type CaptureEngine = EventEmitter<CaptureEventMap> & Omit<AudioCaptureEngine, keyof EventEmitter>

export interface EchoCancellationWishes {
  echoCancellation: boolean
  /** Let the sound through as it is while one device, such as a headset, is microphone and output. */
  echoCancellationSameDeviceBypass: boolean
  /** Run the echo canceller with its maker's settings. */
  echoCancellationStockConfig: boolean
}

export interface HearingTools {
  engine: CaptureEngine
  selectCapture: (wishes: EchoCancellationWishes) => Promise<CaptureSelection>
}

/** The open microphone, from the press on the button to the stop. What it hears goes into the log of its recording. */
export class Hearing {
  readonly log: SoundLog
  /** Resolves when the microphone is open, and fails with its error. */
  readonly opened: Promise<void>
  /** Called when there is something new in the log, or nothing more to expect. */
  onNews = () => {}
  readonly #tools: HearingTools
  #mode: CaptureMode = 'mic-only'
  #isOpen = true
  /** Whether it has the engine, which serves one at a time. */
  #hasEngine = false
  /** Resolves when another one may have the engine. */
  #whenFree = Promise.resolve()
  /** The one that waits for this one's end, and then goes on with the open microphone. */
  #next: Hearing | undefined
  /** Is there from when the microphone breaks off until it is heard again. */
  #nextTry: NodeJS.Timeout | undefined
  /** When something was heard last, and how much there was in all. */
  #heardAt = performance.now()
  #heardMs = 0

  /** What it hears follows what is in the log. It begins when the one before is finished. */
  constructor(tools: HearingTools, wishes: EchoCancellationWishes, log: SoundLog, earlier?: Hearing) {
    this.#tools = tools
    this.log = log
    if (earlier) {
      this.#whenFree = earlier.finish()
      earlier.#next = this
    }
    this.opened = this.#open(wishes)
  }

  /** Nobody has closed it yet, though its microphone may have broken off. */
  get isOpen(): boolean {
    return this.#isOpen
  }

  /** Whether more is to be expected, be it only what was said before it was closed. */
  get isListening(): boolean {
    return this.#hasEngine && !this.#nextTry
  }

  get mode(): CaptureMode {
    return this.#mode
  }

  /** Listens anew in this mode. When that fails it tries again, for as long as it is open. */
  changeMode(mode: CaptureMode): void {
    this.#tools.engine.stopCapture()
    try {
      this.#listen(mode)
    } catch (error) {
      log.error('Failed to start capture: %s', messageOf(error, String(error)))
      this.#breakOff()
    }
  }

  /** Closes the microphone when all is in the log that was said until now. After a standstill of the app that is still to come. */
  finish(): Promise<void> {
    if (!this.#isOpen) return this.#whenFree
    if (this.#isBehind) this.#whenFree = this.#catchUp().then(() => this.#handOver())
    else this.close()
    this.#isOpen = false
    return this.#whenFree
  }

  /** Closes the microphone at once. What was heard stays in the log. */
  close(): void {
    this.#isOpen = false
    if (!this.#hasEngine) return
    clearTimeout(this.#nextTry)
    const { engine } = this.#tools
    try {
      // The last of what was heard comes with the stop.
      engine.stop()
    } catch (error) {
      log.error('Failed to stop capture:', error)
    }
    clearRecordingTags()
    this.#leaveEngine()
  }

  async #open(wishes: EchoCancellationWishes): Promise<void> {
    const { engine, selectCapture } = this.#tools
    await this.#whenFree
    // It goes on where the one before has left off.
    if (this.#hasEngine) return
    const { mode, topology } = await selectCapture(wishes)
    if (!this.#isOpen) throw new Error('The microphone is not wanted any more')
    this.#takeEngine()
    const { echoCancellationSameDeviceBypass: sameDeviceBypass, echoCancellationStockConfig: stockConfig } = wishes
    engine.configureEchoCancellation(topology === 'native-aec', { sameDeviceBypass, stockConfig })
    this.#listen(mode)
    // Whoever has the engine by then follows the devices.
    engine.watchForModeChanges(() => engine.listenerCount(CAPTURE_EVENTS.MODE_CHANGE_REQUESTED) > 0)
  }

  #takeEngine(): void {
    this.#hasEngine = true
    this.#heardAt = performance.now()
    this.#tools.engine
      .on(CAPTURE_EVENTS.AUDIO, this.#hear)
      .on(CAPTURE_EVENTS.MODE_CHANGE_REQUESTED, this.#followDevices)
      .on(CAPTURE_EVENTS.ERROR, this.#breakOff)
  }

  #leaveEngine(): void {
    this.#hasEngine = false
    this.#tools.engine
      .off(CAPTURE_EVENTS.AUDIO, this.#hear)
      .off(CAPTURE_EVENTS.MODE_CHANGE_REQUESTED, this.#followDevices)
      .off(CAPTURE_EVENTS.ERROR, this.#breakOff)
    this.onNews()
  }

  /** What was said since belongs to the next one, which would miss some of it while the microphone is opened anew. */
  #handOver(): void {
    const next = this.#next
    if (!next?.isOpen || this.#isBehind || !this.isListening) return this.close()
    this.#leaveEngine()
    next.#takeEngine()
    next.#mode = this.#mode
    next.log.beginTake(this.#mode)
  }

  /** Whether the app has stood still, so that what was said until now is still to come. */
  get #isBehind(): boolean {
    return this.isListening && performance.now() - this.#heardAt > STANDSTILL_MS
  }

  /** Resolves when that has come, or when no more comes than is being said. */
  async #catchUp(): Promise<void> {
    const wholeMs = this.#heardMs + performance.now() - this.#heardAt - PIECE_MS
    let heardMs: number
    do {
      heardMs = this.#heardMs
      // By the time of a turn that took long, the pause would be over already.
      await nextTurn()
      for (let ms = 0; ms < CATCH_UP_MS && this.#heardMs < wholeMs; ms += LOOK_INTERVAL_MS) await delay(LOOK_INTERVAL_MS)
    } while (this.#heardMs < wholeMs && this.#heardMs - heardMs > 2 * CATCH_UP_MS)
  }

  /** Begins another take. */
  #listen(mode: CaptureMode): void {
    clearTimeout(this.#nextTry)
    this.#mode = mode
    this.log.beginTake(mode)
    this.#tools.engine.start(mode)
    setRecordingTags({ audioMode: mode, headphonesConnected: isHeadphonesConnected() })
    this.onNews()
  }

  readonly #hear = (chunk: Buffer): void => {
    this.#nextTry = undefined
    this.#heardAt = performance.now()
    this.#heardMs += audioDurationMs(chunk.byteLength, channelsForMode(this.#mode))
    this.log.add({ chunk, wallMs: Date.now(), speakerBacklogMs: this.#tools.engine.speakerBacklogMs() })
    this.onNews()
  }

  readonly #followDevices = ({ mode }: { mode: CaptureMode }): void => this.changeMode(mode)

  /** The microphone may be back in a moment. Until then nothing is heard, and the recording decides whether it waits for that. */
  readonly #breakOff = (): void => {
    this.#tools.engine.stopCapture()
    this.#nextTry = setTimeout(() => this.changeMode(this.#mode), LISTEN_AGAIN_MS)
    this.onNews()
  }
}
