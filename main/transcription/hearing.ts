import type { EventEmitter } from 'node:events'
import { audioDurationMs, sourceAudioBytesPerMs } from '#packages/transcription-protocol/index.ts'
import { type CaptureMode, type CaptureSelection, channelsForMode } from '#shared/recording/capture-mode.ts'
import { isHeadphonesConnected } from '../capture/audio-output.ts'
import { CAPTURE_EVENTS, type CaptureEventMap } from '../capture/capture-events.ts'
import type { AudioCaptureEngine } from '../capture/engine/audio-capture-engine.ts'
import { clearRecordingTags, setRecordingTags } from '../core/errors/error-reporting.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { log } from './provider-log.ts'
import type { SoundLog } from './sound-log.ts'
import { DELAY_MS, SoundPace } from './sound-pace.ts'

/** A microphone comes back without a word, and looking for it costs little. */
const LISTEN_AGAIN_MS = 2000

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
  #pace = new SoundPace()
  /** Where in what the microphone brings its own part lies, as far as that was long ago. What was said between two parts is nobody's. */
  #fromMs = 0
  #toMs = Infinity
  /** When its Stop was pressed. */
  #stoppedAt = Infinity
  /** The one from which it takes over the open microphone. */
  #earlier: Hearing | undefined
  /** The one that waits for its end, and then goes on with the open microphone. */
  #next: Hearing | undefined
  /** Is there from when the microphone breaks off until it is heard again. */
  #nextTry: NodeJS.Timeout | undefined

  /** What it hears follows what is in the log. The one before ends with what was said until the press on the button. */
  constructor(tools: HearingTools, wishes: EchoCancellationWishes, log: SoundLog, earlier?: Hearing, pressedAt = Date.now()) {
    this.#tools = tools
    this.log = log
    if (earlier) this.#whenFree = earlier.#makeWay(this, pressedAt)
    this.opened = this.#open(wishes)
  }

  /** Nobody has closed it yet, though its microphone may have broken off. */
  get isOpen(): boolean {
    return this.#isOpen
  }

  /** Whether more is to be expected, be it only what was said before it was closed. */
  get isListening(): boolean {
    return this.#hasEngine ? !this.#nextTry : this.#earlier?.isListening === true
  }

  /** How much its microphone has delivered. */
  get heardMs(): number {
    return this.#pace.heardMs
  }

  get mode(): CaptureMode {
    return this.#mode
  }

  /** Listens anew in this mode. When that fails it tries again, for as long as it is open. */
  changeMode(mode: CaptureMode): void {
    if (!this.#hasEngine) return
    const owner = this.#stopCapture()
    try {
      owner.#listen(mode)
    } catch (error) {
      log.error('Failed to start capture: %s', messageOf(error, String(error)))
      owner.#breakOff()
    }
  }

  /** Closes the microphone when all is in the log that was said until the Stop. After a standstill of the app that is still to come. */
  finish(stoppedAt = Date.now()): Promise<void> {
    if (!this.#isOpen) return this.#whenFree
    this.#stoppedAt = stoppedAt
    this.#endAtStop()
    if (this.#hasEngine) this.log.dropLast(this.#pace.heardMs - this.#toMs)
    if (this.isListening && this.#pace.isBehind) {
      // What was said since can be the next one's, whose button was pressed meanwhile, too.
      const wholeMs = this.#pace.heardMs + this.#pace.lateMs
      const isWhole = () => !this.#hasEngine || (!this.#heir && this.#pace.heardMs >= wholeMs)
      this.#whenFree = this.#whenFree.then(() => this.#pace.catchUp(isWhole)).then(() => this.close())
    } else this.close()
    this.#isOpen = false
    return this.#whenFree
  }

  /** Closes the microphone at once. What was heard stays in the log. */
  close(): void {
    this.#isOpen = false
    if (!this.#hasEngine) {
      // It may still wait for its part.
      this.#toMs = this.#fromMs
      return
    }
    // The last of what was heard comes with the stop, and some of that can be the next one's.
    if (this.#toMs === Infinity) this.#next = undefined
    try {
      this.#tools.engine.stop()
    } catch (error) {
      log.error('Failed to stop capture:', error)
    }
    clearRecordingTags()
    this.#owner.#leaveEngine()
  }

  async #open(wishes: EchoCancellationWishes): Promise<void> {
    const { engine, selectCapture } = this.#tools
    await this.#whenFree
    this.#earlier = undefined
    // It goes on where the one before has left off.
    if (this.#hasEngine) return
    const { mode, topology } = await selectCapture(wishes)
    if (!this.#isOpen) throw new Error('The microphone is not wanted any more')
    this.#pace = new SoundPace()
    this.#fromMs = 0
    this.#takeEngine()
    const { echoCancellationSameDeviceBypass: sameDeviceBypass, echoCancellationStockConfig: stockConfig } = wishes
    engine.configureEchoCancellation(topology === 'native-aec', { sameDeviceBypass, stockConfig })
    this.#listen(mode)
    // Whoever has the engine by then follows the devices.
    engine.watchForModeChanges(() => engine.listenerCount(CAPTURE_EVENTS.MODE_CHANGE_REQUESTED) > 0)
  }

  #takeEngine(): void {
    this.#hasEngine = true
    this.#tools.engine
      .on(CAPTURE_EVENTS.AUDIO, this.#hear)
      .on(CAPTURE_EVENTS.MODE_CHANGE_REQUESTED, this.#followDevices)
      .on(CAPTURE_EVENTS.ERROR, this.#breakOff)
  }

  #leaveEngine(): void {
    clearTimeout(this.#nextTry)
    this.#hasEngine = false
    this.#tools.engine
      .off(CAPTURE_EVENTS.AUDIO, this.#hear)
      .off(CAPTURE_EVENTS.MODE_CHANGE_REQUESTED, this.#followDevices)
      .off(CAPTURE_EVENTS.ERROR, this.#breakOff)
    this.onNews()
  }

  /** Once that was long ago, what was said since may be coming. */
  #endAtStop(): void {
    if (this.#toMs === Infinity && isLongAgo(this.#stoppedAt)) this.#toMs = this.#pace.heardUntil(this.#stoppedAt + DELAY_MS)
  }

  /** Ends with what was said until the press on the button of the next one, which may be long ago. */
  #makeWay(next: Hearing, pressedAt: number): Promise<void> {
    const isFree = this.finish()
    if (!this.isListening) return isFree
    this.#next = next
    next.#earlier = this
    next.#pace = this.#pace
    next.#fromMs = this.#pace.heardUntil(pressedAt)
    this.#endAtStop()
    if (isLongAgo(pressedAt)) this.#toMs = Math.min(this.#toMs, next.#fromMs)
    return isFree
  }

  /** The one that goes on with the open microphone, unless it was closed while it waited. */
  get #heir(): Hearing | undefined {
    const next = this.#next
    return next && next.#toMs <= next.#fromMs ? next.#heir : next
  }

  /** Whoever has the engine by now. */
  get #owner(): Hearing {
    return this.#hasEngine || !this.#next ? this : this.#next.#owner
  }

  /** Answers who listens from now on: with the last of what was heard it can become the next one's turn. */
  #stopCapture(): Hearing {
    this.#tools.engine.stopCapture()
    return this.#owner
  }

  /** While the microphone is opened anew, the next one would miss something. */
  #handOver(next: Hearing): void {
    this.#leaveEngine()
    next.#takeEngine()
    next.#mode = this.#mode
    next.log.beginTake(this.#mode)
  }

  /** Begins another take. */
  #listen(mode: CaptureMode): void {
    clearTimeout(this.#nextTry)
    this.#mode = mode
    this.log.beginTake(mode)
    this.#pace.reopen()
    this.#tools.engine.start(mode)
    setRecordingTags({ audioMode: mode, headphonesConnected: isHeadphonesConnected() })
    this.onNews()
  }

  readonly #hear = (chunk: Buffer): void => {
    this.#nextTry = undefined
    this.#endAtStop()
    const next = this.#heir
    const toMs = next ? Math.min(this.#toMs, next.#fromMs) : this.#toMs
    const channels = channelsForMode(this.#mode)
    const bytesUntil = (ms: number) => Math.max(0, Math.floor(ms - this.#pace.heardMs)) * sourceAudioBytesPerMs(channels)
    const [from, to] = [bytesUntil(this.#fromMs), bytesUntil(toMs)]
    const passed = next ? chunk.subarray(0, to) : chunk
    if (passed.byteLength > 0) this.#pace.note(audioDurationMs(passed.byteLength, channels))
    const own = passed.subarray(from, to)
    if (own.byteLength > 0) this.log.add({ chunk: own, wallMs: Date.now(), speakerBacklogMs: this.#tools.engine.speakerBacklogMs() })
    this.onNews()
    if (!next || passed.byteLength === chunk.byteLength) return
    this.#handOver(next)
    next.#hear(chunk.subarray(passed.byteLength))
  }

  readonly #followDevices = ({ mode }: { mode: CaptureMode }): void => this.changeMode(mode)

  /** The microphone may be back in a moment. Until then nothing is heard, and the recording decides whether it waits for that. */
  readonly #breakOff = (): void => {
    const owner = this.#stopCapture()
    owner.#nextTry = setTimeout(() => owner.changeMode(owner.#mode), LISTEN_AGAIN_MS)
    owner.onNews()
  }
}

/** Whether the app has stood still since, and what was said later may have been heard. */
function isLongAgo(pressedAt: number): boolean {
  return Date.now() - pressedAt > DELAY_MS
}
