/*
 * Names the metrics of a capture and cuts their tags down to a few values. A tag must be a string
 * that fits the pattern and have an approved name; after that the version is shortened and
 * providers, models and adapter versions are checked against known ones. A tag that fails is left
 * out, and the others still go.
 */
import { BOUNDED_TAG_VALUE, matching } from './capture-vocabulary.ts'

export type Tags = Record<string, string>

export const CLIENT_CAPTURE_METRICS = {
  ...namesUnder('kiroa.transcription.client.capture.', ['started', 'ready', 'completed', 'failed']),
  ...namesUnder('kiroa.transcription.client.', [
    'ready_latency_ms',
    'first_interim_latency_ms',
    'first_final_latency_ms',
    'finalize_latency_ms',
    'retry_count',
    'error_count',
    'captured_duration_ms',
    'persistence_backlog',
    'persistence_backlog_high_water',
    'delayed_final_count',
    'out_of_order_count',
    'desktop_ipc_held_depth',
    'desktop_ipc_oldest_held_age_ms',
    'desktop_ipc_attach_queue_high_water'
  ])
}

export type CaptureMetric = keyof typeof CLIENT_CAPTURE_METRICS

const APPROVED_DATADOG_TAGS = new Set([
  'env',
  'path',
  'platform',
  'transport',
  'gateway_kind',
  'provider',
  'model',
  'adapter_version',
  'protocol_version',
  'track_count',
  'release_channel',
  'client_version',
  'flag_key',
  'flag_value',
  'requested_provider',
  'requested_model',
  'requested_transport',
  'selection_source',
  'preference_honored'
])

/**
 * A provider or model that is not listed here is reported as 'other' until it is added.
 */
const PROVIDERS = ['deepgram', 'elevenlabs']
const MODELS = ['nova-3', 'scribe_v2', 'scribe_v2_realtime']
const KNOWN_IDENTITIES: Record<string, string[]> = {
  provider: PROVIDERS,
  requested_provider: PROVIDERS,
  model: MODELS,
  requested_model: MODELS,
  adapter_version: ['1', '2']
}

/** The tags that a metric may carry. Every new value of one is a new series at the service, so each has only a few. */
export function sanitizeDatadogTags(tags: Record<string, unknown>): Tags {
  const kept: Tags = {}
  for (const [name, given] of Object.entries(tags)) {
    const value = matching(given, BOUNDED_TAG_VALUE)
    if (value === undefined || !APPROVED_DATADOG_TAGS.has(name)) continue
    // Only major and minor are kept: '0.27.0-canary.4+b1' becomes '0.27'. The lookahead wants a
    // dot or the end after them, so '1.2x' gives no tag at all.
    const bounded = name === 'client_version' ? /^\d+\.\d+(?=\.|$)/.exec(value)?.[0] : boundedClientMetricIdentity(name, value)
    if (bounded !== undefined) kept[name] = bounded
  }
  return kept
}

/**
 * The text 'null' passes as it is, which keeps "none given" apart from "unknown". Tags without a
 * list keep their value.
 */
function boundedClientMetricIdentity(tag: string, value: string): string {
  const known = KNOWN_IDENTITIES[tag]
  return !known || value === 'null' || known.includes(value) ? value : 'other'
}

function namesUnder<const Key extends string>(prefix: string, keys: Key[]): Record<Key, string> {
  return Object.fromEntries(keys.map((key) => [key, prefix + key])) as Record<Key, string>
}
