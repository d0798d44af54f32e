/*
 * Keeps the state of one capture and passes it on in two directions: to telemetry as progress,
 * identity and a single outcome, and to the diagnostics as a panel, a summary and change notices.
 * The usual order is prepareCapture, beginCapture, the observe and record calls, beginFinalize,
 * endCapture, and then completeCapture or failCapture with the handle. Most updates replace part
 * of the shared state and announce the change. Totals are sent just before the outcome, and a
 * handle that is no longer current is ignored.
 */
import { isProtocolErrorCode } from '#packages/transcription-protocol/index.ts'
import { publishDiagnosticsHud } from '../../diagnostics/diagnostics-hud.ts'
import {
  assembleDiagnosticPanel,
  type DiagnosticContributor,
  type DiagnosticPanel,
  type DiagnosticSection
} from '../../diagnostics/diagnostics-panel.ts'
import { notifyDiagnosticsPanelListeners } from '../../diagnostics/diagnostics-registry.ts'
import { payloadContainsForbiddenContent } from '../../diagnostics/payload-contains-forbidden-content.ts'
import type { IfKnown } from '../analytics/event-reporter.ts'
import type { CaptureFailure, CompletionReason } from './capture-vocabulary.ts'
import type { ClientCaptureTelemetry } from './client-capture-telemetry.ts'
import {
  captureDesktopClientTelemetryException,
  completeDesktopClientCapture,
  failDesktopClientCapture,
  readyDesktopClientCapture,
  recordDesktopClientCaptureProgress,
  recordDesktopClientInterimPresented,
  startDesktopClientCapture,
  updateDesktopClientCaptureIdentity
} from './desktop-client-capture.ts'
import { currentStream, mergeLive, newObservedCapture, type LiveObservation, type ObservedCapture } from './observed-capture.ts'
import { preferenceHonored, provenanceProperties } from './started-capture.ts'
import { transcriptionSections } from './transcription-sections.ts'
import { clientSelectionProvenance, type TransportDecision } from './transport-decision.ts'

/**
 * Bounds the list of errors kept for the panel, not the count of them.
 */
const DIAGNOSTIC_EVENT_BUFFER_LIMIT = 4096

/** Names one capture, so that a late report cannot end the telemetry of the next. */
export interface CaptureTelemetryHandle {
  /**
   * Rises by one with each capture, but handles are compared as objects, so a copy with the same
   * number is not accepted.
   */
  readonly generation: number
}

/**
 * Null means not known, and the two lookups below treat that differently for meetings and windows.
 */
interface RecordingIds {
  meetingId: string | null
  windowId: string | null
}

interface Ingest {
  streamId: string
  sequence: number
  isFinal: boolean
  kind: 'interim_updated' | 'final_accepted'
  /** A final that came when the next sentence was under way already. */
  delayed: boolean
}

const NO_RECORDING: RecordingIds = { meetingId: null, windowId: null }

/**
 * Joins what the main process says of the running capture with what the page sees of it. It feeds the capture's telemetry and the
 * diagnostics. A capture that has ended stays until the next begins: its outcome is still to come.
 */
export class TranscriptionDiagnosticsCollector implements DiagnosticContributor {
  readonly id = 'transcription'
  readonly #listeners = new Set<() => void>()
  /**
   * Counts announced changes, and has nothing to do with the generation in a handle.
   */
  #generation = 0
  /**
   * Without a decision this starts out inactive and with a null transport, which keeps the HUD
   * hidden until the first capture.
   */
  #capture = newObservedCapture()
  #telemetry: ClientCaptureTelemetry | null = null
  /**
   * Kept after the capture ends, so that its outcome can still be matched.
   */
  #handle: CaptureTelemetryHandle | undefined
  /**
   * Guards the single outcome. Only the start of another capture resets it.
   */
  #isTerminalSubmitted = false
  /**
   * The recording of the current or last capture, by which its handle is looked up.
   */
  #bound = NO_RECORDING
  /**
   * The recording meant for the next capture, used up when that begins.
   */
  #prepared = NO_RECORDING

  get isCapturing(): boolean {
    return this.#capture.captureActive
  }

  get reconnecting(): boolean {
    return this.#capture.live?.lastStatus === 'provider_reconnecting'
  }

  get backlog(): number {
    return this.#capture.persistence.backlog
  }

  /**
   * Stays set after the capture ends, since the decision is kept until the next one replaces it.
   */
  get transport(): TransportDecision['transport'] | null {
    return this.#capture.transportDecision?.transport ?? null
  }

  /** Says which recording the running capture is, or else the next one. */
  prepareCapture(meetingId: IfKnown<string>, windowId: IfKnown<string>): void {
    const ids = { meetingId: meetingId ?? null, windowId: windowId ?? null }
    // Once a capture has ended, new ids wait for the next one. Overwriting the bound ids then
    // would keep the late outcome of the ended capture from finding its handle.
    if (this.isCapturing) this.#bound = ids
    else this.#prepared = ids
  }

  /** Changes nothing while a capture runs. */
  beginCapture({ decision, endpointHost }: { decision: TransportDecision; endpointHost: string | null }): CaptureTelemetryHandle {
    // A second begin gets the handle of the running capture, and its own decision is ignored.
    if (this.isCapturing && this.#handle) return this.#handle
    // Closes a previous capture that never got an outcome, and does nothing if it has one or if
    // there was none. This has to come before the state and telemetry are replaced, because the
    // totals are read from them.
    this.completeCapture(this.#handle, 'interrupted')
    const handle = { generation: (this.#handle?.generation ?? 0) + 1 }
    this.#capture = newObservedCapture(decision, endpointHost)
    this.#telemetry = startDesktopClientCapture(decision)
    this.#handle = handle
    this.#isTerminalSubmitted = false
    // Moved over even when nothing was prepared, so that a new capture is never bound to the
    // recording of the one before.
    this.#bound = this.#prepared
    this.#prepared = NO_RECORDING
    this.#emit()
    return handle
  }

  beginFinalize(): void {
    // The first call sets the time and repeated calls leave it, so the latency covers the whole of
    // the finalizing.
    this.#capture.finalizeStartedAtMs ??= Date.now()
  }

  endCapture(): void {
    // Clears the flag and nothing else. Counts, handle and telemetry stay for the outcome that
    // follows.
    this.#change({ captureActive: false })
  }

  observeLive(observation: LiveObservation): void {
    this.#capture.live = mergeLive(this.#capture.live, observation)
    // Takes the observation as it came, not the merged one, so the identity sent is what the main
    // process says now.
    this.#publishIdentity(observation)
    // Comes last because this call also announces the change, the new live state included.
    this.observeDroppedEmptySegments(observation.droppedEmptySegments)
  }

  observeDroppedEmptySegments(count: number): void {
    // The count is a running total that arrives by two ways, so a lower one is taken as older: 5
    // followed by 3 stays 5.
    this.#change({ droppedEmptySegments: Math.max(this.#capture.droppedEmptySegments, count) })
  }

  observePersistence(persistence: ObservedCapture['persistence']): void {
    // Backlogs of 3, 7 and 2 leave a current value of 2 and a high water of 7.
    this.#change({ persistence, persistenceBacklogHighWater: Math.max(this.#capture.persistenceBacklogHighWater, persistence.backlog) })
  }

  observeTopology(topology: ObservedCapture['topology']): void {
    this.#change({ topology })
  }

  observeAudioCapture(audioCapture: ObservedCapture['audioCapture']): void {
    this.#change({ audioCapture })
  }

  observeIpc(ipc: ObservedCapture['ipc']): void {
    // The current figures are replaced, while the two peaks only rise within a capture.
    this.#change({
      ipc,
      ipcHeldHighWater: Math.max(this.#capture.ipcHeldHighWater, ipc.pending),
      ipcOldestHeldHighWaterMs: Math.max(this.#capture.ipcOldestHeldHighWaterMs, ipc.oldestHeldMs)
    })
  }

  observeAttachQueue(attachQueue: ObservedCapture['attachQueue']): void {
    this.#change({ attachQueue, attachQueueHighWater: Math.max(this.#capture.attachQueueHighWater, attachQueue.depth) })
  }

  recordIngest({ streamId, sequence, isFinal, kind, delayed }: Ingest): void {
    const capture = this.#capture
    // The first sequence of a stream is compared with itself and so is never out of order, nor is
    // a repeated one.
    if (sequence < (capture.lastSequenceByStream.get(streamId) ?? sequence)) capture.outOfOrder++
    // Stores the newest arrival, not the highest number: 5, 3, 4 counts one out of order, because
    // 4 is then compared with 3.
    capture.lastSequenceByStream.set(streamId, sequence)
    if (isFinal) {
      // Set by the first final only. A latency of 0 also stays, since only null or undefined is
      // filled in.
      capture.firstFinalLatencyMs ??= msSince(capture.captureStartedAtMs)
      capture.finals++
      if (delayed) capture.delayedFinals++
    } else if (kind === 'interim_updated') capture.partials++
    // The counters above were changed in place, past #change, so the notice has to be given here.
    this.#emit()
  }

  recordInterimPresented(): void {
    recordDesktopClientInterimPresented(this.#telemetry)
  }

  recordRetry(): void {
    // Gives no notice of its own. The total goes out with the progress sent before the outcome.
    this.#capture.retryCount++
  }

  recordError({ code, retryable }: ObservedCapture['errors'][number]): void {
    const { errors, errorCount } = this.#capture
    if (!isProtocolErrorCode(code)) recordDesktopClientCaptureProgress(this.#telemetry, { unknownWireErrorCount: 1 })
    // push returns the new length, so the 4097th error pushes out the oldest one.
    if (errors.push({ code, retryable }) > DIAGNOSTIC_EVENT_BUFFER_LIMIT) errors.shift()
    // Counts on past the limit of the list, so the total sent to telemetry still includes the
    // errors that were dropped from it.
    this.#change({ errorCount: errorCount + 1 })
  }

  captureHandleForMeeting(meetingId: IfKnown<string>): CaptureTelemetryHandle | undefined {
    // An unknown meeting matches a capture that was itself bound without one.
    return this.#bound.meetingId === (meetingId ?? null) ? this.#handle : undefined
  }

  captureHandleForWindow(windowId: IfKnown<string>): CaptureTelemetryHandle | undefined {
    // Stricter than the meeting lookup: without a window id there is no match, even if the capture
    // has none either.
    return windowId && this.#bound.windowId === windowId ? this.#handle : undefined
  }

  completeCapture(handle: CaptureTelemetryHandle | undefined, reason: CompletionReason = 'finalized'): void {
    // Taking the outcome sends the totals first, so they precede the completion. A second outcome,
    // or one for an older handle, is dropped.
    if (this.#takeOutcome(handle)) completeDesktopClientCapture(this.#telemetry, reason)
  }

  failCapture(handle: CaptureTelemetryHandle | undefined, failure: CaptureFailure): void {
    if (this.#takeOutcome(handle)) failDesktopClientCapture(this.#telemetry, failure)
  }

  captureException(handle: CaptureTelemetryHandle | undefined, error: unknown, failure: CaptureFailure): void {
    // Does not use up the outcome: the capture can still be completed or failed afterwards, and an
    // exception after the outcome is still reported while the handle is current.
    if (handle && handle === this.#handle) captureDesktopClientTelemetryException(this.#telemetry, error, failure)
  }

  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener)
    // A set holds the same function once, so subscribing it twice still takes a single unsubscribe
    // to remove it.
    return () => void this.#listeners.delete(listener)
  }

  collect(): DiagnosticSection[] {
    return transcriptionSections(this.#capture)
  }

  panel(): DiagnosticPanel {
    return assembleDiagnosticPanel({ id: this.id, title: 'Transcription', generation: this.#generation, contributors: [this] })
  }

  telemetrySafeSummary(): Record<string, string | number | boolean | null> {
    // The parts with their own structure are taken out by name. The rest is read field by field
    // below, so a new field doesn't enter the summary by itself.
    const { transportDecision, live, persistence, ipc, attachQueue, ...counts } = this.#capture
    const provenance = clientSelectionProvenance(transportDecision)
    // The preference is judged by the first identity listed, so a later change of provider doesn't
    // alter it. The error count here is the length of the kept list, at most 4096.
    return {
      transport: this.transport,
      ...provenanceProperties(provenance),
      preference_honored: preferenceHonored(provenance, live?.identities[0]?.identity),
      partials: counts.partials,
      finals: counts.finals,
      delayed_finals: counts.delayedFinals,
      out_of_order: counts.outOfOrder,
      dropped_empty: counts.droppedEmptySegments,
      ...persistence,
      ipc_pending: ipc.pending,
      ipc_dropped: ipc.dropped,
      ipc_oldest_held_ms: ipc.oldestHeldMs,
      attach_depth: attachQueue.depth,
      attach_retrying: attachQueue.retrying,
      error_count: counts.errors.length
    }
  }

  /** Whether the phrase stands anywhere in what the collector shows. For a spoken one it never may. */
  containsTranscript(phrase: string): boolean {
    return payloadContainsForbiddenContent([this.panel(), this.telemetrySafeSummary(), this.#capture.errors], [phrase])
  }

  /** The first outcome of the current capture wins, and brings the totals along. */
  #takeOutcome(handle: CaptureTelemetryHandle | undefined): boolean {
    // No handle, an outdated handle or an outcome already taken each end it here, before anything
    // is sent.
    if (!handle || handle !== this.#handle || this.#isTerminalSubmitted) return false
    this.#isTerminalSubmitted = true
    this.#publishTerminalProgress()
    return true
  }

  #publishTerminalProgress(): void {
    // Figures with no measurement are passed as undefined, while a capture without live data
    // reports 0 frames and bytes. The finalize latency is measured at this moment, so this belongs
    // right at the outcome.
    const { live, persistence, ipc, ...counts } = this.#capture
    recordDesktopClientCaptureProgress(this.#telemetry, {
      framesSent: live?.framesSent ?? 0,
      audioBytesSent: live?.bytesSent ?? 0,
      partialCount: counts.partials,
      finalCount: counts.finals,
      delayedFinalCount: counts.delayedFinals,
      outOfOrderCount: counts.outOfOrder,
      persistenceEnqueuedCount: persistence.enqueued,
      persistenceAttachedHttpSuccessCount: persistence.attached,
      persistenceBacklog: persistence.backlog,
      persistenceBacklogHighWater: counts.persistenceBacklogHighWater,
      retryCount: counts.retryCount,
      errorCount: counts.errorCount,
      firstFinalLatencyMs: counts.firstFinalLatencyMs ?? undefined,
      finalizeLatencyMs: counts.finalizeStartedAtMs === null ? undefined : msSince(counts.finalizeStartedAtMs),
      desktopIpcHeldDepth: ipc.pending,
      desktopIpcHeldHighWater: counts.ipcHeldHighWater,
      desktopIpcOldestHeldMs: counts.ipcOldestHeldHighWaterMs,
      desktopIpcAttachQueueHighWater: counts.attachQueueHighWater
    })
  }

  #publishIdentity(observation: LiveObservation): void {
    // If the observation has no stream, the last listed identity is used. If its stream isn't
    // listed, the names below are null.
    const { streamId, identity: reported } = currentStream(observation)
    const identity = {
      provider: reported?.provider ?? null,
      model: reported?.model ?? null,
      adapterVersion: reported?.adapter_version ?? null,
      providerEpoch: observation.providerEpoch ?? 0
    }
    // A stream that has no trouble may never send a status. It names its provider when it is ready.
    if (observation.lastStatus ? observation.lastStatus === 'provider_ready' : reported)
      readyDesktopClientCapture(this.#telemetry, { ...identity, streamId, trackCount: observation.trackCount ?? 1 })
    // Sent for each observation, ready or not, and after the ready report when there is one.
    updateDesktopClientCaptureIdentity(this.#telemetry, identity)
  }

  #change(change: Partial<ObservedCapture>): void {
    // The copy is shallow: persistence, ipc and the like are replaced whole, so a caller must pass
    // complete objects.
    Object.assign(this.#capture, change)
    this.#emit()
  }

  /** Only says that something has changed. No row is made until somebody looks. */
  #emit(): void {
    // Raised before anyone is told, so a listener that asks for the panel at once gets the new
    // number.
    this.#generation++
    const { isCapturing: captureActive, reconnecting, backlog } = this
    publishDiagnosticsHud({ visible: this.transport !== null, captureActive, reconnecting, backlog })
    notifyDiagnosticsPanelListeners()
    for (const listener of this.#listeners) listener()
  }
}

/**
 * The wall clock can be set back while time is measured, and a negative result then becomes 0.
 */
function msSince(time: number): number {
  return Math.max(0, Date.now() - time)
}
