/*
 * Runs the loggers of the capture code down to `queueLog`, which is mocked, so the tests see the
 * level, message, arguments and bound fields of each entry. The output details come from a mock as
 * well, which lets one test make them unreadable. Both mocks are shared and are set up again
 * before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { queueLog } from '../core/log/main-log.ts'
import { resolveOutputDetails } from './audio-output.ts'
import { logCaptureRoute } from './capture-route-log.ts'
import { logEchoCancellerFallback, logEchoCancellerStats } from './echo-canceller-log.ts'
import { normalizeEchoCancellerStats } from './echo-canceller-stats.ts'
import { echoCancellerLevels } from './level-histograms.ts'

vi.mock('../core/log/main-log.ts')
vi.mock('./audio-output.ts')
vi.mock('../core/sound/system-audio-method.ts', () => ({ getSystemAudioCaptureMethod: () => 'wasapi-loopback' }))

/**
 * The same details as the mock returns below, but under their names in the log, where `type` is
 * `outputType`.
 */
const output = { outputType: 'headphones', transport: 'usb', matchedBy: 'default' }
beforeEach(() => {
  // Without this, `calls` and `lastCall` would still show entries of earlier tests.
  vi.mocked(queueLog).mockClear()
  // Also replaces the throwing implementation that the fallback cases leave behind.
  vi.mocked(resolveOutputDetails).mockReturnValue({ type: 'headphones', transport: 'usb', matchedBy: 'default' })
})

it('logs the way of a recording with fields that can be searched for', async () => {
  await logCaptureRoute('capture-route-selected', {
    mode: 'mic-and-speaker',
    topology: 'standard',
    systemAudioPermission: 'legacy-granted'
  })
  const fields = {
    platform: 'win32',
    ...output,
    mode: 'mic-and-speaker',
    topology: 'standard',
    captureMethod: 'wasapi-loopback',
    systemAudioPermission: 'legacy-granted'
  }
  const bound = { service: 'CaptureRoute', event: 'capture-route-selected', capture_route: fields }
  // Comparing all calls also proves that nothing else was logged.
  expect(vi.mocked(queueLog).mock.calls).toEqual([['info', 'capture-route-selected', [fields], bound]])
})

it('goes on when the way cannot be read', async () => {
  const error = new Error('no permission service')
  // The rejection is awaited inside the `try` of `logCaptureRoute`, so it ends as a warning and
  // the call itself still resolves.
  const systemAudioPermission = Promise.reject(error)
  await logCaptureRoute('capture-route-changed', { mode: 'mic-only', topology: 'standard', systemAudioPermission })
  expect(vi.mocked(queueLog).mock.calls.map(([level, , args]) => [level, args])).toEqual([['warn', ['capture-route-changed', error]]])
})

// "abc" is no whole number, so the status is left out. An unlisted code and a missing text both
// become "other".
it.each([
  ['device-start-failed:-10875', { reason: 'device-start-failed', status: -10_875 }],
  ['tap-create-failed:abc', { reason: 'tap-create-failed' }],
  ['something-new', { reason: 'other' }],
  [undefined, { reason: 'other' }]
])('reads why the echo-cancelled capture failed from %s', (failure, fields) => {
  // The fallback has to be logged even when the output cannot be read; its fields then say
  // "unknown".
  vi.mocked(resolveOutputDetails).mockImplementation(() => {
    throw new Error('busy')
  })
  logEchoCancellerFallback({ phase: 'start', failure })
  const event = { phase: 'start', ...fields, outputType: 'unknown', transport: 'unknown', matchedBy: 'default' }
  // The plain warning is queued first, so the structured event is the last call.
  expect(vi.mocked(queueLog).mock.lastCall?.slice(0, 3)).toEqual(['info', 'echo-canceller-fallback', [event]])
})

it('logs only those figures of the echo canceller that it has', () => {
  // Values of the wrong kind: NaN frames become 0 and "yes" becomes false, while an infinite
  // `erleDb` is missing from the line. The two counts at -70 give a noise floor of -69.5.
  const raw = { framesProcessed: Number.NaN, bypass: 'yes', erleDb: Infinity, delayMs: 30, micLevel: { minDb: -70, counts: [2] } }
  const stats = normalizeEchoCancellerStats({
    ...raw,
    nearEndChange: { minDb: 1.5, counts: [1] },
    doubleTalkChange: { minDb: 1, counts: [-1] }
  })
  logEchoCancellerStats('echo-canceller-stats', {
    stats,
    levels: echoCancellerLevels(stats),
    durationMs: 60_000.4,
    inputRestarts: 0,
    bypassReason: 'none',
    aecConfig: 'tuned'
  })
  expect(vi.mocked(queueLog).mock.lastCall?.[2]).toEqual([
    {
      framesProcessed: 0,
      framesDropped: 0,
      bypass: false,
      inputSampleRate: 0,
      delayMs: 30,
      noiseFloorDbfs: -69.5,
      farEndFrames: 0,
      nearEndFrames: 0,
      doubleTalkFrames: 0,
      doubleTalkShare: 0,
      durationMs: 60_000,
      inputRestarts: 0,
      bypassReason: 'none',
      aecConfig: 'tuned',
      ...output
    }
  ])
})
