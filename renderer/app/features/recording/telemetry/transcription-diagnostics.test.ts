/*
 * Drives the real collector through the snapshot entry point and checks what the HUD, the panel
 * rows and the reported events make of it. Event and error reporting are mocked, so outcomes are
 * read from the recorded calls and awaited with vi.waitFor. The tested module keeps its collector,
 * request counter and last error code at module level; the modules are therefore reset before a
 * test and imported anew by loadPage, which hands out helpers bound to that fresh copy.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { RecordingDiagnosticsSnapshot } from '#shared/recording/recording-diagnostics.ts'

/**
 * Vitest lifts vi.mock above the imports, so its factories can use these mocks only because
 * vi.hoisted creates them even earlier.
 */
const { reportEvent, reportError } = vi.hoisted(() => ({
  reportEvent: vi.fn<(object: string, action: string, properties: object) => void>(),
  reportError: vi.fn()
}))
vi.mock('#packages/openapi-client/index.ts', () => ({ reportEvent }))
vi.mock('../../../base/error-reporting/error-reporting.ts', () => ({ reportError, reportWarning: vi.fn() }))

/**
 * Baseline of a two-track capture that runs. The apply helper spreads a change over it at the top
 * level, so a nested value such as audioCapture is replaced whole.
 */
const RUNNING: RecordingDiagnosticsSnapshot = {
  captureActive: true,
  transport: 'gateway',
  transportReason: 'gateway_default',
  providerPreference: null,
  endpointHost: 'gateway.test',
  recordingId: 'r1',
  streamId: 's1',
  openedStreamIds: ['s1'],
  protocolVersion: 1,
  providerEpoch: 3,
  trackCount: 2,
  timelineOffsetMs: 0,
  framesSent: 40,
  bytesSent: 4000,
  lastStatus: null,
  identities: [{ streamId: 's1', identity: { provider: 'deepgram', model: 'nova-3', adapter_version: null } }],
  channels: 2,
  audioMode: null,
  rollovers: [],
  lastError: null,
  droppedEmptySegments: 0,
  languageProvenance: null,
  audioCapture: null,
  ipcPending: 0,
  ipcDropped: 0,
  rendererReady: true,
  ipcFlushes: 1,
  ipcOldestHeldMs: 0
}
const FAILURE = { failureStage: 'streaming', errorCode: 'recording_transcription', retryable: false } as const

beforeEach(() => {
  vi.resetModules()
  vi.resetAllMocks()
})

/**
 * Both imports follow the same reset, so the HUD and the collector share one set of module state;
 * a static import would carry a collector over from earlier tests.
 */
async function loadPage() {
  const { transcriptionDiagnostics: collector, ...answers } = await import('./transcription-diagnostics.ts')
  const { getDiagnosticsHudState } = await import('../../diagnostics/diagnostics-hud.ts')
  return {
    collector,
    hud: getDiagnosticsHudState,
    ask: answers.nextDiagnosticsApplyGeneration,
    apply: (change?: Partial<RecordingDiagnosticsSnapshot>, generation?: number) =>
      answers.applyRecordingDiagnosticsSnapshot({ ...RUNNING, ...change }, generation),
    rows: (sectionId: string) =>
      collector.collect().flatMap(({ id, rows }) => (id === sectionId ? rows.map((row) => `${row.label}: ${row.value}`) : []))
  }
}
const outcomes = () =>
  reportEvent.mock.calls.filter(([, step]) => step === 'completed' || step === 'failed').map(([, step, told]) => ({ step, ...told }))

it('takes only the newest answer, and shows nothing before a capture', async () => {
  const { apply, ask, hud } = await loadPage()
  // Numbers 1 and 2 are handed out, so the counter stands at 2 and the snapshot with 1 is refused,
  // although it says that a capture is active.
  const [older, newer] = [ask(), ask()]
  apply({ captureActive: false }, newer)
  expect(apply({}, older)).toBeUndefined()
  expect(hud().visible).toBe(false)
})

it('follows stream, segments and saves without making a row, and shows them when asked', async () => {
  const { collector, apply, hud, rows } = await loadPage()
  const collect = vi.spyOn(collector, 'collect')
  const mic = {
    source: 'sox',
    firstDataAfterMs: null,
    device: { deviceId: 7, transport: 'usb', sampleRateHz: 48_000, alive: false, running: null }
  } as const
  const lastFailure = { stage: 'create', osStatus: 560, fourCC: '!obj', reason: 'busy', atIso: 'noon' }
  const systemAudio = {
    method: 'process-tap',
    state: 'retrying',
    flowing: false,
    permission: null,
    device: null,
    processTapAttempts: 2,
    lastFailure
  }
  apply()
  expect(hud()).toEqual({ visible: true, indicator: 'gateway' })
  // 3 and 4 both lie below 5, yet one out-of-order final is expected: 3 falls after 5, while 4
  // rises again after 3.
  for (const sequence of [5, 3, 4])
    collector.recordIngest({ streamId: 's1', sequence, isFinal: true, kind: 'final_accepted', delayed: sequence === 3 })
  collector.observePersistence({ enqueued: 5, attached: 3, backlog: 2 })
  // Nulls, a zero and another host arrive during the capture; the rows below must still show s1,
  // 3, 40 and gateway.test.
  apply({ streamId: null, providerEpoch: null, framesSent: 0, endpointHost: 'other.test', audioCapture: { mic, systemAudio } as never })
  expect(hud().indicator).toBe('degraded')
  // Has to come before the rows are read, since the rows helper itself calls collect.
  expect(collect).not.toHaveBeenCalled()

  expect(collector.panel().sections.flatMap(({ id }) => rows(id))).toEqual(
    expect.arrayContaining([
      'Provider: deepgram',
      'Adapter version: not reported',
      'Endpoint host: gateway.test',
      'stream_id: s1',
      'provider_epoch: 3',
      'frames sent: 40',
      'frame_size: 6400',
      'mic device: #7 usb @ 48000 Hz, dead, running?',
      "process tap last failure (recording): create OSStatus 560 '!obj' (busy) at noon",
      'gain (dB): 6.0 dB',
      'delayed finals: 1',
      'out of order: 1',
      'enqueued vs attached: disagree (5 enqueued, 3 attached)'
    ])
  )
  expect(['gateway.test', 'the contract', ''].map((phrase) => collector.containsTranscript(phrase))).toEqual([true, false, false])
})

it('gives each capture one outcome, and none by the handle of another', async () => {
  const { collector, apply } = await loadPage()
  collector.prepareCapture('m1', 'w1')
  const first = apply()
  expect([collector.captureHandleForMeeting('m1'), collector.captureHandleForWindow('w1'), apply()]).toEqual([first, first, first])
  collector.endCapture()
  collector.prepareCapture('m2', 'w2')
  const second = apply({ framesSent: 9, lastStatus: 'provider_reconnecting' })
  expect(collector.captureHandleForMeeting('m1')).toBeUndefined()
  // The old handle is used while the second capture runs, and the second handle again after its
  // failure: two outcomes are expected, not three, and the first keeps its own 40 frames.
  collector.completeCapture(first)
  collector.failCapture(second, FAILURE)
  collector.completeCapture(second)

  await vi.waitFor(() => expect(outcomes()).toHaveLength(2))
  expect(outcomes()).toContainEqual(expect.objectContaining({ step: 'completed', completion_reason: 'interrupted', frames_sent: 40 }))
  expect(outcomes()).toContainEqual(
    expect.objectContaining({ step: 'failed', error_code: 'recording_transcription', cohort_provider: null })
  )
  const stream_ref = '3ec83b6c89b3daed468aab565f4f5bcead9d78273b0c009992d0beb35f145287'
  expect(reportEvent).toHaveBeenCalledWith('transcription_client_capture', 'ready', expect.objectContaining({ stream_ref }))
})

it('counts a repeated error once, and keeps only the newest errors', async () => {
  const { collector, apply, rows } = await loadPage()
  // A code is compared with the last applied one, so the second internal_error is skipped, but the
  // fourth snapshot counts again after odd: three rows.
  for (const code of ['internal_error', 'internal_error', 'odd', 'internal_error']) apply({ lastError: { code, retryable: true } })
  expect(rows('errors').map((row) => row.endsWith('recognized=true'))).toEqual([true, false, true])
  // The loop adds 4094 errors to the 3 present, 4097 in all. The list holds 4096, so the oldest
  // internal_error drops out and odd comes first, while the outcome still counts 4097.
  for (let each = 3; each < 4097; each++) collector.recordError({ code: 'finalize_timeout', retryable: true })
  expect(rows('errors')[0]).toBe('odd: retryable=true recognized=false')
  expect(collector.telemetrySafeSummary().error_count).toBe(4096)
  collector.completeCapture(apply())
  await vi.waitFor(() => expect(outcomes()).toMatchObject([{ error_count: 4097 }]), 10_000)
})

it('leaves no rejection unhandled when a service fails', async () => {
  const { apply } = await loadPage()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const failure = new Error('blocked')
  reportEvent.mockImplementationOnce(() => {
    throw failure
  })
  apply()
  await vi.waitFor(() => expect(reportError).toHaveBeenCalledWith(failure))
})
