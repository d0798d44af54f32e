/*
 * Turns the state of a started capture into event properties, metric values and tags. The
 * functions are pure: they read the capture, its identities and its counters, and leave sending to
 * the caller. Shared builders supply the common part, and the start, terminal and error variants
 * add to it. Missing values are treated by destination: event properties mostly keep a null, error
 * tags leave the key out, and provenance tags spell it as the word "null".
 */
import type { CaptureCounters } from './capture-counters.ts'
import { sanitizeDatadogTags, type CaptureMetric, type Tags } from './capture-metrics.ts'
import type { CaptureIdentitySnapshot, CaptureStartInput, SelectionProvenance } from './capture-vocabulary.ts'

export type Properties = Record<string, unknown>

/** What is known of a capture that has started. The functions here put it into the words of the three services. */
export interface StartedCapture {
  input: CaptureStartInput
  /**
   * The functions here don't derive a duration from this. Those that need one take it as an
   * argument.
   */
  startedAt: number
  /**
   * While this is undefined, recording_ref is left out of the properties altogether.
   */
  recordingRef?: string | undefined
  /** Who transcribed when the stream was first ready: the figures are counted as theirs. */
  cohortIdentity?: CaptureIdentitySnapshot
  /**
   * Who transcribes now. Where a single identity is wanted, this one goes before the cohort's,
   * which serves as the fallback.
   */
  activeIdentity?: CaptureIdentitySnapshot
  counters: CaptureCounters
}

/**
 * Adds the client, flag and protocol details to the common properties. The build is left out if
 * undefined, while an undefined protocol version still leaves its key in the object.
 */
export function startedProperties(capture: StartedCapture): Properties {
  const { input } = capture
  return {
    ...commonProperties(capture),
    client_version: input.clientVersion,
    release_channel: input.releaseChannel,
    ...optionalProperty('build_sha', input.buildSha),
    flag_key: input.flagKey,
    flag_value: input.flagValue,
    decision: input.decision,
    protocol_version: input.protocolVersion
  }
}

/**
 * Spreading an undefined provenance adds no keys, so a capture without one simply lacks the four
 * selection properties.
 */
export function commonProperties({ input: { path, platform, transport, provenance }, recordingRef }: StartedCapture): Properties {
  return {
    path,
    platform,
    transport,
    ...(provenance && provenanceProperties(provenance)),
    ...optionalProperty('recording_ref', recordingRef)
  }
}

/**
 * Nulls are kept here, so an event shows that nothing was requested. The tags reuse these names
 * and turn the values into strings.
 */
export function provenanceProperties(provenance: SelectionProvenance): Record<string, string | null> {
  return {
    requested_provider: provenance.requestedProvider,
    requested_model: provenance.requestedModel,
    requested_transport: provenance.requestedTransport,
    selection_source: provenance.selectionSource
  }
}

/** What both ends of a capture report. */
export function terminalProperties(capture: StartedCapture, durationMs: number): Properties {
  const { input, cohortIdentity, activeIdentity, counters } = capture
  // Gives null on other platforms, so that a desktop capture which held no events, with 0, can be
  // told from one where the figure has no meaning.
  const onDesktop = (value: number) => (input.platform === 'desktop' ? value : null)
  return {
    ...commonProperties(capture),
    ...identityProperties('cohort', cohortIdentity),
    ...identityProperties('active', activeIdentity),
    preference_honored: preferenceHonored(input.provenance, cohortIdentity),
    final_provider_epoch: (activeIdentity ?? cohortIdentity)?.providerEpoch ?? null,
    duration_ms: durationMs,
    final_count: counters.finalCount,
    persistence_enqueued_count: counters.persistenceEnqueuedCount,
    persistence_attached_http_success_count: counters.persistenceAttachedHttpSuccessCount,
    persistence_backlog_high_water: counters.persistenceBacklogHighWater,
    desktop_ipc_held_high_water: onDesktop(counters.desktopIpcHeldHighWater),
    desktop_ipc_oldest_held_ms: onDesktop(counters.desktopIpcOldestHeldMs),
    desktop_ipc_attach_queue_high_water: onDesktop(counters.desktopIpcAttachQueueHighWater)
  }
}

/** What only a completed capture reports. */
export function completedProperties({ counters }: StartedCapture): Properties {
  // Zeros are sent as they are: a capture that was never paused reports a pause_count of 0.
  return {
    pause_count: counters.pauseCount,
    resume_count: counters.resumeCount,
    frames_sent: counters.framesSent,
    audio_bytes_sent: counters.audioBytesSent,
    partial_count: counters.partialCount,
    delayed_final_count: counters.delayedFinalCount,
    out_of_order_count: counters.outOfOrderCount,
    retry_count: counters.retryCount,
    error_count: counters.errorCount
  }
}

/** In the order in which they are sent, without what was never measured. */
export function terminalDistributions({ input, counters }: StartedCapture, durationMs: number): [CaptureMetric, number][] {
  // The order of these keys is the order of the result, because string keys keep their insertion
  // order. Off the desktop the last spread is of false and adds nothing, which leaves at most 10
  // entries instead of 13.
  const values: { [Metric in CaptureMetric]?: number | null } = {
    captured_duration_ms: durationMs,
    retry_count: counters.retryCount,
    error_count: counters.errorCount,
    persistence_backlog: counters.persistenceBacklog,
    persistence_backlog_high_water: counters.persistenceBacklogHighWater,
    delayed_final_count: counters.delayedFinalCount,
    out_of_order_count: counters.outOfOrderCount,
    first_interim_latency_ms: counters.firstInterimLatencyMs,
    first_final_latency_ms: counters.firstFinalLatencyMs,
    finalize_latency_ms: counters.finalizeLatencyMs,
    ...(input.platform === 'desktop' && {
      desktop_ipc_held_depth: counters.desktopIpcHeldHighWater,
      desktop_ipc_oldest_held_age_ms: counters.desktopIpcOldestHeldMs,
      desktop_ipc_attach_queue_high_water: counters.desktopIpcAttachQueueHighWater
    })
  }
  // Drops null alone. A measured 0 stays, and undefined would pass, so a counter that was never
  // measured has to hold null.
  return Object.entries(values).filter((entry): entry is [CaptureMetric, number] => entry[1] !== null)
}

/**
 * Tags for metric series, kept coarse: version "2.7.1" is cut to "2.7". The extra tags come last
 * and so replace a default of the same name, and the sanitizer sees the merged set.
 */
export function defaultDatadogTags({ input, cohortIdentity }: StartedCapture, extra?: Tags): Tags {
  return sanitizeDatadogTags({
    env: input.env,
    path: input.path,
    platform: input.platform,
    transport: input.transport,
    gateway_kind: input.gatewayKind,
    protocol_version: input.protocolVersion?.toString(),
    release_channel: input.releaseChannel,
    // Cut here already: the plus sign before a version's build part is no character of a tag.
    client_version: input.clientVersion.split('.', 2).join('.'),
    flag_key: input.flagKey,
    flag_value: String(input.flagValue),
    ...(input.provenance && provenanceTags(input.provenance, cohortIdentity)),
    ...extra
  })
}

/** An error report is no series, so it may name the very version and provider. */
export function sentryCommonTags(capture: StartedCapture | undefined): Tags {
  // An error may be reported before a capture has started, and then there is nothing to tag it
  // with.
  if (!capture) return {}
  const { input, activeIdentity, cohortIdentity } = capture
  // The defaults must come first: the exact client_version after them replaces the shortened one,
  // so "2.7.1" stands where "2.7" was.
  return {
    ...defaultDatadogTags(capture),
    client_version: input.clientVersion,
    ...optionalProperty('build_sha', input.buildSha),
    ...identityTags(activeIdentity ?? cohortIdentity)
  }
}

/**
 * Each null is turned into undefined first, because optionalProperty leaves out only undefined. An
 * unknown provider thus gives no tag at all.
 */
export function identityTags(identity: CaptureIdentitySnapshot | undefined): Tags {
  return {
    ...optionalProperty('provider', identity?.provider ?? undefined),
    ...optionalProperty('model', identity?.model ?? undefined),
    ...optionalProperty('adapter_version', identity?.adapterVersion ?? undefined)
  }
}

/**
 * Unlike the tags, these keys are present even without an identity: a missing cohort gives
 * cohort_provider, cohort_model and cohort_adapter_version, each null.
 */
export function identityProperties(prefix: 'cohort' | 'active', identity: CaptureIdentitySnapshot | undefined): Properties {
  return {
    [`${prefix}_provider`]: identity?.provider ?? null,
    [`${prefix}_model`]: identity?.model ?? null,
    [`${prefix}_adapter_version`]: identity?.adapterVersion ?? null
  }
}

/** Whether the provider that serves is the one that was asked for. */
export function preferenceHonored(
  provenance: SelectionProvenance | undefined,
  served: Pick<CaptureIdentitySnapshot, 'provider' | 'model'> | undefined
): string {
  // The request is tested first, so without a requested provider the answer is the word "null"
  // even before a stream is served. "pending" means requested but not yet served. Otherwise both
  // provider and model must match exactly: asking for a provider with a null model and being
  // served a named model gives "false".
  if (!provenance?.requestedProvider) return 'null'
  if (!served) return 'pending'
  return String(served.provider === provenance.requestedProvider && served.model === provenance.requestedModel)
}

/**
 * Only undefined counts as absent. Null, 0, false and an empty string are kept under the name.
 */
export function optionalProperty<Value>(name: string, value: Value | undefined): Record<string, Value> {
  return value === undefined ? {} : { [name]: value }
}

function provenanceTags(provenance: SelectionProvenance, served: CaptureIdentitySnapshot | undefined): Tags {
  // Each value becomes a string, null becoming "null", so the same four tags are there for each
  // capture that has a provenance.
  const requested = Object.entries(provenanceProperties(provenance)).map(([name, value]) => [name, String(value)] as const)
  return { ...Object.fromEntries(requested), preference_honored: preferenceHonored(provenance, served) }
}
