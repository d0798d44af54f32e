/*
 * Runs a helper program for the computer's own sound and passes its output on. `start` asks for
 * the permission and then either spawns the program or tells of a refusal; the program's first
 * output is reported as a recovery, its end as a loss, and a timer leads back to `start`. State,
 * messages and the number of restarts go through the shared `SystemAudioStatus`, so the count
 * outlives this object and can span several runs. `stop` is final: nothing sets `#isStopped` back,
 * so another run needs another object.
 */
import type { ChildProcess } from 'node:child_process'
import { type AudioHelper, startAudioHelper } from '#native/audio/audio-helper.ts'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import { detach } from '../../core/detach.ts'
import { captureMessage } from '../../core/errors/error-reporting.ts'
import { CAPTURE_ARGUMENTS } from '../../core/sound/audio-helper.ts'
import type { AudioHelperLabel } from '../capture-events.ts'
import { authorizesLegacyCaptureMethod } from '../capture-selection.ts'
import { wasapiFollowArgs } from '../followed-app.ts'
import { log } from './engine-log.ts'
import type { SystemAudioStatus } from './system-audio-status.ts'

/** How often a helper program that ends in mid-recording is started again. */
const MAX_SYSTEM_AUDIO_RESPAWNS = 3
const SYSTEM_AUDIO_RESPAWN_DELAY_MS = 1000

/** The helper programs by the method that they stand for. */
const helpers = {
  screencapturekit: { logLabel: 'audio-capture', exitPhase: 'screencapturekit_exit' },
  'wasapi-loopback': { logLabel: 'audio-capture-win', exitPhase: 'wasapi_loopback_exit' }
} as const

/** The computer's own sound from a helper program, which is started again when it ends, a few times in a recording. */
export class AudioHelperProcess {
  readonly #method: keyof typeof helpers
  readonly #logLabel: AudioHelperLabel
  readonly #follow: () => string[]
  readonly #status: SystemAudioStatus
  readonly #onFlowing: () => void
  readonly #onAudio: (pcm: Buffer) => void
  /**
   * Undefined before the first spawn, in the pause before a restart and after `stop`.
   */
  #systemAudioProcess: ChildProcess | undefined
  /** The latest one. Its sound can still wait when the program has ended. */
  #helper: AudioHelper | undefined
  #respawnTimer: NodeJS.Timeout | undefined
  #isStopped = false

  /** `onFlowing` is told when a program begins to deliver. Its sound can come later, to be in step with the microphone's, and after its end. */
  constructor(method: keyof typeof helpers, status: SystemAudioStatus, onFlowing: () => void, onAudio: (pcm: Buffer) => void) {
    this.#method = method
    this.#logLabel = helpers[method].logLabel
    this.#follow = method === 'wasapi-loopback' ? wasapiFollowArgs : () => []
    this.#status = status
    this.#onFlowing = onFlowing
    this.#onAudio = onAudio
  }

  get isHeld(): boolean {
    return this.#systemAudioProcess !== undefined
  }

  async start(): Promise<void> {
    const status = this.#status
    status.systemAudioMethod = this.#method
    status.state = 'starting'
    const permission = await status.currentSystemAudioPermission()
    // `stop` may have come during the wait, and a program started now would have nobody left to
    // kill it.
    if (this.#isStopped) return
    if (authorizesLegacyCaptureMethod(permission)) return this.#spawnSystemAudioHelper(permission)

    log.warn('Refusing to start %s — system-audio permission not granted (%s)', this.#logLabel, permission)
    // A refusal schedules no restart, even when it comes at a restart.
    status.state = 'unavailable'
    const message = `System-audio permission not granted for ${this.#logLabel} (${permission})`
    status.tellRefusal({ method: this.#logLabel, permission, message })
  }

  /** Goes on with what has waited for the microphone. */
  readOn(): void {
    this.#helper?.readOn()
  }

  stop(): void {
    // Set before the kill, because the `close` event comes later and must not pass for a loss.
    this.#isStopped = true
    clearTimeout(this.#respawnTimer)
    this.#systemAudioProcess?.kill()
    this.#systemAudioProcess = undefined
  }

  #spawnSystemAudioHelper(permission: SystemAudioPermissionDetail): void {
    const logLabel = this.#logLabel
    this.#helper?.end()
    const helper = startAudioHelper(CAPTURE_ARGUMENTS, this.#follow, (pcm) => {
      if (!this.#isStopped) this.#onAudio(pcm)
    })
    const { program } = helper
    this.#helper = helper
    this.#systemAudioProcess = program
    program.stdout.once('data', () => {
      if (this.#systemAudioProcess !== program) return
      // The number is that of the program within the recording: 1 for the first, 2 after one
      // restart.
      this.#status.tellRecovery({ method: logLabel, attempt: this.#status.systemAudioRespawns + 1 })
      this.#onFlowing()
    })
    program.stderr.on('data', (text: Buffer) => {
      const complaint = text.toString().trim()
      if (complaint) log.info('%s: %s', logLabel, complaint)
    })
    // Node throws an `error` event that nobody listens to. A program that cannot be started sends
    // `close` as well, and the loss is handled there.
    program.on('error', (error) => log.error('%s process error:', logLabel, error))
    // `close` comes after the output streams have ended, whereas `exit` can come while some output
    // is still unread.
    program.on('close', (code: number | null) => this.#noteEnd(code, permission))
  }

  #noteEnd(code: number | null, permission: SystemAudioPermissionDetail): void {
    const logLabel = this.#logLabel
    // Passes over 0 and the null of a program ended by a signal; both still count as a loss below
    // unless `stop` was called.
    if (code) {
      captureMessage(`${logLabel} exited with code ${code}`, {
        level: 'warning',
        tags: { recording_phase: helpers[this.#method].exitPhase }
      })
    }
    if (this.#isStopped) return
    log.warn('%s exited with code %s — speaker audio lost', logLabel, code)
    this.#systemAudioProcess = undefined
    const status = this.#status
    status.state = 'unavailable'
    status.tellLoss({ method: logLabel, permission, message: `${logLabel} exited with code ${code} mid-recording` })
    this.#scheduleSystemAudioRespawn()
  }

  #scheduleSystemAudioRespawn(): void {
    const logLabel = this.#logLabel
    // Counts of 0, 1 and 2 lead to a restart. When the fourth program ends the count is 3, and the
    // microphone goes on alone.
    if (this.#status.systemAudioRespawns >= MAX_SYSTEM_AUDIO_RESPAWNS) {
      return log.warn('%s exited %d times — recording continues with the mic only', logLabel, MAX_SYSTEM_AUDIO_RESPAWNS + 1)
    }
    // Counted before the pause, so a `stop` during it has still used up one of the three.
    this.#status.systemAudioRespawns++
    this.#respawnTimer = setTimeout(() => {
      log.info('Respawning %s (%d of %d)', logLabel, this.#status.systemAudioRespawns, MAX_SYSTEM_AUDIO_RESPAWNS)
      detach(this.start(), `start ${logLabel} again`)
    }, SYSTEM_AUDIO_RESPAWN_DELAY_MS)
  }
}
