import type { RecordingDiagnosticsSnapshot } from '#shared/recording/recording-diagnostics.ts'
import { registerDiagnosticsPanel } from '../../diagnostics/diagnostics-registry.ts'
import { TranscriptionDiagnosticsCollector, type CaptureTelemetryHandle } from './transcription-diagnostics-collector.ts'
import { transportDecisionFromSnapshot } from './transport-decision.ts'

export const transcriptionDiagnostics = new TranscriptionDiagnosticsCollector()
registerDiagnosticsPanel(transcriptionDiagnostics)

let applyGeneration = 0
/** Every answer repeats the last error, which is to count once. */
let lastAppliedErrorCode: string | null = null

/** Numbers a request for the main process's diagnostics, so that only the newest answer counts. */
export function nextDiagnosticsApplyGeneration(): number {
  return ++applyGeneration
}

/** Takes in what the main process says of the capture. Answers with the capture, if one runs. */
export function applyRecordingDiagnosticsSnapshot(
  snapshot: RecordingDiagnosticsSnapshot,
  generation = applyGeneration
): CaptureTelemetryHandle | undefined {
  if (generation !== applyGeneration) return undefined
  const collector = transcriptionDiagnostics
  if (!snapshot.captureActive) {
    collector.observeDroppedEmptySegments(snapshot.droppedEmptySegments)
    if (collector.isCapturing) collector.endCapture()
    return undefined
  }

  if (!collector.isCapturing) lastAppliedErrorCode = null
  const { endpointHost, channels, audioMode, rollovers, audioCapture, lastError } = snapshot
  const handle = collector.beginCapture({ decision: transportDecisionFromSnapshot(snapshot), endpointHost })
  collector.observeLive(snapshot)
  collector.observeTopology({ channels, audioMode, rollovers })
  collector.observeAudioCapture(audioCapture)
  collector.observeIpc({
    pending: snapshot.ipcPending,
    dropped: snapshot.ipcDropped,
    rendererReady: snapshot.rendererReady,
    flushes: snapshot.ipcFlushes,
    oldestHeldMs: snapshot.ipcOldestHeldMs
  })
  if (lastError && lastError.code !== lastAppliedErrorCode) {
    lastAppliedErrorCode = lastError.code
    collector.recordError(lastError)
  }
  return handle
}
