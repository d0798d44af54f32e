import { EventEmitter } from 'node:events'
import {
  type GatewayLanguagePreference,
  PROTOCOL_VERSION,
  providerPreferenceOf,
  type StreamIdentity,
  type TranscriptionPath,
  type TranscriptPersisted
} from '#packages/transcription-protocol/index.ts'
import { logAudioDeviceStatus } from '../core/sound/system-audio-method.ts'
import { logger } from '../core/log/logger.ts'
import { permissions } from '../core/permissions/permissions.ts'
import { resolveGatewayUrl } from './gateway-address.ts'
import { type EchoCancellationWishes, GatewayRecording, type RecordingTools } from './gateway-recording.ts'
import { NO_RECORDING, type ProviderDiagnostics } from './provider-diagnostics.ts'
import type { ProviderEvents } from './provider-events.ts'
import type { RecordingCoverageSnapshot } from './recording-timeline.ts'

const log = logger.child({ service: 'GatewayProvider' })

export interface RecordingProviderRequest extends EchoCancellationWishes {
  /** Names and words that the transcription should know. */
  keyterms?: string[]
}

/** Joins audio capture to the transcription gateway, for one recording at a time. */
export class GatewayRecordingProvider extends EventEmitter<ProviderEvents> {
  readonly name = 'neutral-gateway'
  readonly capabilities = {
    adhocRecording: true,
    realtimeTranscription: true,
    requiresPermissions: true,
    requiredPermissions: ['microphone' as const]
  }
  readonly #tools: RecordingTools
  /** The recording under way, or the last one. */
  #recording: GatewayRecording | undefined
  #transcriptionPath: TranscriptionPath | null = null
  #transportReason: string | null = null
  #languagePreference: GatewayLanguagePreference | null = null

  constructor(tools: Omit<RecordingTools, 'events'>) {
    super()
    this.#tools = { ...tools, events: this }
    this.#listenToCapture()
  }

  async initialize(): Promise<void> {
    const isGranted = await permissions.arePermissionsGranted(this.capabilities.requiredPermissions)
    this.emit(isGranted ? 'provider:permissions-granted' : 'provider:permissions-missing')
    logAudioDeviceStatus()
    log.info('Initialized (gateway configured: %s)', resolveGatewayUrl() !== undefined)
  }

  /**
   * Resolves when audio flows to the gateway. The signal gives the start up at once, whatever it waits for; then the microphone
   * is never opened. After any failure nothing is left running.
   */
  async startRecording(request: RecordingProviderRequest, signal?: AbortSignal): Promise<{ windowId: string }> {
    if (this.#tools.engine.isActive() || this.#recording?.isBusy) throw new Error('Already recording')
    const path = this.#transcriptionPath
    this.#transportReason = path ? `developer_${path}` : 'gateway_default'
    const recording = new GatewayRecording(
      {
        vocabulary: request.keyterms ?? [],
        ...(path && { providerPreference: providerPreferenceOf(path) }),
        ...(this.#languagePreference && { languagePreference: this.#languagePreference })
      },
      this.#tools
    )
    this.#recording = recording
    const giveUp = () => recording.abandon()
    signal?.addEventListener('abort', giveUp)
    try {
      if (signal?.aborted) giveUp()
      await recording.start(request)
    } catch (error) {
      recording.abandon()
      throw error
    } finally {
      signal?.removeEventListener('abort', giveUp)
    }
    return { windowId: recording.windowId }
  }

  /** Resolves when the last segments are here, or will not come. It never fails. */
  async stopRecording({ windowId }: { windowId: string }): Promise<void> {
    if (this.#recording?.windowId === windowId) await this.#recording.stop()
  }

  /** Ends everything at once, for the end of the app. */
  async cleanup(): Promise<void> {
    this.#recording?.abandon()
    this.removeAllListeners()
    log.info('Cleaned up')
  }

  isRecordingActive(): boolean {
    return this.#recording !== undefined && !this.#recording.hasEnded
  }

  /** How much audio has gone to the gateway, in whole milliseconds. */
  transcriptPositionMs(): number {
    return this.#recording?.positionMs ?? 0
  }

  /** Chooses the way to the provider for the recordings that start from now on. */
  setTranscriptionPath(path: TranscriptionPath | null): void {
    this.#transcriptionPath = path
    log.info('Transcription path set for new recordings: %s', path ?? 'rollout default')
  }

  setGatewayLanguagePreference(preference: GatewayLanguagePreference | null): void {
    this.#languagePreference = preference
    const description = preference?.mode === 'single' ? `single/${preference.code}` : (preference?.mode ?? 'none')
    log.info('Gateway language preference set for new recordings: %s', description)
  }

  notePersistedFinal(persisted: TranscriptPersisted): void {
    this.#recording?.notePersistedFinal(persisted)
  }

  /** How much of the recording is saved; undefined before the first one. */
  coverageSnapshot(): RecordingCoverageSnapshot | undefined {
    return this.#recording?.coverageSnapshot()
  }

  /** Who transcribes or transcribed a stream of the recording. */
  identityForStream(streamId: string): StreamIdentity | undefined {
    return this.#recording?.identityForStream(streamId)
  }

  diagnosticsSnapshot(): ProviderDiagnostics {
    const gatewayUrl = resolveGatewayUrl()
    return {
      ...(this.#recording?.diagnostics() ?? NO_RECORDING),
      protocolVersion: PROTOCOL_VERSION,
      transportReason: this.#transportReason,
      endpointHost: gatewayUrl ? new URL(gatewayUrl).host : null,
      audioCapture: this.#tools.engine.captureDiagnostics()
    }
  }

  #listenToCapture(): void {
    const { engine } = this.#tools
    engine.on('capture:audio', (chunk) => this.#recording?.sendAudio(chunk))
    engine.on('capture:audio-level', (levels) => {
      if (this.isRecordingActive()) this.emit('provider:audio-level', levels)
    })
    engine.on('capture:mode-change-requested', ({ mode }) => this.#recording?.changeMode(mode))
    engine.on('capture:error', () => this.#recording?.endAfterCaptureFailure())
    engine.on('capture:speaker-unavailable', ({ method, message }) => {
      log.warn('Speaker capture unavailable (%s): %s', method, message)
      this.emit('provider:speaker-unavailable', { message, windowId: this.#activeWindowId() })
    })
    engine.on('capture:speaker-recovered', ({ method, attempt }) => {
      log.info('Speaker capture recovered (%s, attempt %d)', method, attempt)
      this.emit('provider:speaker-recovered', { windowId: this.#activeWindowId() })
    })
  }

  #activeWindowId(): string | null {
    return this.#recording && !this.#recording.hasEnded ? this.#recording.windowId : null
  }
}
