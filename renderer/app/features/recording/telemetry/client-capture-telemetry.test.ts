/*
 * Drives the telemetry of a capture with a clock set by hand and sinks that write down what they
 * get. The cases cover a full run, starts that are refused, bad values in the middle of a capture,
 * an operation that fails, and the limits on metric tags. Many calls are made without waiting for
 * the one before, so the expected lists also prove that the queue keeps their order.
 */
import { expect, it, vi } from 'vitest'
import { sanitizeDatadogTags, type Tags } from './capture-metrics.ts'
import { DESKTOP_MEETING_GATEWAY_FLAG, MOBILE_MEETING_GATEWAY_FLAG, type CaptureStartInput } from './capture-vocabulary.ts'
import { createClientCaptureTelemetry } from './client-capture-telemetry.ts'

/**
 * Has the form that a hash must have: 64 lowercase hex digits.
 */
const REF = 'a'.repeat(64)
const START: CaptureStartInput = {
  path: 'desktop_meeting',
  platform: 'desktop',
  clientVersion: '0.27.0-canary.4+b1',
  releaseChannel: 'canary',
  transport: 'gateway',
  flagKey: DESKTOP_MEETING_GATEWAY_FLAG,
  flagValue: true,
  decision: 'selected',
  protocolVersion: 1,
  env: 'production',
  gatewayKind: 'realtime',
  provenance: { requestedProvider: 'deepgram', requestedModel: 'nova-3', requestedTransport: null, selectionSource: 'client_preference' }
}
const IDENTITY = { provider: 'deepgram', model: 'nova-3', adapterVersion: null, providerEpoch: 1 }
const FAILURE = { failureStage: 'persistence', errorCode: 'recording_session_sync', retryable: false } as const

/**
 * Gives each test its own telemetry and records. The common prefixes are cut from the names of
 * events and metrics, which keeps the expected lists short.
 */
function watched() {
  const clock = { now: 0 }
  const events: Record<string, unknown>[] = []
  const metrics: [string, number, Tags][] = []
  const invariants: string[] = []
  const captureException = vi.fn<(error: Error, tags: Tags) => void>()
  const refHasher = vi.fn(async () => REF)
  const note = (name: string, value: number, tags: Tags) =>
    void metrics.push([name.replace('kiroa.transcription.client.', ''), value, tags])
  const telemetry = createClientCaptureTelemetry({
    clock: () => clock.now,
    refHasher,
    posthog: { capture: (name, properties) => events.push({ step: name.replace('transcription_client_capture_', ''), ...properties }) },
    datadog: { count: note, distribution: note },
    sentry: { captureException, captureInvariant: (code) => invariants.push(code) }
  })
  return { telemetry, clock, events, metrics, invariants, captureException, refHasher }
}

it('reports a capture once from start to end, in the order of the calls', async () => {
  const { telemetry, clock, events, metrics, invariants } = watched()
  await telemetry.start({ ...START, recordingId: 'recording-1' })
  clock.now = 300
  const ready = { ...IDENTITY, streamId: 'stream-1', trackCount: 2 }
  // The second ready is ignored because the first has set the cohort. Of the two identities with
  // epoch 2 only the first counts, since the epoch has to rise. The failure comes after the
  // completion and is dropped without an invariant.
  await Promise.all([
    telemetry.ready(ready),
    telemetry.ready(ready),
    telemetry.updateIdentity({ ...IDENTITY, provider: 'other-one', providerEpoch: 2 }),
    telemetry.updateIdentity({ ...IDENTITY, providerEpoch: 2 }),
    telemetry.recordProgress({ finalCount: 2, persistenceBacklog: 4, firstFinalLatencyMs: 900, desktopIpcHeldDepth: 7, retryCount: -1 }),
    telemetry.recordProgress({ finalCount: 3, persistenceBacklog: 1, firstFinalLatencyMs: 50, desktopIpcHeldDepth: 0, errorCount: NaN }),
    telemetry.complete({ completionReason: 'finalized' }),
    telemetry.fail(FAILURE)
  ])

  expect(events).toMatchObject([
    { step: 'started', recording_ref: REF, client_version: START.clientVersion, flag_value: true, requested_transport: null },
    { step: 'ready', stream_ref: REF, ready_latency_ms: 300, track_count: 2 },
    { step: 'completed', final_count: 5, cohort_provider: 'deepgram', active_provider: 'other-one', preference_honored: 'true' }
  ])
  // The held depth is the peak of 7, not the last value of 0, and the refused -1 and NaN leave
  // their counts at 0. Latencies that nobody measured, such as that of the first interim, are
  // missing from the list.
  expect(metrics.map(([name, value]) => `${name} ${value}`)).toEqual([
    'capture.started 1',
    'capture.ready 1',
    'ready_latency_ms 300',
    'capture.completed 1',
    'captured_duration_ms 300',
    'retry_count 0',
    'error_count 0',
    'persistence_backlog 1',
    'persistence_backlog_high_water 4',
    'delayed_final_count 0',
    'out_of_order_count 0',
    'first_final_latency_ms 900',
    'desktop_ipc_held_depth 7',
    'desktop_ipc_oldest_held_age_ms 0',
    'desktop_ipc_attach_queue_high_water 0'
  ])
  // At the start no provider is known yet, so whether the preference was honored is still pending.
  expect(metrics[0]?.[2]).toMatchObject({ client_version: '0.27', preference_honored: 'pending', requested_transport: 'null' })
  expect(JSON.stringify([events, metrics])).not.toMatch(/recording-1|stream-1/)
  expect(invariants).toEqual([])
})

// Each row breaks one rule. The first two hold values that are valid alone but do not fit a
// desktop start; the long version has 33 characters, one more than allowed.
it.each<Partial<CaptureStartInput>>([
  { flagKey: MOBILE_MEETING_GATEWAY_FLAG },
  { path: 'mobile_meeting' },
  { clientVersion: '01.2.3' },
  { clientVersion: `1.2.3-${'a'.repeat(27)}` },
  { releaseChannel: 'two words' },
  { buildSha: 'abc' },
  { protocolVersion: 1.5 }
])('sends nothing after a start with %j', async (wrong) => {
  const { telemetry, events, metrics, invariants } = watched()
  // A refused start leaves no capture behind, so the ready after it counts as an event before the
  // start.
  await Promise.all([telemetry.start({ ...START, ...wrong }), telemetry.ready({ ...IDENTITY, trackCount: 1 })])
  expect(invariants).toEqual(['invalid_capture_start', 'capture_event_before_start'])
  expect([...events, ...metrics]).toEqual([])
})

// An exception may be reported before the start, and its own message is replaced by a fixed one.
// The bad ready reports both of its faults and sets no cohort, hence the null model. The bad
// completion reason does not end the capture, so the failure after it still can.
it('lets no free text out, and stays open after a bad value', async () => {
  const { telemetry, events, invariants, captureException } = watched()
  await Promise.all([
    telemetry.captureException(new Error('Acme wants a discount'), FAILURE),
    telemetry.start(START),
    telemetry.ready({ ...IDENTITY, model: 'Acme wants', trackCount: 3 }),
    telemetry.complete({ completionReason: 'Acme' as never }),
    telemetry.captureInvariant('Acme'),
    telemetry.fail({ ...FAILURE, errorCode: 'Acme wants' })
  ])
  expect(invariants).toEqual([
    'invalid_identity_snapshot',
    'invalid_track_count',
    'invalid_completion_reason',
    'invalid_invariant',
    'invalid_error_code'
  ])
  expect(events).toMatchObject([{ step: 'started' }, { step: 'failed', error_code: 'invalid_code', cohort_model: null }])
  expect(captureException.mock.calls).toEqual([
    [
      new Error('transcription_client_exception.persistence.recording_session_sync'),
      { error_code: 'recording_session_sync', failure_stage: 'persistence', retryable: 'false' }
    ]
  ])
})

it('goes on after an operation that failed, and knows no desktop figures of a phone', async () => {
  const { telemetry, events, metrics, refHasher } = watched()
  // Only the first hash fails. The capture is registered before its id is hashed, so it can still
  // be completed, though its started event was never sent.
  refHasher.mockRejectedValueOnce(new Error('no digest'))
  const phone = { path: 'mobile_meeting', platform: 'mobile', flagKey: MOBILE_MEETING_GATEWAY_FLAG, recordingId: 'r' } as const
  await expect(telemetry.start({ ...START, ...phone })).rejects.toThrow('no digest')
  await telemetry.complete({ completionReason: 'stopped' })
  expect(events).toMatchObject([{ step: 'completed', desktop_ipc_held_high_water: null }])
  expect(metrics.filter(([name]) => name.startsWith('desktop'))).toEqual([])
})

// The title is not approved, the environment and the path do not fit the pattern, and the track
// count is a number instead of a string: all four are dropped. The unknown provider stays as
// 'other'.
it('keeps the tags of metrics few', () => {
  const tags = {
    title: 'Demo',
    env: 'two words',
    path: 'x'.repeat(129),
    track_count: 2,
    provider: 'new',
    model: 'null',
    client_version: '0.27.0'
  }
  expect(sanitizeDatadogTags(tags)).toEqual({ provider: 'other', model: 'null', client_version: '0.27' })
  expect(sanitizeDatadogTags({ client_version: '1.2x' })).toEqual({})
})
