/*
 * Checks what recording analytics let out: failure events through a fake sink and a spy on the
 * diagnostics, and meeting links through safeUrlHost.
 */
import { expect, it, vi } from 'vitest'
import { transcriptionDiagnostics } from '../telemetry/transcription-diagnostics.ts'
import { safeUrlHost } from './bot-events.ts'
import { trackRecordingFailed } from './recording-events.ts'

it('reports a failure without its exception or a long message, and fails the capture', () => {
  const capture = vi.fn()
  window.__kiroaAnalyticsSink = { capture }
  const failCapture = vi.spyOn(transcriptionDiagnostics, 'failCapture')
  const handle = { generation: 1 }
  // At 201 characters the message is one over the limit and is cut to 200 plus an ellipsis; the
  // next one, at exactly 200, stays whole.
  trackRecordingFailed({ stage: 'session_sync', error_message: 'x'.repeat(201), exception: new Error('private') }, handle)
  trackRecordingFailed({ stage: 'reconnect', error_message: 'x'.repeat(200) })

  expect(capture.mock.calls).toMatchObject([
    ['recording_failed', { error_message: `${'x'.repeat(200)}…` }],
    ['recording_failed', { error_message: 'x'.repeat(200) }]
  ])
  // Needs its own check, because toMatchObject ignores additional properties.
  expect(capture.mock.calls[0]?.[1]).not.toHaveProperty('exception')
  expect(failCapture.mock.calls).toEqual([
    [handle, { failureStage: 'persistence', errorCode: 'recording_session_sync', retryable: false }],
    [undefined, { failureStage: 'connect', errorCode: 'recording_reconnect', retryable: true }]
  ])
})

it('tells of a meeting link only its host', () => {
  // The mailto link does parse, but its host is empty, so it falls back to 'unknown' as well.
  expect(['https://calls.test:8443/j/1?pwd=secret', 'no link', 'mailto:ann@acme.test'].map(safeUrlHost)).toEqual([
    'calls.test:8443',
    'unknown',
    'unknown'
  ])
})
