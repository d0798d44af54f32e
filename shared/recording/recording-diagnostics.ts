import type {
  ChannelCount,
  LanguageProvenance,
  ProviderPreference,
  StreamIdentity,
  StreamStatus
} from '#packages/transcription-protocol/index.ts'
import type { SystemAudioPermissionDetail } from '../permissions/permissions-status.ts'
import type { CaptureMode, CaptureSelection } from './capture-mode.ts'

/** The events held for the page: how many now and how many were dropped, the releases, and the longest wait. */
export interface DeliveryDiagnostics {
  ipcPending: number
  ipcDropped: number
  rendererReady: boolean
  ipcFlushes: number
  ipcOldestHeldMs: number
}

/** The running or last recording as the main process sees it, for the diagnostics panel and the capture telemetry. */
export interface RecordingDiagnosticsSnapshot extends DeliveryDiagnostics {
  captureActive: boolean
  transport: 'gateway' | null
  /** "gateway_default", or "developer_" and the path chosen by hand. */
  transportReason: string | null
  providerPreference: ProviderPreference | null
  endpointHost: string | null
  recordingId: string | null
  streamId: string | null
  openedStreamIds: string[]
  protocolVersion: number | null
  providerEpoch: number | null
  trackCount: number | null
  timelineOffsetMs: number
  framesSent: number
  bytesSent: number
  lastStatus: StreamStatus | null
  identities: { streamId: string; identity: StreamIdentity }[]
  channels: ChannelCount | null
  audioMode: CaptureMode | null
  rollovers: TopologyRollover[]
  lastError: { code: string; retryable: boolean } | null
  droppedEmptySegments: number
  languageProvenance: LanguageProvenance | null
  audioCapture: AudioCaptureDiagnostics | null
}

/** A change between one and two channels in mid-recording. */
export interface TopologyRollover {
  fromChannels: ChannelCount
  toChannels: ChannelCount
  atIso: string
  status: 'succeeded' | 'failed' | 'aborted'
}

export interface AudioCaptureDiagnostics extends CaptureSelection {
  mic: {
    source: 'sox' | 'native-aec'
    device: AudioDeviceDiagnostics | null
    firstDataAfterMs: number | null
  }
  systemAudio: {
    method: 'none' | 'native-aec' | 'process-tap' | 'wasapi-loopback' | 'screencapturekit'
    permission: SystemAudioPermissionDetail | null
    state: 'off' | 'starting' | 'active' | 'retrying' | 'unavailable'
    flowing: boolean
    processTapAttempts: number
    lastFailure: ProcessTapFailure | null
    device: AudioDeviceDiagnostics | null
  }
  routeObserved: { reason: string; atIso: string } | null
}

export interface AudioDeviceDiagnostics {
  deviceId: number
  transport: string
  sampleRateHz: number
  alive: boolean | null
  running: boolean | null
}

export interface ProcessTapFailure {
  stage: string
  reason: string
  osStatus: number | null
  /** The system's status as its four characters. */
  fourCC: string | null
  atIso: string
}
