import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { app } from '#native/shell/app.ts'
import {
  type GatewayLanguagePreference,
  PROTOCOL_VERSION,
  transcriptionPathSelection,
  type StreamIdentity,
  type TranscriptionPath,
  type TranscriptPersisted
} from '#packages/transcription-protocol/index.ts'
import type { RecordingNeed } from '#shared/recording/recording-events.ts'
import { CAPTURE_EVENTS } from '../capture/capture-events.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { permissions } from '../core/permissions/permissions.ts'
import { checkSession } from '../core/session/sign-out.ts'
import { getSession } from '../core/session/stored-session.ts'
import { logAudioDeviceStatus } from '../core/sound/system-audio-method.ts'
import { isGatewayConfigured, resolveGatewayUrl } from './gateway-address.ts'
import { isHopeless } from './gateway-failure.ts'
import { GatewayRecording, type RecordedSound, type RecordingTools } from './gateway-recording.ts'
import { type EchoCancellationWishes, Hearing, type HearingTools } from './hearing.ts'
import { NO_DIAGNOSTICS, type ProviderDiagnostics } from './provider-diagnostics.ts'
import { PROVIDER_EVENTS, type ProviderEvents } from './provider-events.ts'
import { log } from './provider-log.ts'
import { RecordingStreams } from './recording-streams.ts'
import { SoundFiles } from './sound-files.ts'
import type { SoundLog } from './sound-log.ts'
import type { RecordingCoverageSnapshot } from './recording-timeline.ts'

export interface RecordingProviderRequest extends RecordedSound {
  /** Names and words that the transcription should know. */
  keyterms?: string[] | undefined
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
  readonly sounds: Pick<SoundFiles, 'begin' | 'left'> = new SoundFiles(() => join(app.getPath('userData'), 'unsaved-sound'))
  readonly #tools: RecordingTools & HearingTools
  /** The recording under way, or the last one. */
  #recording: GatewayRecording | undefined
  /** The hearing that was opened last. */
  #hearing: Hearing | undefined
  #transcriptionPathOverride: TranscriptionPath | null = null
  #activeTransportReason: string | null = null
  #configuredLanguagePreference: GatewayLanguagePreference | null = null

  constructor(tools: Omit<RecordingTools, 'events'> & HearingTools) {
    super()
    this.#tools = { ...tools, events: this }
    this.#listenToCapture()
  }

  async initialize(): Promise<void> {
    const isGranted = await this.hasMicrophone()
    this.emit(isGranted ? PROVIDER_EVENTS.PERMISSIONS_GRANTED : PROVIDER_EVENTS.PERMISSIONS_MISSING)
    logAudioDeviceStatus()
    log.info('Initialized (gateway configured: %s)', isGatewayConfigured())
  }

  /** Opens the microphone, and ends the hearing before it, if that is not over. What it hears follows what is in the log. */
  hear(wishes: EchoCancellationWishes, sound: SoundLog): Hearing {
    const hearing = (this.#hearing = new Hearing(this.#tools, wishes, sound, this.#hearing))
    hearing.opened.catch((error: unknown) => {
      log.warn('The microphone does not open: %s', messageOf(error, String(error)))
      hearing.close()
    })
    return hearing
  }

  /**
   * Resolves when the gateway takes audio. The signal gives the start up at once, whatever it waits for. After any failure
   * nothing is left of it but the sound that it was given, for another start.
   */
  async startRecording(
    { keyterms = [], ...sound }: RecordingProviderRequest,
    signal?: AbortSignal
  ): Promise<{ windowId: string; heardSince: number }> {
    if (this.#recording?.isBusy) throw new Error('Already recording')
    const path = this.#transcriptionPathOverride
    this.#activeTransportReason = path ? `developer_${path}` : 'gateway_default'
    const streams = {
      vocabulary: keyterms,
      ...(path && { providerPreference: transcriptionPathSelection(path) }),
      ...(this.#configuredLanguagePreference && { languagePreference: this.#configuredLanguagePreference })
    }
    const recording = (this.#recording = new GatewayRecording(sound, this.#tools))
    const giveUp = () => recording.abandon()
    signal?.addEventListener('abort', giveUp)
    try {
      if (signal?.aborted) giveUp()
      await recording.start(streams)
    } catch (error) {
      recording.abandon()
      throw error
    } finally {
      signal?.removeEventListener('abort', giveUp)
    }
    return { windowId: recording.windowId, heardSince: recording.heardSince }
  }

  /** Resolves when the last segments are here, or will not come. It never fails. */
  async stopRecording({ windowId }: { windowId: string }): Promise<void> {
    if (this.#recording?.windowId === windowId) await this.#recording.stop()
  }

  /** The next recording waits for the end of this one. */
  leaveRest(): void {
    this.#recording?.leaveRest()
  }

  /** Whether there is a microphone that may be used. */
  hasMicrophone(): Promise<boolean> {
    return permissions.arePermissionsGranted(this.capabilities.requiredPermissions)
  }

  /**
   * What keeps sound from being written down now; null when that cannot come back by itself. Nothing less than an open stream proves that the
   * gateway can be reached.
   */
  async findNeed(): Promise<Exclude<RecordingNeed, 'microphone'> | null | undefined> {
    const trial = new RecordingStreams({ onSegment: () => {}, onAudioTaken: () => {}, onFailure: () => {} })
    try {
      await trial.openStream(1, () => 0, new AbortController().signal)
      return undefined
    } catch (error) {
      log.info('No stream could be opened: %s', messageOf(error, String(error)))
      if (isHopeless(error)) return null
      // No page may be asking the backend for anything, and then nobody else notices that the sign-in has expired.
      await checkSession()
      return getSession() ? 'connection' : 'sign-in'
    } finally {
      trial.closeStream()
    }
  }

  /** Ends everything at once, for the end of the app. */
  async cleanup(): Promise<void> {
    this.#hearing?.close()
    this.#recording?.abandon()
    this.removeAllListeners()
    log.info('Cleaned up')
  }

  isRecordingActive(): boolean {
    return this.#recording !== undefined && !this.#recording.hasEnded
  }

  /** How far the recording is, in whole milliseconds. */
  transcriptPositionMs(): number {
    return this.#recording?.positionMs ?? 0
  }

  /** Chooses the way to the provider for the recordings that start from now on. */
  setTranscriptionPath(path: TranscriptionPath | null): void {
    this.#transcriptionPathOverride = path
    log.info('Transcription path set for new recordings: %s', path ?? 'rollout default')
  }

  setGatewayLanguagePreference(preference: GatewayLanguagePreference | null): void {
    this.#configuredLanguagePreference = preference
    const description = preference?.mode === 'single' ? `single/${preference.code}` : (preference?.mode ?? 'none')
    log.info('Gateway language preference set for new recordings: %s', description)
  }

  notePersistedFinal(persisted: TranscriptPersisted): void {
    this.#recording?.streams.notePersistedFinal(persisted)
  }

  /** How much of the recording is saved; undefined before the first one. */
  coverageSnapshot(): RecordingCoverageSnapshot | undefined {
    return this.#recording?.streams.timeline.coverageSnapshot()
  }

  /** Who transcribes or transcribed a stream of the recording. */
  identityForStream(streamId: string): StreamIdentity | undefined {
    return this.#recording?.streams.identityForStream(streamId)
  }

  diagnosticsSnapshot(): ProviderDiagnostics {
    const gatewayUrl = resolveGatewayUrl()
    return {
      ...(this.#recording?.captureDiagnosticsSnapshot() ?? NO_DIAGNOSTICS),
      protocolVersion: PROTOCOL_VERSION,
      transportReason: this.#activeTransportReason,
      endpointHost: gatewayUrl ? new URL(gatewayUrl).host : null,
      audioCapture: this.#tools.engine.captureDiagnostics()
    }
  }

  #listenToCapture(): void {
    const { engine } = this.#tools
    engine.on(CAPTURE_EVENTS.AUDIO_LEVEL, (levels) => {
      if (this.#hearing?.isOpen) this.emit(PROVIDER_EVENTS.AUDIO_LEVEL, levels)
    })
    engine.on(CAPTURE_EVENTS.SPEAKER_UNAVAILABLE, ({ method, message }) => {
      log.warn('Speaker capture unavailable (%s): %s', method, message)
      this.emit(PROVIDER_EVENTS.SPEAKER_UNAVAILABLE, { message, windowId: this.#activeWindowId() })
    })
    engine.on(CAPTURE_EVENTS.SPEAKER_RECOVERED, ({ method, attempt }) => {
      log.info('Speaker capture recovered (%s, attempt %d)', method, attempt)
      this.emit(PROVIDER_EVENTS.SPEAKER_RECOVERED, { windowId: this.#activeWindowId() })
    })
  }

  #activeWindowId(): string | null {
    return this.#recording && !this.#recording.hasEnded ? this.#recording.windowId : null
  }
}
