/*
 * Drives the recording handlers as the page would, through its channels, and checks both the reply
 * and what is handed to the recording service. The setup runs once while the module loads: a fake
 * page belongs to the current main window, and the handlers are registered although the service's
 * initialization fails. All tests share that registration and the same service, so state such as
 * the capture gain outlasts a single test.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import type { Page } from '#native/shell/page.ts'
import { getCaptureGain } from '../capture/capture-gain.ts'
import { setCurrentMainWindow } from '../core/main-window/current-main-window.ts'
import { registerRecordingHandlers } from './recording-handlers.ts'
import { recordingService } from './recording-service.ts'

// The imports have been evaluated by now, so this reaches only code that asks for the path from
// here on.
app.setPath('userData', mkdtempSync(join(tmpdir(), 'recording-handlers-')))
/**
 * Registration hands this window to the service, which listens on its page, so `on` has to exist
 * before the handlers are registered.
 */
const page = { on: vi.fn(), send: vi.fn() } as unknown as Page
setCurrentMainWindow({ page } as AppWindow)
// The rejection must not get out of registerRecordingHandlers, or the await below would fail the
// whole file.
vi.spyOn(recordingService, 'initialize').mockRejectedValue(new Error('No microphone'))
await registerRecordingHandlers()
/**
 * Handlers take their payload as the first argument; without one they get undefined.
 */
const call = (channel: string, payload?: unknown) => pageChannels.invoke({ page }, `recording:${channel}`, [payload])

// Puts the real methods back on the shared service, so that no test runs with the spies of
// another.
afterEach(() => void vi.restoreAllMocks())

it('passes a start on, with the vocabulary cut to what is allowed, and answers how it went', async () => {
  const start = vi.spyOn(recordingService, 'startMeetingRecording').mockResolvedValue()
  // Of these 153 entries the blank one is dropped, which leaves 152 for 100 places; the 70
  // characters are cut to 64.
  const terms = [' Kiroa ', '  ', 'x'.repeat(70), ...Array.from({ length: 150 }, (_, index) => `term ${index}`)]
  expect(await call('start', { meetingId: null, mode: 'adhoc', keyterms: terms, extra: 1 })).toEqual({ success: true })
  expect(await call('start', { meetingId: 'm1', mode: 'calendar_event' })).toEqual({ success: true })
  // The unknown key `extra` must be gone from the first request, and the second must not have
  // gained any keyterms.
  const [[first], [second]] = start.mock.calls as [Parameters<typeof start>, Parameters<typeof start>]
  expect(first).toEqual({ meetingId: null, mode: 'adhoc', keyterms: expect.toSatisfy((list: string[]) => list.length === 100) })
  expect(first.keyterms?.slice(0, 3)).toEqual(['Kiroa', 'x'.repeat(64), 'term 0'])
  expect(second).toEqual({ meetingId: 'm1', mode: 'calendar_event' })

  start.mockRejectedValueOnce(new Error('Another recording is already active'))
  expect(await call('start', { meetingId: null, mode: 'adhoc' })).toEqual({ success: false, error: 'Another recording is already active' })
})

/**
 * Valid as it is, with null for the track. The rows below each spoil one field of a copy, and an
 * undefined track is not taken for null.
 */
const window = { streamId: 's', providerEpoch: 0, track: null, windowSequence: 1 }
const wrongPath = 'Expected a known transcription path or null'
const wrongLanguage = 'Expected a well-formed language preference or null'
const wrongGain = 'Expected a finite number or null'

// The pattern asks only for some text after the prefix, as the wording behind it comes from the
// schema. The session id of 129 characters is one too long, and the empty one is one too short.
it.each([
  ['start', { mode: 'adhoc' }, /^Invalid input: ./],
  ['start', { meetingId: null, mode: 'other' }, /^Invalid input: ./],
  ['start', { meetingId: null, mode: 'adhoc', keyterms: null }, /^Invalid input: ./],
  ['start', { meetingId: null, mode: 'adhoc', sessionId: '' }, /^Invalid input: ./],
  ['start', { meetingId: null, mode: 'adhoc', sessionId: 's'.repeat(129) }, /^Invalid input: ./],
  ['note-session-id', {}, /^Invalid input: ./],
  ['stop-expired-session', { sessionId: null }, /^Invalid input: ./],
  ['transcript-persisted', { window: { ...window, track: 2 }, endMs: 1 }, /^Invalid input: ./],
  ['transcript-persisted', { window: { ...window, track: undefined }, endMs: 1 }, /^Invalid input: ./],
  ['transcript-persisted', { window: { ...window, windowSequence: 0.5 }, endMs: 1 }, /^Invalid input: ./],
  ['transcript-persisted', { window, endMs: -1 }, /^Invalid input: ./],
  ['set-echo-cancellation-enabled', 1, 'Expected boolean payload'],
  ['set-transcription-path', 'gateway', wrongPath],
  ['set-transcription-path', undefined, wrongPath],
  ['set-gateway-language-preference', { mode: 'multilingual', code: 'en' }, wrongLanguage],
  ['set-gateway-language-preference', undefined, wrongLanguage],
  ['set-capture-gain', Number.NaN, wrongGain],
  ['set-capture-gain', '2', wrongGain],
  ['set-capture-gain', undefined, wrongGain]
])('refuses %s with %o', async (channel, payload, error) => {
  expect(await call(channel, payload)).toEqual({ success: false, error: expect.stringMatching(error) })
})

it('takes what is well-formed', async () => {
  // These spies have no implementation of their own, so the real methods run as well.
  const persisted = vi.spyOn(recordingService, 'noteTranscriptPersisted')
  const language = vi.spyOn(recordingService, 'setGatewayLanguagePreference')
  expect(await call('set-gateway-language-preference', { mode: 'single', code: 'pt-BR', extra: 1 })).toEqual({ success: true })
  expect(language).toHaveBeenCalledWith({ mode: 'single', code: 'pt-BR' })
  expect(await call('transcript-persisted', { window, endMs: 0 })).toEqual({ success: true })
  expect(persisted).toHaveBeenCalledWith({ window, endMs: 0 })
  // A finite gain outside the range is accepted, but held at the limit: 9 becomes 3. Null brings
  // back the default of 2.
  expect(await call('set-capture-gain', 9)).toEqual({ success: true })
  expect(getCaptureGain()).toBe(3)
  expect(await call('set-capture-gain', null)).toEqual({ success: true })
  expect(getCaptureGain()).toBe(2)
  // No such session is being recorded. That is an answer, not a failure.
  expect(await call('stop-expired-session', { sessionId: 's' })).toEqual({ success: true, stopped: false })
  expect(await call('stop')).toEqual({ success: true })
})

it('answers with the state and the diagnostics themselves, also without a microphone, and hears that the page listens', async () => {
  expect(await call('get-state')).toMatchObject({ isRecording: false, epochWatermarks: {} })
  // Readiness is posted without a reply and its channel lacks the recording prefix, so `call` does
  // not fit. The diagnostics asked for next must already show it.
  pageChannels.post({ page }, 'renderer:ready', [])
  expect(await call('get-diagnostics')).toMatchObject({ captureActive: false, rendererReady: true, ipcDropped: 0 })
})
