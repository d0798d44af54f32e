import { type ChildProcess, spawn } from 'node:child_process'
import { getAudioHelperPath } from '#native/audio/audio-helper.ts'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import { captureMessage } from '../../core/errors/error-reporting.ts'
import { CAPTURE_ARGUMENTS } from '../../core/sound/audio-helper.ts'
import type { AudioHelperLabel } from '../capture-events.ts'
import { MAX_SYSTEM_AUDIO_RESPAWNS, SYSTEM_AUDIO_RESPAWN_DELAY_MS } from '../capture-limits.ts'
import { authorizesLegacyCaptureMethod } from '../capture-selection.ts'
import { wasapiFollowArgs } from '../followed-app.ts'
import { log } from './engine-log.ts'
import type { SystemAudioStatus } from './system-audio-status.ts'
import { WholeSamples } from './whole-samples.ts'

/** As much as is read at a time. Sound comes in far smaller pieces unless a program writes faster than one can hear. */
const MOST_BYTES_READ = 64 * 1024

/** The helper programs by the method that they stand for. */
const helpers = {
  screencapturekit: { label: 'audio-capture', exitPhase: 'screencapturekit_exit' },
  'wasapi-loopback': { label: 'audio-capture-win', exitPhase: 'wasapi_loopback_exit' }
} as const

/** The computer's own sound from a helper program, which is started again when it ends, a few times in a recording. */
export class AudioHelperProcess {
  readonly #method: keyof typeof helpers
  readonly #label: AudioHelperLabel
  readonly #args: string[]
  readonly #status: SystemAudioStatus
  readonly #onAudio: (pcm: Buffer) => void
  #program: ChildProcess | undefined
  #respawnTimer: NodeJS.Timeout | undefined

  constructor(method: keyof typeof helpers, status: SystemAudioStatus, onAudio: (pcm: Buffer) => void) {
    this.#method = method
    this.#label = helpers[method].label
    this.#args = [...CAPTURE_ARGUMENTS, ...(method === 'wasapi-loopback' ? wasapiFollowArgs() : [])]
    this.#status = status
    this.#onAudio = onAudio
  }

  get isHeld(): boolean {
    return this.#program !== undefined
  }

  start(): void {
    const status = this.#status
    status.method = this.#method
    status.state = 'starting'
    const permission = status.readPermission()
    if (authorizesLegacyCaptureMethod(permission)) return this.#spawn(permission)

    log.warn('Refusing to start %s — system-audio permission not granted (%s)', this.#label, permission)
    status.state = 'unavailable'
    const message = `System-audio permission not granted for ${this.#label} (${permission})`
    status.tellRefusal({ method: this.#label, permission, message })
  }

  /** Goes on after a flood, of which one piece is enough for each chunk of the microphone. */
  readOn(): void {
    this.#program?.stdout?.resume()
  }

  stop(): void {
    clearTimeout(this.#respawnTimer)
    this.#program?.kill()
    this.#program = undefined
  }

  #spawn(permission: SystemAudioPermissionDetail): void {
    const label = this.#label
    const program = spawn(getAudioHelperPath(), this.#args, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
    this.#program = program
    const samples = new WholeSamples()
    program.stdout.on('data', (chunk: Buffer) => {
      if (this.#program !== program) return
      this.#status.tellRecovery({ method: label, attempt: this.#status.helperRespawns + 1 })
      this.#onAudio(samples.take(chunk))
      // Reading all that it has would keep the whole app busy.
      if (chunk.length >= MOST_BYTES_READ) program.stdout.pause()
    })
    program.stderr.on('data', (text: Buffer) => {
      const complaint = text.toString().trim()
      if (complaint) log.info('%s: %s', label, complaint)
    })
    program.on('error', (error) => log.error('%s process error:', label, error))
    program.on('close', (code: number | null) => this.#noteEnd(program, code, permission))
  }

  #noteEnd(program: ChildProcess, code: number | null, permission: SystemAudioPermissionDetail): void {
    const label = this.#label
    if (code) {
      captureMessage(`${label} exited with code ${code}`, { level: 'warning', tags: { recording_phase: helpers[this.#method].exitPhase } })
    }
    if (this.#program !== program) return
    log.warn('%s exited with code %s — speaker audio lost', label, code)
    this.#program = undefined
    const status = this.#status
    status.isFlowing = false
    status.state = 'unavailable'
    status.tellLoss({ method: label, permission, message: `${label} exited with code ${code} mid-recording` })
    this.#respawn()
  }

  #respawn(): void {
    const label = this.#label
    if (this.#status.helperRespawns >= MAX_SYSTEM_AUDIO_RESPAWNS) {
      return log.warn('%s exited %d times — recording continues with the mic only', label, MAX_SYSTEM_AUDIO_RESPAWNS + 1)
    }
    this.#status.helperRespawns++
    this.#respawnTimer = setTimeout(() => {
      log.info('Respawning %s (%d of %d)', label, this.#status.helperRespawns, MAX_SYSTEM_AUDIO_RESPAWNS)
      this.start()
    }, SYSTEM_AUDIO_RESPAWN_DELAY_MS)
  }
}
