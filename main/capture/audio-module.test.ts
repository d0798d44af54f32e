/*
 * Checks how the wrappers around the native sound module behave when it is absent, incomplete,
 * failing or working. The loader is mocked, and each test gets newly imported wrappers around a
 * module that has just the members it names. The log is mocked too, and its lines show how often
 * something was tried and what went wrong.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { AudioModule } from '#native/audio/audio-module.ts'
import { loadAudioModule } from '#native/audio/load-audio-module.ts'
import { queueLog } from '../core/log/main-log.ts'

// Makes the wrappers believe they run on macOS, whatever system runs the tests.
vi.mock('#native/host/host-platform.ts', () => ({ hostPlatform: () => 'darwin' }))
vi.mock('#native/audio/load-audio-module.ts')
vi.mock('../core/log/main-log.ts')

/** The wrappers of a fresh process, around a module with these members; without any, there is no module. */
async function startWith(members?: Partial<AudioModule>) {
  // The wrappers keep a module once it is loaded, so they are imported anew; otherwise a test
  // would meet the module of the one before.
  vi.resetModules()
  vi.mocked(loadAudioModule).mockImplementation(() => {
    if (!members) throw new Error('No such file')
    return members as AudioModule
  })
  return {
    ...(await import('../core/sound/audio-module.ts')),
    ...(await import('./audio-output.ts')),
    ...(await import('./audio-tap-session.ts')),
    ...(await import('./echo-cancelled-capture-session.ts'))
  }
}
/**
 * Shows the message without its values, which is why a "%s" stands in the expected lines.
 */
const logLines = () => vi.mocked(queueLog).mock.calls.map(([level, message]) => `${level}: ${message}`)
beforeEach(() => vi.mocked(queueLog).mockClear())

it('has a neutral answer to everything without the module, and looks for it again each time', async () => {
  const audio = await startWith()
  expect(audio.isProcessTapAvailable()).toBe(false)
  expect(logLines()).toEqual(['warn: Native audio-tap addon not available: %s'])
  expect(audio.getAudioOutputDetails()).toEqual({ type: 'unknown', transport: 'unknown', matchedBy: 'default' })
  expect(audio.getDefaultInputDeviceId()).toBe(0)
  expect(audio.EchoCancelledCaptureSession.create()).toBeUndefined()
  expect(await audio.requestAudioCapturePermission()).toBe(false)
  // One warning for each of the five questions so far, which shows that a failed load isn't
  // remembered.
  expect(logLines()).toHaveLength(5)

  const session = new audio.AudioTapSession()
  expect(session.start({}, vi.fn(), vi.fn())).toBe(false)
  expect(session.lastStartError()).toEqual({ stage: 'addon_unavailable', status: 0 })
})

it('lives with members that are missing or fail', async () => {
  const audio = await startWith({
    isEchoCancellationAvailable: () => {
      throw new Error('busy')
    }
  })
  // A member that throws gives the neutral answer and a warning. The missing one below gives its
  // answer without a line in the log.
  expect(audio.isEchoCancellationAvailable()).toBe(false)
  expect(audio.getAudioRouteSnapshot()).toBeUndefined()
  expect(logLines()).toEqual(['info: Loaded native audio-tap addon', 'warn: Echo cancellation availability check failed: %s'])
})

it('asks the user once for two requests at a time', async () => {
  const ask = vi.fn<AudioModule['requestAudioCapturePermission']>()
  const audio = await startWith({ requestAudioCapturePermission: ask })
  const requests = [audio.requestAudioCapturePermission(), audio.requestAudioCapturePermission()]
  // The mock never answers by itself, so both requests are still waiting here. Calling the one
  // callback it was given has to settle both.
  ask.mock.lastCall![0](true)
  expect(await Promise.all(requests)).toEqual([true, true])
  expect(ask).toHaveBeenCalledOnce()
  ask.mockImplementation(() => {
    throw new Error('no window')
  })
  // The earlier yes isn't kept: this request asks again, and the refusal to ask counts as a no.
  expect(await audio.requestAudioCapturePermission()).toBe(false)
})

it('takes a headset for the same device only where it is both default devices', async () => {
  const ids = { input: 0, output: 0 }
  const audio = await startWith({ getDefaultInputDeviceId: () => ids.input, getDefaultOutputDeviceId: () => ids.output })
  // Both ids are 0 and so equal, but 0 stands for no device and must not pass for the same one.
  expect(audio.echoCancellationBypassReason(true)).toBe('none')
  ids.input = ids.output = 7
  expect(audio.echoCancellationBypassReason(true)).toBe('same-device')
  expect(audio.echoCancellationBypassReason(false)).toBe('none')
})

it('keeps a tap until it is stopped, and the reason of a refused start', async () => {
  const tap = { start: vi.fn(() => true), stop: vi.fn(), isRunning: () => true, lastStartError: () => ({ stage: 'create', status: -1 }) }
  const { AudioTapSession } = await startWith({ createAudioTap: () => tap })
  const session = new AudioTapSession()
  expect(session.start({ excludePIDs: [7] }, vi.fn(), vi.fn())).toBe(true)
  // What the caller left out is filled in before the tap sees it.
  expect(tap.start).toHaveBeenCalledWith(
    { excludePIDs: [7], mute: false, sampleRate: 16_000, channels: 1 },
    expect.anything(),
    expect.anything()
  )
  session.stop()
  // The second stop finds no tap any more, so the native stop is called once. For the same reason
  // the session says it isn't running, though this tap would still claim to be.
  session.stop()
  expect(tap.stop).toHaveBeenCalledOnce()
  expect(session.isRunning()).toBe(false)

  tap.start.mockReturnValue(false)
  expect(session.start({}, vi.fn(), vi.fn())).toBe(false)
  // The reason comes from the refused tap itself, and must outlast the failed start.
  expect(session.lastStartError()).toEqual({ stage: 'create', status: -1 })
})
