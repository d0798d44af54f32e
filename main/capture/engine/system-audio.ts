/*
 * Brings in the computer's sound through one held source, either a process tap or a helper
 * program, and keeps the shared status up to date. A start asks which method the machine has,
 * writes it to the status and sets up the source. The first sign of sound turns the state to
 * active and ends the wait for the silence warning. If the tap falls back, the helper replaces it
 * as the source, so that a later stop or read-on reaches the helper.
 */
import { detach } from '../../core/detach.ts'
import { addRecordingBreadcrumb } from '../../core/errors/error-reporting.ts'
import { getSystemAudioCaptureMethod } from '../../core/sound/system-audio-method.ts'
import { AudioHelperProcess } from './audio-helper-process.ts'
import type { AudioRoute } from './audio-route.ts'
import { log } from './engine-log.ts'
import type { Microphone } from './microphone.ts'
import type { NativeTeardowns } from './native-teardowns.ts'
import { ProcessTap } from './process-tap.ts'
import type { SystemAudioStatus } from './system-audio-status.ts'

/** After this long without the computer's own sound, its absence is logged. */
const SPEAKER_TIMEOUT_MS = 5000

export interface SystemAudioTools {
  status: SystemAudioStatus
  route: AudioRoute
  teardowns: NativeTeardowns
  microphone: Microphone
  /** Whole samples of one channel. */
  onAudio: (pcm: Buffer) => void
}

/** The computer's own sound in one run of capture, by whichever way this machine has. */
export class SystemAudio {
  readonly #tools: SystemAudioTools
  readonly #speakerTimeoutId: NodeJS.Timeout
  #source: ProcessTap | AudioHelperProcess | undefined

  constructor(tools: SystemAudioTools) {
    this.#tools = tools
    // The wait begins when the object is made, not at the start, and also runs when there is no
    // capture method. Only flowing sound or a stop ends it.
    this.#speakerTimeoutId = setTimeout(() => {
      addRecordingBreadcrumb({ message: 'speaker_stream_silent_after_5s', level: 'warning' })
      log.warn('Speaker stream produced no data after %dms — padding with silence', SPEAKER_TIMEOUT_MS)
    }, SPEAKER_TIMEOUT_MS)
  }

  /** Also after a stop, as long as a start can't be called off. */
  get isHeld(): boolean {
    return this.#source?.isHeld ?? false
  }

  start(): void {
    const method = getSystemAudioCaptureMethod()
    const { status, teardowns } = this.#tools
    status.systemAudioMethod = method
    status.state = method === 'none' ? 'unavailable' : 'starting'
    if (method === 'none') log.warn('No system-audio capture method available; speaker channel disabled')
    else if (method === 'process-tap') teardowns.afterNativeTeardown(() => this.#startSystemAudioViaProcessTap())
    else this.#startHelper(method)
    log.info('Started dual capture: mic (Sox) + speaker (%s)', method)
  }

  /**
   * The source is kept after it is stopped, because isHeld goes on asking it.
   */
  stop(): void {
    clearTimeout(this.#speakerTimeoutId)
    this.#source?.stop()
  }

  /** Goes on with what has waited for the microphone. */
  readOn(): void {
    if (this.#source instanceof AudioHelperProcess) this.#source.readOn()
  }

  #startSystemAudioViaProcessTap(): void {
    const tap = new ProcessTap({
      ...this.#tools,
      // This must stand after the spread, or the tools' own onAudio would win and the state would
      // not turn active.
      onAudio: (pcm) => {
        this.#noteFlowing()
        this.#tools.onAudio(pcm)
      },
      onFallback: () => this.#startHelper('screencapturekit')
    })
    this.#source = tap
    detach(tap.start(), 'start the process tap')
  }

  #startHelper(method: 'screencapturekit' | 'wasapi-loopback'): void {
    const { status, onAudio } = this.#tools
    const helper = new AudioHelperProcess(method, status, () => this.#noteFlowing(), onAudio)
    this.#source = helper
    detach(helper.start(), 'start the helper program')
  }

  /**
   * The tap's path comes here with each chunk, so all but the first leave at once while the state
   * is active.
   */
  #noteFlowing(): void {
    const { status } = this.#tools
    if (status.state === 'active') return
    status.state = 'active'
    clearTimeout(this.#speakerTimeoutId)
    log.info('Speaker stream active — interleaving mic + speaker')
  }
}
