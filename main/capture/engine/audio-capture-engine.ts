import { EventEmitter } from 'node:events'
import type { CaptureMode, CaptureTopology } from '#shared/recording/capture-mode.ts'
import type { AudioCaptureDiagnostics } from '#shared/recording/recording-diagnostics.ts'
import { detach } from '../../core/detach.ts'
import { captureException } from '../../core/errors/error-reporting.ts'
import { isHeadphonesConnected } from '../audio-output.ts'
import { CAPTURE_EVENTS, type CaptureEventMap } from '../capture-events.ts'
import { logCaptureRoute } from '../capture-route-log.ts'
import { selectInitialAudioMode } from '../capture-selection.ts'
import { deviceDiagnostics } from '../describe-device.ts'
import type { EchoCancellerPhase } from '../echo-canceller-log.ts'
import { supportsMidRecordingModeChange } from '../../core/sound/system-audio-method.ts'
import { AudioRoute } from './audio-route.ts'
import { CaptureOutput } from './capture-output.ts'
import { EchoCancelledCapture, type EchoCancellationOptions } from './echo-cancelled-capture.ts'
import { log } from './engine-log.ts'
import { Interleaver } from './interleaver.ts'
import { SILENT_LEVELS } from './level-meter.ts'
import { Microphone, type MicrophoneCallbacks } from './microphone.ts'
import { NativeTeardowns } from './native-teardowns.ts'
import { RouteWatch } from './route-watch.ts'
import { SystemAudio } from './system-audio.ts'
import { type GetSystemAudioPermissionDetail, SystemAudioStatus } from './system-audio-status.ts'

/**
 * Captures what a recording hears: the microphone and, in two-channel mode, the computer's own sound beside it. A recording can
 * take several runs, each from a `start` to the next `stopCapture`; `stop` ends it.
 */
export class AudioCaptureEngine extends EventEmitter<CaptureEventMap> {
  readonly #getSystemAudioPermissionDetail: GetSystemAudioPermissionDetail
  readonly #routeWatch = new RouteWatch()
  readonly #teardowns = new NativeTeardowns()
  #currentMode: CaptureMode = 'mic-only'
  #captureTopology: CaptureTopology = 'standard'
  /** Counts the runs. */
  #meetingMediaAudioEpoch = 0

  // Of the recording
  #route = new AudioRoute()
  #status: SystemAudioStatus
  #echoCancelled: EchoCancelledCapture | undefined

  // Of the run
  #output: CaptureOutput | undefined
  #microphone: Microphone | undefined
  #interleaver: Interleaver | undefined
  /** What the microphone heard while the other side of that time was still to be read. */
  #unsent: { pcm: Buffer; delayMs: number }[] = []
  #systemAudio: SystemAudio | undefined

  constructor(getSystemAudioPermissionDetail: GetSystemAudioPermissionDetail) {
    super()
    this.#getSystemAudioPermissionDetail = getSystemAudioPermissionDetail
    this.#status = new SystemAudioStatus(this, getSystemAudioPermissionDetail)
  }

  /** Whether something is captured or about to be. */
  isActive(): boolean {
    return (
      this.#microphone !== undefined ||
      this.#echoCancelled?.isHeld === true ||
      this.#teardowns.nativeStartDeferred ||
      this.#systemAudio?.isHeld === true
    )
  }

  /** Says for the next recording whether two-channel capture takes the echo out of the microphone. */
  configureEchoCancellation(isEnabled: boolean, options: EchoCancellationOptions): void {
    this.#echoCancelled = isEnabled
      ? new EchoCancelledCapture(options, {
          status: this.#status,
          route: this.#route,
          teardowns: this.#teardowns,
          onAudio: (pcm) => this.#output?.emitAudio(pcm),
          onFailure: (phase) => detach(this.#replaceEchoCancelled(phase), 'go on without the echo canceller')
        })
      : undefined
  }

  start(mode: CaptureMode): void {
    this.#currentMode = mode
    this.#meetingMediaAudioEpoch++
    if (mode === 'mic-only') {
      this.#startMicOnlyCapture()
    } else if (this.#echoCancelled && !this.#echoCancelled.echoCancellationFailed) {
      this.#openOutput('native-aec')
      this.#echoCancelled.start()
    } else {
      this.#startDualChannelCapture()
    }
  }

  /** Ends the run, and keeps what belongs to the recording. */
  stopCapture(): void {
    this.#teardowns.forgetWaitingStart()
    this.#echoCancelled?.stopNativeSession()
    this.#microphone?.stop()
    // What the other side said waits for no microphone any more.
    this.#systemAudio?.readOn()
    while (this.#unsent.length > 0) this.#sendNext()
    for (let rest = this.#interleaver?.end(); rest?.length; rest = this.#interleaver?.end()) {
      this.#output?.emitAudio(rest, this.speakerBacklogMs())
    }
    this.#systemAudio?.stop()
    this.#output?.end()
    this.#microphone = undefined
    this.#interleaver = undefined
    this.#output = undefined
    this.#status.state = 'off'
    this.emit(CAPTURE_EVENTS.AUDIO_LEVEL, SILENT_LEVELS)
  }

  stop(): void {
    this.#routeWatch.stop()
    this.stopCapture()
    this.#status = new SystemAudioStatus(this, this.#getSystemAudioPermissionDetail)
    this.#route = new AudioRoute()
  }

  /** From now on a change of the sound devices is followed, whenever the function says that it may be. */
  watchForModeChanges(isEligible: () => boolean): void {
    if (!supportsMidRecordingModeChange()) return
    this.#routeWatch.start(() => {
      if (isEligible()) this.#followRoute()
    })
  }

  speakerBacklogMs(): number {
    return this.#interleaver?.backlogMs ?? 0
  }

  captureDiagnostics(): AudioCaptureDiagnostics {
    const { lastRoute } = this.#route
    const isNative = this.#captureTopology === 'native-aec'
    const status = this.#status
    return {
      mode: this.#currentMode,
      topology: this.#captureTopology,
      mic: {
        source: isNative ? 'native-aec' : 'sox',
        device: deviceDiagnostics(lastRoute?.route?.input),
        firstDataAfterMs: this.#microphone?.firstDataAfterMs ?? null
      },
      systemAudio: {
        permission: status.permission ?? null,
        processTapAttempts: status.processTapAttempts,
        lastFailure: status.lastProcessTapFailure ?? null,
        ...(this.#currentMode === 'mic-only'
          ? { method: 'none', state: 'off', flowing: false, device: null }
          : {
              method: isNative ? 'native-aec' : status.systemAudioMethod,
              state: this.#systemAudioState(),
              flowing: status.state === 'active',
              device: deviceDiagnostics(lastRoute?.route?.output)
            })
      },
      routeObserved: lastRoute ? { reason: lastRoute.reason, atIso: lastRoute.atIso } : null
    }
  }

  #startMicOnlyCapture(): void {
    const output = this.#openOutput('standard')
    this.#openMicrophone((pcm, delayMs) => output.emitAudio(pcm, delayMs))
  }

  /** The microphone and the computer's own sound, each from its own source. */
  #startDualChannelCapture(): void {
    this.#openOutput('standard')
    const interleaver = new Interleaver()
    this.#interleaver = interleaver
    const microphone = this.#openMicrophone((pcm, delayMs) => {
      interleaver.announce(pcm)
      this.#unsent.push({ pcm, delayMs })
      afterReading(() => this.#sendNext())
    })
    this.#systemAudio = new SystemAudio({
      status: this.#status,
      route: this.#route,
      teardowns: this.#teardowns,
      microphone,
      onAudio: (pcm) => interleaver.addSystemAudio(pcm)
    })
    this.#systemAudio.start()
  }

  /** Sends the oldest chunk with both channels, unless the end of the run has done so. */
  #sendNext(): void {
    const next = this.#unsent.shift()
    if (!next || !this.#interleaver) return
    const pcm = this.#interleaver.interleave(next.pcm)
    // A video shows the other side, so its sound is dated by when that was heard.
    this.#output?.emitAudio(pcm, next.delayMs + this.#interleaver.lagMs)
    this.#systemAudio?.readOn()
  }

  #openOutput(topology: CaptureTopology): CaptureOutput {
    this.#captureTopology = topology
    this.#output = new CaptureOutput(this, { mode: this.#currentMode, topology }, this.#meetingMediaAudioEpoch)
    return this.#output
  }

  #openMicrophone(onAudio: MicrophoneCallbacks['onAudio']): Microphone {
    const onError = (error: Error): void => {
      captureException(error, { tags: { recording_phase: 'mic_stream', audio_mode: this.#currentMode } })
      log.error('Mic stream error:', error)
      this.emit(CAPTURE_EVENTS.ERROR, error)
    }
    this.#microphone = new Microphone(this.#route, { onAudio, onError })
    return this.#microphone
  }

  /** Goes on with two sources where that changes nothing for the owner; otherwise the owner has to start capture again. */
  async #replaceEchoCancelled(phase: EchoCancellerPhase): Promise<void> {
    this.#captureTopology = 'standard'
    const run = this.#output
    const mode = selectInitialAudioMode(await this.#status.currentSystemAudioPermission())
    if (this.#output !== run) return
    if (phase === 'start' && mode === this.#currentMode) this.#startDualChannelCapture()
    else this.emit(CAPTURE_EVENTS.MODE_CHANGE_REQUESTED, { mode })
  }

  #followRoute(): void {
    if (this.#captureTopology === 'native-aec') return this.#echoCancelled?.applyRouteChangeToNativeSession()
    const mode = isHeadphonesConnected() ? 'mic-and-speaker' : 'mic-only'
    const route = this.#route.observeRoute('route-settled')
    log.info('Audio route settled (%s) — requesting capture restart from %s to %s', route, this.#currentMode, mode)
    const systemAudioPermission = this.#status.currentSystemAudioPermission()
    void logCaptureRoute('capture-route-changed', { mode, topology: 'standard', systemAudioPermission })
    this.emit(CAPTURE_EVENTS.MODE_CHANGE_REQUESTED, { mode })
  }

  #systemAudioState(): AudioCaptureDiagnostics['systemAudio']['state'] {
    if (!this.isActive()) return 'off'
    if (this.#captureTopology === 'standard') return this.#status.state
    return this.#echoCancelled?.nativeStarted ? 'active' : 'starting'
  }
}

/**
 * Runs a step when everything that has come by now is read. After a pause of this process that is a lot, and the other side would
 * be missing only because the microphone is read first.
 */
function afterReading(step: () => void): void {
  // Node reads once between the two.
  setImmediate(() => setImmediate(step))
}
