/*
 * Turns the calls of a recording into events, metrics and error reports. Each public operation
 * goes through one serial queue, and those that need a running capture pass a second gate, which
 * reports a call before the start and silently drops one after the end. A valid start creates the
 * capture, the first valid ready fixes its cohort identity, progress gathers in its counters, and
 * the first valid completion or failure sends them and closes it. Reports of exceptions,
 * invariants and single metrics work at any time.
 */
import { createSerialAttachQueue } from '../saving/serial-attach-queue.ts'
import { INITIAL_COUNTERS, withProgress, type CaptureProgressUpdate } from './capture-counters.ts'
import { CLIENT_CAPTURE_METRICS, sanitizeDatadogTags, type CaptureMetric, type Tags } from './capture-metrics.ts'
import {
  ERROR_CODE,
  finiteNonNegative,
  isValidCaptureStart,
  matching,
  sanitizeCompletionReason,
  sanitizeErrorCode,
  sanitizeFailureStage,
  sanitizeIdentitySnapshot,
  sanitizeRef,
  sanitizeTrackCount,
  type CaptureFailure,
  type CaptureIdentitySnapshot,
  type CaptureStartInput,
  type CompletionReason
} from './capture-vocabulary.ts'
import {
  commonProperties,
  completedProperties,
  defaultDatadogTags,
  identityProperties,
  identityTags,
  optionalProperty,
  sentryCommonTags,
  startedProperties,
  terminalDistributions,
  terminalProperties,
  type Properties,
  type StartedCapture
} from './started-capture.ts'

export const CAPTURE_EVENT_OBJECT = 'transcription_client_capture'

export interface CaptureTelemetryDependencies {
  /**
   * Must count in milliseconds, because differences between its readings are reported as such.
   */
  clock(): number
  refHasher(raw: string): Promise<string>
  posthog: { capture(event: string, properties: Properties): void }
  datadog: Record<'count' | 'distribution', (metric: string, value: number, tags: Tags) => void>
  sentry: { captureException(error: Error, tags: Tags): void; captureInvariant(code: string, tags: Tags): void }
}

export interface CaptureReadySnapshot extends CaptureIdentitySnapshot {
  streamId?: string | undefined
  trackCount: number
}

/**
 * Reports one capture, from its start to its one outcome, to analytics, monitoring and error reporting. Its operations run in the
 * order of their calls. A bad value fails none of them: it is reported as a broken invariant.
 */
export class ClientCaptureTelemetry {
  readonly #sinks: CaptureTelemetryDependencies
  readonly #queue = createSerialAttachQueue()
  /**
   * Set once by the first valid start and never cleared: each instance serves a single capture.
   */
  #capture: StartedCapture | undefined
  #isTerminal = false

  constructor(dependencies: CaptureTelemetryDependencies) {
    this.#sinks = dependencies
  }

  start(input: CaptureStartInput): Promise<void> {
    return this.#enqueue(async () => {
      if (this.#capture) return this.#invariant('capture_started_more_than_once')
      if (!isValidCaptureStart(input)) return this.#invariant('invalid_capture_start')
      const capture: StartedCapture = { input, startedAt: this.#sinks.clock(), counters: { ...INITIAL_COUNTERS } }
      // Stored before the wait for the hash. If hashing fails, start rejects and sends no event,
      // but later operations still find the capture, and a second start is refused.
      this.#capture = capture
      capture.recordingRef = await this.#refOf(input.recordingId, 'recording_ref_invalid')
      this.#report('started', startedProperties(capture), defaultDatadogTags(capture))
    })
  }

  /** Only the first valid one counts. */
  ready(snapshot: CaptureReadySnapshot): Promise<void> {
    return this.#whileOpen(async (capture) => {
      if (capture.cohortIdentity) return
      const identity = this.#checkedIdentity(snapshot)
      const trackCount = sanitizeTrackCount(snapshot.trackCount)
      if (!trackCount) this.#invariant('invalid_track_count')
      if (!identity || !trackCount) return

      // The cohort stays as it is for the rest of the capture, while the active identity may
      // change with later updates.
      capture.cohortIdentity = capture.activeIdentity = identity
      // Read before the stream id is hashed, so that the time for hashing does not count as
      // latency.
      const latencyMs = this.#elapsedMs(capture)
      const properties = {
        ...commonProperties(capture),
        ...optionalProperty('stream_ref', await this.#refOf(snapshot.streamId, 'stream_ref_invalid')),
        ...identityProperties('cohort', identity),
        provider_epoch: identity.providerEpoch,
        track_count: trackCount,
        ready_latency_ms: latencyMs
      }
      const tags = defaultDatadogTags(capture, { ...identityTags(identity), track_count: String(trackCount) })
      this.#report('ready', properties, tags)
      this.#sinks.datadog.distribution(CLIENT_CAPTURE_METRICS.ready_latency_ms, latencyMs, tags)
    })
  }

  updateIdentity(snapshot: CaptureIdentitySnapshot): Promise<void> {
    return this.#whileOpen((capture) => {
      const identity = this.#checkedIdentity(snapshot)
      // The fallback of -1 lets an epoch of 0 count while there is no identity yet. An equal or
      // lower epoch is a repeated or late message and changes nothing.
      if (identity && identity.providerEpoch > (capture.activeIdentity?.providerEpoch ?? -1)) capture.activeIdentity = identity
    })
  }

  recordProgress(update: CaptureProgressUpdate): Promise<void> {
    return this.#whileOpen((capture) => {
      // A count of 0 or a missing one reports nothing. The rest of the update is counted either
      // way.
      if (finiteNonNegative(update.unknownWireErrorCount)) this.#invariant('unknown_wire_error_code')
      capture.counters = withProgress(capture.counters, update)
    })
  }

  interimPresented(): Promise<void> {
    // Later calls change nothing, even if the first latency was 0.
    return this.#whileOpen((capture) => void (capture.counters.firstInterimLatencyMs ??= this.#elapsedMs(capture)))
  }

  complete({ completionReason }: { completionReason: CompletionReason }): Promise<void> {
    return this.#whileOpen((capture) => {
      // The capture stays open after a bad reason, so a later valid outcome can still end it.
      if (!sanitizeCompletionReason(completionReason)) return this.#invariant('invalid_completion_reason')
      this.#end(capture, 'completed', { ...completedProperties(capture), completion_reason: completionReason })
    })
  }

  fail(failure: CaptureFailure): Promise<void> {
    return this.#whileOpen((capture) => {
      const checked = this.#checkedFailure(failure)
      if (checked) this.#end(capture, 'failed', checked)
    })
  }

  /** The error itself stays here: its message may quote the meeting. */
  captureException(_error: unknown, failure: CaptureFailure): Promise<void> {
    return this.#enqueue(() => {
      const checked = this.#checkedFailure(failure)
      if (!checked) return
      // Built only from the checked stage and code, for example
      // 'transcription_client_exception.persistence.recording_session_sync'.
      const report = new Error(`transcription_client_exception.${checked.failure_stage}.${checked.error_code}`)
      this.#sinks.sentry.captureException(report, { ...checked, retryable: String(checked.retryable), ...sentryCommonTags(this.#capture) })
    })
  }

  captureInvariant(code: string): Promise<void> {
    return this.#enqueue(() => this.#invariant(matching(code, ERROR_CODE) ?? 'invalid_invariant'))
  }

  /**
   * Does not need a capture and also works after the end of one. A value of 0 is valid, hence the
   * comparison with undefined.
   */
  distribution(metric: CaptureMetric, value: number, tags: Tags): Promise<void> {
    return this.#enqueue(() => {
      if (finiteNonNegative(value) === undefined) return this.#invariant('invalid_metric_value')
      this.#sinks.datadog.distribution(CLIENT_CAPTURE_METRICS[metric], value, sanitizeDatadogTags(tags))
    })
  }

  #enqueue(operation: () => void | Promise<void>): Promise<void> {
    // The async wrapper turns an error thrown at once into a rejection, so callers meet each
    // failure in the promise.
    return this.#queue.runExclusively(async () => await operation())
  }

  #whileOpen(operation: (capture: StartedCapture) => void | Promise<void>): Promise<void> {
    return this.#enqueue(async () => {
      // Checked when the operation's turn comes, not when it is called. A ready called right after
      // start, without waiting, therefore finds the capture.
      if (!this.#capture) this.#invariant('capture_event_before_start')
      else if (!this.#isTerminal) await operation(this.#capture)
    })
  }

  #end(capture: StartedCapture, outcome: 'completed' | 'failed', properties: Properties): void {
    // Set before anything is sent: if a sink throws, a later call cannot report a second outcome.
    this.#isTerminal = true
    const durationMs = this.#elapsedMs(capture)
    // The metrics carry the identity from the time of ready, even if the provider has changed
    // since. Without a ready there is none.
    const tags = defaultDatadogTags(capture, identityTags(capture.cohortIdentity))
    // The properties of the outcome come last and win over the common ones of the same name.
    this.#report(outcome, { ...terminalProperties(capture, durationMs), ...properties }, tags)
    for (const [metric, value] of terminalDistributions(capture, durationMs))
      this.#sinks.datadog.distribution(CLIENT_CAPTURE_METRICS[metric], value, tags)
  }

  #report(step: 'started' | 'ready' | 'completed' | 'failed', properties: Properties, tags: Tags): void {
    this.#sinks.posthog.capture(`${CAPTURE_EVENT_OBJECT}_${step}`, properties)
    this.#sinks.datadog.count(CLIENT_CAPTURE_METRICS[step], 1, tags)
  }

  /**
   * Calls the sink directly, because it already runs inside an operation of the queue.
   */
  #invariant(code: string): void {
    this.#sinks.sentry.captureInvariant(code, { invariant: code, ...sentryCommonTags(this.#capture) })
  }

  #checkedIdentity(snapshot: CaptureIdentitySnapshot): CaptureIdentitySnapshot | undefined {
    const identity = sanitizeIdentitySnapshot(snapshot)
    if (!identity) this.#invariant('invalid_identity_snapshot')
    return identity
  }

  /**
   * A bad stage discards the failure, but a bad code is only replaced: 'Acme wants' becomes
   * 'invalid_code', and the failure is still reported along with an invariant.
   */
  #checkedFailure({ failureStage, errorCode, retryable }: CaptureFailure) {
    if (!sanitizeFailureStage(failureStage)) {
      this.#invariant('invalid_failure_stage')
      return undefined
    }
    const code = sanitizeErrorCode(errorCode)
    if (code !== errorCode) this.#invariant('invalid_error_code')
    return { failure_stage: failureStage, error_code: code, retryable }
  }

  /**
   * The raw id goes to the hasher and nowhere else. No id gives no reference and no complaint; a
   * hash of the wrong form gives an invariant and no reference. If the hasher rejects, the
   * operation rejects too.
   */
  async #refOf(id: string | undefined, invariant: string): Promise<string | undefined> {
    if (id === undefined) return undefined
    const ref = sanitizeRef(await this.#sinks.refHasher(id))
    if (!ref) this.#invariant(invariant)
    return ref
  }

  #elapsedMs({ startedAt }: StartedCapture): number {
    // A clock that was set back gives 0 instead of a negative duration.
    return Math.max(0, this.#sinks.clock() - startedAt)
  }
}

export function createClientCaptureTelemetry(dependencies: CaptureTelemetryDependencies): ClientCaptureTelemetry {
  return new ClientCaptureTelemetry(dependencies)
}
