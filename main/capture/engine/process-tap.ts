/*
 * Brings up a process tap and passes its sound on at the rate of the app. One loop in start checks
 * the permission, opens a session, waits for the answer and, after a failure, lets
 * nextAfterAsyncFailure choose between another try, the helper and giving up. A stop can fall into
 * any of its waits, so the loop looks at the stop flag after each answer and then leaves without
 * announcing anything. State, losses and recoveries go to the shared status object. An instance
 * serves one run, since nothing takes a stop back.
 */
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import { addRecordingBreadcrumb, captureMessage } from '../../core/errors/error-reporting.ts'
import { AudioTapSession } from '../audio-tap-session.ts'
import { authorizesLegacyCaptureMethod, authorizesProcessTap } from '../capture-selection.ts'
import { osStatusFourCC } from '../describe-device.ts'
import { LinearPcm16Resampler } from '../linear-pcm16-resampler.ts'
import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import type { AudioRoute } from './audio-route.ts'
import { log } from './engine-log.ts'
import type { Microphone } from './microphone.ts'
import { nextAfterAsyncFailure, type ProcessTapNextStep, type ProcessTapStartFailure } from './process-tap-retries.ts'
import type { SystemAudioStatus } from './system-audio-status.ts'

/** Within this time a process tap or the echo-cancelled capture has to say that it runs. */
export const PROCESS_TAP_START_TIMEOUT_MS = 10_000

export interface ProcessTapTools {
  status: SystemAudioStatus
  route: AudioRoute
  microphone: Microphone
  onAudio: (pcm: Buffer) => void
  /** The tap doesn't start, so the screen-capture helper should take over. */
  onFallback: () => void
}

/**
 * The computer's own sound through a process tap of macOS. Its device often isn't ready when a meeting begins, so a start that
 * fails is tried again, at first quickly and then in the background.
 */
export class ProcessTap {
  readonly #tools: ProcessTapTools
  /**
   * Set from the moment an attempt begins, not only once the tap runs. The sound callback compares
   * its own session with this one.
   */
  #audioTapSession: AudioTapSession | undefined
  /**
   * True only while the answer of the system is awaited. In that time the loop, not stop, has to
   * end the session.
   */
  #isStarting = false
  #isStopped = false
  #processTapRetryTimer: NodeJS.Timeout | undefined
  #speakerResampler: LinearPcm16Resampler | undefined

  constructor(tools: ProcessTapTools) {
    this.#tools = tools
  }

  /** Also after a stop, as long as the system has not answered to the start. */
  get isHeld(): boolean {
    return this.#audioTapSession !== undefined
  }

  /** Resolves when the tap runs, when another way takes over, or when there is nothing more to try. */
  async start(): Promise<void> {
    let processTapFirstFailureAt: number | undefined
    // The permission is asked for before each attempt, so one that is withdrawn during a wait ends
    // the loop. Attempts count from 1, as nextAfterAsyncFailure expects.
    for (let attempt = 1; await this.#isAllowed(); attempt++) {
      const startedAt = performance.now()
      this.#noteAttempt(attempt)
      this.#isStarting = true
      const failure = await this.#startSession()
      this.#isStarting = false
      // Comes before the look at the failure: a tap that started after a stop must be ended too,
      // because stop left its session open.
      if (this.#isStopped) return this.#endSession()
      if (!failure) return this.#noteStart(attempt, startedAt, processTapFirstFailureAt)

      // Keeps the time of the first failure through all further ones, for the report of a
      // recovery.
      processTapFirstFailureAt ??= performance.now()
      const { status } = this.#tools
      const permission = await status.currentSystemAudioPermission()
      // No start is under way during this lookup, so a stop has already ended the session itself.
      if (this.#isStopped) return
      // With failures reported by the system, attempts 1 and 2 lead to waits of 500 and 1500 ms.
      // Attempt 3 leads to the helper if the permission covers it, and otherwise to a background
      // retry after 2000 ms.
      const next = nextAfterAsyncFailure(attempt, failure.reason, authorizesLegacyCaptureMethod(permission))
      this.#report(failure, next.outcome, attempt, startedAt)
      // The failed session ends before the helper takes over or a wait begins, so isHeld is false
      // in the meantime.
      this.#endSession()
      if (next.outcome === 'fallback') return this.#fallbackToScreenCaptureKit(permission)
      // Quick retries stay silent. The owner hears of a loss only when the tries move to the
      // background or end.
      if (next.outcome !== 'retry') this.#announceFallbackRefused(permission)
      // Only giving up comes here without a delay; the state then stays at unavailable.
      if (next.delayMs === undefined) return
      // Has to follow the announcement, which sets the state to unavailable.
      status.state = 'retrying'
      await this.#scheduleRetry(next.delayMs, attempt)
    }
  }

  /** A start under way can't be called off; it ends as soon as the system has answered. */
  stop(): void {
    this.#isStopped = true
    clearTimeout(this.#processTapRetryTimer)
    if (!this.#isStarting) this.#endSession()
  }

  async #isAllowed(): Promise<boolean> {
    const { status } = this.#tools
    const permission = await status.currentSystemAudioPermission()
    // Looked at before the permission, so that a stopped tap tells of no loss.
    if (this.#isStopped) return false
    if (authorizesProcessTap(permission)) return true
    log.warn('Refusing to start Process Tap — system-audio permission not granted (%s)', permission)
    status.state = 'unavailable'
    const message = `System-audio permission not granted for Process Tap (${permission})`
    status.tellLoss({ method: 'process-tap', permission, message })
    return false
  }

  /** Answers why the tap did not start, or nothing if it did. */
  #startSession(): Promise<ProcessTapStartFailure | undefined> {
    const session = new AudioTapSession()
    this.#audioTapSession = session
    // A new session starts without the old resampler, so its first chunk is not taken for a change
    // of rate in mid-stream.
    this.#speakerResampler = undefined
    return new Promise((resolve) => {
      // A promise settles only once, so an answer that comes after the timeout changes nothing.
      const timer = setTimeout(() => {
        log.warn('Process Tap start timed out after %dms — falling back', PROCESS_TAP_START_TIMEOUT_MS)
        resolve({ reason: 'timeout', stage: 'start_timeout' })
      }, PROCESS_TAP_START_TIMEOUT_MS)
      const resolveStart = (failure?: ProcessTapStartFailure): void => {
        clearTimeout(timer)
        resolve(failure)
      }
      const isScheduled = session.start(
        { excludePIDs: [process.pid] },
        (chunk, sampleRate) => {
          // Drops chunks that arrive after a stop or from a session that has been replaced.
          if (this.#audioTapSession === session && !this.#isStopped) this.#tools.onAudio(this.#resampleSpeakerBuffer(chunk, sampleRate))
        },
        (isStarted, status) => resolveStart(isStarted ? undefined : { reason: 'async-native', stage: 'device_start', status })
      )
      // The spread comes last, so a stage known to the session replaces "unknown". If the system
      // reported during the call, that first answer counts.
      if (!isScheduled) resolveStart({ reason: 'sync-native', stage: 'unknown', ...session.lastStartError() })
    })
  }

  /**
   * A second call finds no session and does nothing, so both stop and the loop may call it.
   */
  #endSession(): void {
    this.#audioTapSession?.stop()
    this.#audioTapSession = undefined
  }

  /** The device keeps its own sample rate, whatever is asked for. */
  #resampleSpeakerBuffer(chunk: Buffer, sampleRate: number): Buffer {
    if (sampleRate === SAMPLE_RATE) return chunk
    // Also true for the first chunk, when there is no resampler yet. The warning is only for a
    // real change, such as 48000 to 32000.
    if (this.#speakerResampler?.sourceRate !== sampleRate) {
      const oldRate = this.#speakerResampler?.sourceRate
      if (oldRate) log.warn('Process Tap sample rate changed mid-stream (%d -> %d) — resetting resampler', oldRate, sampleRate)
      this.#speakerResampler = new LinearPcm16Resampler(sampleRate, SAMPLE_RATE)
    }
    return this.#speakerResampler.process(chunk)
  }

  #noteAttempt(attempt: number): void {
    const { status, route, microphone } = this.#tools
    status.processTapAttempts++
    status.systemAudioMethod = 'process-tap'
    status.state = attempt === 1 ? 'starting' : 'retrying'
    log.info(
      'Process Tap attempt %d starting (mic open %sms, mic flowing %s, route %s)',
      attempt,
      microphone.openForMs,
      microphone.firstDataAfterMs !== undefined,
      route.observeRoute(`process-tap-attempt-${attempt}`)
    )
  }

  #noteStart(attempt: number, startedAt: number, processTapFirstFailureAt: number | undefined): void {
    const route = this.#tools.route.observeRoute(`process-tap-started-${attempt}`)
    log.info('Process Tap started on attempt %d after %dms (route %s)', attempt, msSince(startedAt), route)
    if (processTapFirstFailureAt !== undefined) {
      const extra = { attempt, msSinceFirstFailure: msSince(processTapFirstFailureAt) }
      addRecordingBreadcrumb({ message: 'process_tap_start_recovered', data: extra })
      captureMessage('Process Tap start recovered', {
        level: 'info',
        tags: { recording_phase: 'process_tap_start', process_tap_outcome: 'recovered' },
        extra
      })
    }
    // Called after a first-try success as well. The owner hears of a recovery only if a loss was
    // told before.
    this.#tools.status.tellRecovery({ method: 'process-tap', attempt })
  }

  #report(failure: ProcessTapStartFailure, outcome: ProcessTapNextStep['outcome'], attempt: number, startedAt: number): void {
    const { reason, stage, status } = failure
    const fourCC = osStatusFourCC(status)
    const statusText = String(status ?? 'none')
    const msSinceAttemptStart = msSince(startedAt)
    const route = this.#tools.route.observeRoute(`process-tap-failure-${attempt}`)
    // Each failure overwrites the last. A timeout has no system error number, so both forms of it
    // become null.
    this.#tools.status.lastProcessTapFailure = {
      stage,
      reason,
      osStatus: status ?? null,
      fourCC: fourCC ?? null,
      atIso: new Date().toISOString()
    }
    log.warn(
      'Process Tap start failed at %s after %dms (OSStatus %s%s, reason %s, attempt %d, route %s) — %s',
      stage,
      msSinceAttemptStart,
      statusText,
      fourCC ? ` '${fourCC}'` : '',
      reason,
      attempt,
      route,
      outcome
    )
    // The background retries fail alike; one report of them is enough.
    if (outcome === 'background-retry' && attempt > 3) return
    // When the device never gets ready and the helper is not permitted, attempts 1, 2 and 3 are
    // reported, and then only the 23rd, which gives up.
    captureMessage('Process Tap start failed', {
      level: 'warning',
      fingerprint: ['process-tap-start-failed', stage, statusText],
      tags: {
        recording_phase: 'process_tap_start',
        process_tap_stage: stage,
        process_tap_reason: reason,
        process_tap_osstatus: statusText,
        process_tap_osstatus_fourcc: fourCC ?? 'none',
        process_tap_outcome: outcome
      },
      extra: { attempt, route, msSinceAttemptStart }
    })
  }

  #fallbackToScreenCaptureKit(permission: SystemAudioPermissionDetail): void {
    // A refused or timed-out start asks for the fallback whatever the permission is, so it is
    // checked here. Without it the loss is told and no further attempt follows.
    if (!authorizesLegacyCaptureMethod(permission)) {
      log.warn(
        'Process Tap failed to start — ScreenCaptureKit fallback needs Screen & System Audio Recording, which is not granted (%s)',
        permission
      )
      return this.#announceFallbackRefused(permission)
    }
    addRecordingBreadcrumb({ message: 'process_tap_fallback_to_screencapturekit' })
    log.warn('Process Tap failed to start — falling back to ScreenCaptureKit binary')
    this.#tools.onFallback()
  }

  /**
   * Names the helper as the lost method, since it was the way left after the tap. Runs again after
   * each failure in the background.
   */
  #announceFallbackRefused(permission: SystemAudioPermissionDetail): void {
    const { status } = this.#tools
    status.state = 'unavailable'
    const message = `ScreenCaptureKit fallback needs Screen & System Audio Recording (have ${permission})`
    status.tellLoss({ method: 'screencapturekit', permission, message })
  }

  /** Never resolves when the tap is stopped meanwhile, which ends its start. */
  #scheduleRetry(delayMs: number, attempt: number): Promise<void> {
    addRecordingBreadcrumb({ message: 'process_tap_start_retry', data: { attempt } })
    log.warn('Process Tap failed to start — retrying in %dms (next attempt %d)', delayMs, attempt + 1)
    // The loop awaits each wait, so one field is enough for the timer that stop clears.
    return new Promise((resolve) => (this.#processTapRetryTimer = setTimeout(resolve, delayMs)))
  }
}

function msSince(time: number): number {
  return Math.round(performance.now() - time)
}
