import type { StreamIdentity } from '#packages/transcription-protocol/index.ts'
import type { AudioCaptureDiagnostics, RecordingDiagnosticsSnapshot } from '#shared/recording/recording-diagnostics.ts'
import type { TransportDecision } from './transport-decision.ts'

/** What the main process says of the stream. */
export type LiveObservation = Pick<
  RecordingDiagnosticsSnapshot,
  | 'recordingId'
  | 'streamId'
  | 'timelineOffsetMs'
  | 'openedStreamIds'
  | 'protocolVersion'
  | 'providerEpoch'
  | 'trackCount'
  | 'framesSent'
  | 'bytesSent'
  | 'lastStatus'
  | 'identities'
  | 'droppedEmptySegments'
  | 'languageProvenance'
>

export type ObservedCapture = ReturnType<typeof newObservedCapture>

/** All that is known of one capture: counts, ids, codes and states, and never what was said. */
export function newObservedCapture(transportDecision: TransportDecision | null = null, endpointHost: string | null = null) {
  return {
    captureActive: transportDecision !== null,
    transportDecision,
    endpointHost,
    live: null as LiveObservation | null,
    persistence: { enqueued: 0, attached: 0, backlog: 0 },
    topology: { channels: null, audioMode: null, rollovers: [] } as Pick<
      RecordingDiagnosticsSnapshot,
      'channels' | 'audioMode' | 'rollovers'
    >,
    audioCapture: null as AudioCaptureDiagnostics | null,
    /** The events that the main process holds for the page. */
    ipc: { pending: 0, dropped: 0, rendererReady: false, flushes: 0, oldestHeldMs: 0 },
    attachQueue: { depth: 0, retrying: false },
    partials: 0,
    finals: 0,
    delayedFinals: 0,
    outOfOrder: 0,
    droppedEmptySegments: 0,
    lastSequenceByStream: new Map<string, number>(),
    persistenceBacklogHighWater: 0,
    ipcHeldHighWater: 0,
    ipcOldestHeldHighWaterMs: 0,
    attachQueueHighWater: 0,
    retryCount: 0,
    errorCount: 0,
    /** The newest ones. */
    errors: [] as { code: string; retryable: boolean }[],
    captureStartedAtMs: Date.now(),
    firstFinalLatencyMs: null as number | null,
    finalizeStartedAtMs: null as number | null
  }
}

/** Between two streams the main process knows of none, and what was known of the last one stays. */
export function mergeLive(previous: LiveObservation | null, next: LiveObservation): LiveObservation {
  if (!previous?.streamId || next.streamId) return next
  return {
    ...next,
    streamId: previous.streamId,
    protocolVersion: next.protocolVersion ?? previous.protocolVersion,
    providerEpoch: next.providerEpoch ?? previous.providerEpoch,
    trackCount: next.trackCount ?? previous.trackCount,
    languageProvenance: next.languageProvenance ?? previous.languageProvenance,
    framesSent: Math.max(previous.framesSent, next.framesSent),
    bytesSent: Math.max(previous.bytesSent, next.bytesSent),
    droppedEmptySegments: Math.max(previous.droppedEmptySegments, next.droppedEmptySegments)
  }
}

/** The stream that runs, or else the last one that said who transcribes it. */
export function currentStream(live: LiveObservation | null): { streamId: string | undefined; identity: StreamIdentity | undefined } {
  const streamId = live?.streamId ?? live?.identities.at(-1)?.streamId
  return { streamId, identity: live?.identities.find((entry) => entry.streamId === streamId)?.identity }
}
