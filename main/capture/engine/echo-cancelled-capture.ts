/*
 * Runs one native session at a time that delivers the microphone and the computer's sound
 * together, and replaces it when the default input changes. A start waits until earlier sessions
 * have given back their devices, then a report, an error or a timeout decides whether a monitor
 * begins to watch the session. The callbacks compare their session with the one held, so stopping
 * means letting go of it first. Every failure ends in one place, which marks echo cancellation as
 * failed, stops the session and tells the owner.
 */
import { detach } from '../../core/detach.ts'
import { addRecordingBreadcrumb } from '../../core/errors/error-reporting.ts'
import { getDefaultInputDeviceId } from '../../core/sound/audio-module.ts'
import { echoCancellationBypassReason, type EchoCancellationBypassReason, echoCancellerSupportsOutput } from '../audio-output.ts'
import { logCaptureRoute } from '../capture-route-log.ts'
import { EchoCancelledCaptureSession } from '../echo-cancelled-capture-session.ts'
import { aecConfigName, type EchoCancellerEnd, type EchoCancellerPhase, logEchoCancellerFallback } from '../echo-canceller-log.ts'
import type { AudioRoute } from './audio-route.ts'
import { EchoCancellerMonitor } from './echo-canceller-monitor.ts'
import { log } from './engine-log.ts'
import type { NativeTeardowns } from './native-teardowns.ts'
import { PROCESS_TAP_START_TIMEOUT_MS } from './process-tap.ts'
import type { SystemAudioStatus } from './system-audio-status.ts'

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
  /**
   * Taken before the start is requested, so the logged duration includes the time the session took
   * to come up.
   */
  nativeStartedAt: number
  nativeStartTimer: NodeJS.Timeout
  /** Since the session has said that it runs. */
  monitor?: EchoCancellerMonitor
  /**
   * Stays 0 until the session's start was accepted; from then on a different default input leads
   * to a restart.
   */
  nativeInputDeviceId: number
  nativeBypassReason: EchoCancellationBypassReason
  /**
   * Counts for this session alone, while the number of input restarts goes on across sessions.
   */
  nativeRouteChanges: number
}

/**
 * The microphone and the computer's own sound together, the second taken out of the first. After its first failure it is not
 * tried again in the same recording.
 */
export class EchoCancelledCapture {
  readonly #options: EchoCancellationOptions
  readonly #tools: EchoCancelledCaptureTools
  #nativeSession: RunningSession | undefined
  #nativeInputRestarts = 0
  /**
   * Is not set back here, so it holds for the life of this object.
   */
  echoCancellationFailed = false

  constructor(options: EchoCancellationOptions, tools: EchoCancelledCaptureTools) {
    this.#options = options
    this.#tools = tools
  }

  /**
   * True from just before the native start, even if the session doesn't run yet. During a restart
   * it is false while the old session gives back its devices.
   */
  get isHeld(): boolean {
    return this.#nativeSession !== undefined
  }

  /** Whether the session has said that it runs. */
  get nativeStarted(): boolean {
    return this.#nativeSession?.monitor !== undefined
  }

  /** Starts a session as soon as the devices are free. */
  start(phase: EchoCancellerPhase = 'start'): void {
    // The start may happen later than this call, and until then no session is held.
    this.#tools.teardowns.afterNativeTeardown(() => this.#startNativeEchoCancelledCapture(phase))
  }

  stopNativeSession(end: EchoCancellerEnd = 'stopped'): void {
    const running = this.#nativeSession
    if (!running) return
    // Let go of first, so that whatever the session says while it stops is ignored and a second
    // call does nothing.
    this.#nativeSession = undefined
    clearTimeout(running.nativeStartTimer)
    // The monitor reads its last figures from the session, so it has to end before the session is
    // stopped.
    running.monitor?.stop(running.nativeRouteChanges, end)
    if (running.session.stop()) this.#tools.teardowns.trackNativeTeardown(running.session)
  }

  /** Goes on with the sound devices as they are now. */
  applyRouteChangeToNativeSession(): void {
    const running = this.#nativeSession
    if (!running) return
    // Counted before the output is checked, so the summary of a session that ends here includes
    // this change.
    running.nativeRouteChanges++
    if (!echoCancellerSupportsOutput()) return this.#handleNativeFailure('running', 'unsupported-output')

    running.nativeBypassReason = echoCancellationBypassReason(this.#options.sameDeviceBypass)
    // The bypass is switched while the session runs; a new output alone needs no restart.
    running.session.setBypass(running.nativeBypassReason !== 'none')
    void logCaptureRoute('capture-route-changed', {
      mode: 'mic-and-speaker',
      topology: 'native-aec',
      echoCancellationBypass: running.nativeBypassReason,
      systemAudioPermission: this.#tools.status.currentSystemAudioPermission()
    })
    const inputDeviceId = getDefaultInputDeviceId()
    // A default input of 0 is no reason to move. With a session on device 1, a default of 3
    // restarts it, while 1 or 0 leaves it running.
    if (inputDeviceId !== 0 && inputDeviceId !== running.nativeInputDeviceId) return this.#restart()
    const canceller = running.nativeBypassReason === 'none' ? 'active' : `bypassed (${running.nativeBypassReason})`
    log.info('Audio route settled (%s) — echo cancellation %s', this.#tools.route.observeRoute('route-settled'), canceller)
  }

  #restart(): void {
    log.info('Default input changed — restarting echo-cancelled capture on the new input')
    // Raised before the stop, so the summary of the old session already counts this restart.
    this.#nativeInputRestarts++
    this.stopNativeSession('restarted')
    // The phase is 'running', so a failure of the new start is told as one in the middle of a
    // recording.
    this.start('running')
  }

  #startNativeEchoCancelledCapture(phase: EchoCancellerPhase): void {
    const session = EchoCancelledCaptureSession.create()
    if (!session) return this.#handleNativeFailure(phase, 'unavailable')

    const bypassReason = echoCancellationBypassReason(this.#options.sameDeviceBypass)
    const bypass = bypassReason !== 'none'
    // The timer may name resolveStart before it is defined, because it fires only after this
    // method has returned.
    const nativeStartTimer = setTimeout(() => resolveStart(false, 'start-timeout'), PROCESS_TAP_START_TIMEOUT_MS)
    const running: RunningSession = {
      session,
      nativeStartedAt: performance.now(),
      nativeStartTimer,
      nativeInputDeviceId: 0,
      nativeBypassReason: bypassReason,
      nativeRouteChanges: 0
    }
    // Whatever a session says after it was stopped or replaced comes too late.
    const isCurrent = (): boolean => this.#nativeSession === running
    // The report, the timeout and a refused start all end here, and the first one decides. After a
    // success the monitor is set, after a failure the session is no longer current, so later
    // answers do nothing.
    const resolveStart = (isStarted: boolean, failure?: string): void => {
      if (!isCurrent() || running.monitor) return
      clearTimeout(nativeStartTimer)
      if (!isStarted) return this.#handleNativeFailure(phase, failure)
      running.monitor = this.#watch(running)
      log.info('Echo-cancelled capture started (bypass: %s)', bypass)
    }
    // Must come before the start, or a callback made during it would find its session not current
    // and be ignored.
    this.#nativeSession = running
    detach(this.#tools.status.currentSystemAudioPermission(), 'read the system-audio permission')
    log.info('Echo-cancelled capture starting (route %s)', this.#tools.route.observeRoute('native-aec-start'))
    const isScheduled = session.start(
      { excludePIDs: [process.pid], bypass, stockConfig: this.#options.stockConfig },
      {
        onAudio: (pcm) => {
          if (!isCurrent()) return
          // Sound can come before the report of success. There is no monitor then, but the chunk
          // is still passed on.
          running.monitor?.noteChunk()
          this.#tools.status.state = 'active'
          this.#tools.onAudio(pcm)
        },
        onStarted: resolveStart,
        onError: (failure) => {
          if (isCurrent()) this.#handleNativeFailure('running', failure)
        },
        // Isn't checked for being current: a session that was stopped has already been let go of,
        // and its end is what the next start waits for.
        onStopped: () => this.#tools.teardowns.nativeTeardownFinished(session)
      }
    )
    if (!isScheduled) return resolveStart(false)
    // The session may have failed within its own start, and then it has already been stopped.
    if (!isCurrent()) return
    running.nativeInputDeviceId = session.inputDeviceId()
    log.info('Starting echo-cancelled capture (bypass: %s)', bypassReason)
  }

  #watch(running: RunningSession): EchoCancellerMonitor {
    const aecConfig = aecConfigName(this.#options.stockConfig)
    return new EchoCancellerMonitor(
      running.session,
      () => ({
        durationMs: performance.now() - running.nativeStartedAt,
        inputRestarts: this.#nativeInputRestarts,
        bypassReason: running.nativeBypassReason,
        aecConfig
      }),
      () => this.#handleNativeFailure('running', 'no-audio')
    )
  }

  #handleNativeFailure(phase: EchoCancellerPhase, failure?: string): void {
    // The flag is set and the session stopped before the owner is told, so the owner can start
    // something else at once. Without a session, as when none could be created, the stop does
    // nothing.
    this.echoCancellationFailed = true
    logEchoCancellerFallback({ phase, failure })
    addRecordingBreadcrumb({ message: 'echo_canceller_fallback', level: 'warning', data: { phase } })
    this.stopNativeSession('failed')
    this.#tools.onFailure(phase)
  }
}
