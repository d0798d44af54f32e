import type { DeliveryDiagnostics, RecordingDiagnosticsSnapshot } from '#shared/recording/recording-diagnostics.ts'

/** All of the snapshot but how its events reach the page. */
export type ProviderDiagnostics = Omit<RecordingDiagnosticsSnapshot, keyof DeliveryDiagnostics>

/** What a recording knows of itself. */
export type RecordingDiagnostics = Omit<ProviderDiagnostics, 'protocolVersion' | 'transportReason' | 'endpointHost' | 'audioCapture'>

/** What is known before the first recording. */
export const NO_DIAGNOSTICS: RecordingDiagnostics = {
  recordingId: null,
  streamId: null,
  openedStreamIds: [],
  providerEpoch: null,
  trackCount: null,
  timelineOffsetMs: 0,
  framesSent: 0,
  bytesSent: 0,
  lastStatus: null,
  identities: [],
  channels: null,
  audioMode: null,
  rollovers: [],
  lastError: null,
  droppedEmptySegments: 0,
  languageProvenance: null,
  providerPreference: null,
  captureActive: false,
  transport: null
}
