import { addRecordingBreadcrumb } from '../../core/errors/error-reporting.ts'
import { getDefaultInputDeviceId } from '../../core/sound/audio-module.ts'
import { echoCancellationBypassReason, type EchoCancellationBypassReason, echoCancellerSupportsOutput } from '../audio-output.ts'
import { PROCESS_TAP_START_TIMEOUT_MS } from '../capture-limits.ts'
import { logCaptureRoute } from '../capture-route-log.ts'
import { EchoCancelledCaptureSession } from '../echo-cancelled-capture-session.ts'
import { type EchoCancellerConfigName, logEchoCancellerFallback } from '../echo-canceller-log.ts'
import type { AudioRoute } from './audio-route.ts'
import { EchoCancellerMonitor } from './echo-canceller-monitor.ts'
import { log } from './engine-log.ts'
import type { NativeTeardowns } from './native-teardowns.ts'
import type { SystemAudioStatus } from './system-audio-status.ts'

/** Whether a failure comes from the first start of a session or later. */
export type EchoCancellerPhase = 'start' | 'running'

export interface EchoCancellationOptions {
  /** Leave the sound as it is while one device, such as a headset, is microphone and output. */
  sameDeviceBypass: boolean
  /** Run the echo canceller with its maker's settings. */
  stockConfig: boolean
}

export interface EchoCancelledCaptureTools {
  status: SystemAudioStatus
  route: AudioRoute
  teardowns: NativeTeardowns
  /** Chunks with both channels. */
  onAudio: (pcm: Buffer) => void
  /** Echo cancellation is given up for this recording, and nothing is captured any more. */
  onFailure: (phase: EchoCancellerPhase) => void
}

/** The session under way. */
interface RunningSession {
  session: EchoCancelledCaptureSession
  startedAt: number
  startTimer: NodeJS.Timeout
  /** Since the session has said that it runs. */
  monitor?: EchoCancellerMonitor
  inputDeviceId: number
  bypassReason: EchoCancellationBypassReason
  routeChanges: number
}

/**
 * The microphone and the computer's own sound together, the second taken out of the first. After its first failure it is not
 * tried again in the same recording.
 */
export class EchoCancelledCapture {
  readonly #options: EchoCancellationOptions
  readonly #tools: EchoCancelledCaptureTools
  #running: RunningSession | undefined
  #inputRestarts = 0
  hasFailed = false

  constructor(options: EchoCancellationOptions, tools: EchoCancelledCaptureTools) {
    this.#options = options
    this.#tools = tools
  }

  get isHeld(): boolean {
    return this.#running !== undefined
  }

  /** Whether the session has said that it runs. */
  get isStarted(): boolean {
    return this.#running?.monitor !== undefined
  }

  /** Starts a session as soon as the devices are free. */
  start(phase: EchoCancellerPhase = 'start'): void {
    this.#tools.teardowns.whenFree(() => this.#startSession(phase))
  }

  stop(end: 'stopped' | 'restarted' | 'failed' = 'stopped'): void {
    const running = this.#running
    if (!running) return
    this.#running = undefined
    clearTimeout(running.startTimer)
    running.monitor?.stop(running.routeChanges, end)
    if (running.session.stop()) this.#tools.teardowns.add(running.session)
  }

  /** Goes on with the sound devices as they are now. */
  followRoute(): void {
    const running = this.#running
    if (!running) return
    running.routeChanges++
    if (!echoCancellerSupportsOutput()) return this.#fail('running', 'unsupported-output')

    running.bypassReason = echoCancellationBypassReason(this.#options.sameDeviceBypass)
    running.session.setBypass(running.bypassReason !== 'none')
    logCaptureRoute('capture-route-changed', {
      mode: 'mic-and-speaker',
      topology: 'native-aec',
      echoCancellationBypass: running.bypassReason,
      getSystemAudioPermission: () => this.#tools.status.readPermission()
    })
    const inputDeviceId = getDefaultInputDeviceId()
    if (inputDeviceId !== 0 && inputDeviceId !== running.inputDeviceId) return this.#restart()
    const canceller = running.bypassReason === 'none' ? 'active' : `bypassed (${running.bypassReason})`
    log.info('Audio route settled (%s) — echo cancellation %s', this.#tools.route.observe('route-settled'), canceller)
  }

  #restart(): void {
    log.info('Default input changed — restarting echo-cancelled capture on the new input')
    this.#inputRestarts++
    this.stop('restarted')
    this.start('running')
  }

  #startSession(phase: EchoCancellerPhase): void {
    const session = EchoCancelledCaptureSession.create()
    if (!session) return this.#fail(phase, 'unavailable')

    const bypassReason = echoCancellationBypassReason(this.#options.sameDeviceBypass)
    const bypass = bypassReason !== 'none'
    const startTimer = setTimeout(() => settle(false, 'start-timeout'), PROCESS_TAP_START_TIMEOUT_MS)
    const running: RunningSession = { session, startedAt: performance.now(), startTimer, inputDeviceId: 0, bypassReason, routeChanges: 0 }
    // Whatever a session says after it was stopped or replaced comes too late.
    const isCurrent = (): boolean => this.#running === running
    const settle = (isStarted: boolean, failure?: string): void => {
      if (!isCurrent() || running.monitor) return
      clearTimeout(startTimer)
      if (!isStarted) return this.#fail(phase, failure)
      running.monitor = this.#watch(running)
      log.info('Echo-cancelled capture started (bypass: %s)', bypass)
    }
    this.#running = running
    this.#tools.status.readPermission()
    log.info('Echo-cancelled capture starting (route %s)', this.#tools.route.observe('native-aec-start'))
    const isScheduled = session.start(
      { excludePIDs: [process.pid], bypass, stockConfig: this.#options.stockConfig },
      {
        onAudio: (pcm) => {
          if (!isCurrent()) return
          running.monitor?.noteChunk()
          this.#tools.status.isFlowing = true
          this.#tools.onAudio(pcm)
        },
        onStarted: settle,
        onError: (failure) => {
          if (isCurrent()) this.#fail('running', failure)
        },
        onStopped: () => this.#tools.teardowns.finish(session)
      }
    )
    if (!isScheduled) return settle(false)
    if (!isCurrent()) return
    running.inputDeviceId = session.inputDeviceId()
    log.info('Starting echo-cancelled capture (bypass: %s)', bypassReason)
  }

  #watch(running: RunningSession): EchoCancellerMonitor {
    const aecConfig: EchoCancellerConfigName = this.#options.stockConfig ? 'stock' : 'tuned'
    return new EchoCancellerMonitor(
      running.session,
      () => ({
        durationMs: performance.now() - running.startedAt,
        inputRestarts: this.#inputRestarts,
        bypassReason: running.bypassReason,
        aecConfig
      }),
      () => this.#fail('running', 'no-audio')
    )
  }

  #fail(phase: EchoCancellerPhase, failure?: string): void {
    this.hasFailed = true
    logEchoCancellerFallback({ phase, failure })
    addRecordingBreadcrumb({ message: 'echo_canceller_fallback', level: 'warning', data: { phase } })
    this.stop('failed')
    this.#tools.onFailure(phase)
  }
}
