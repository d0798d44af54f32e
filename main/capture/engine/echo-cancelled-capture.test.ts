/*
 * Plays the native echo-cancelling module to a real AudioCaptureEngine and checks what comes out:
 * audio chunks, log events, diagnostics and requests to change the mode. The mocked module reads
 * its answers from shared variables that are set anew before each test, so a test can change
 * devices in the middle of a recording. Every fake session keeps the callbacks given to its start,
 * and nothing happens until the test calls them. Time is faked too, so timeouts, sampling and
 * settling pass only when a test moves the clock.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AudioModule, AudioOutputType, AudioTap, EchoCancelledCapture } from '#native/audio/audio-module.ts'
import { loadAudioModule } from '#native/audio/load-audio-module.ts'
import { recordMicrophone } from '#native/audio/microphone.ts'
import { logStructured } from '../structured-log.ts'
import { AudioCaptureEngine } from './audio-capture-engine.ts'

// Hoisted above the imports, so the platform is already set while the modules under test are
// loaded.
vi.hoisted(() => (process.env.KIROA_HOST_PLATFORM = 'darwin'))
vi.mock('#native/audio/load-audio-module.ts')
vi.mock('#native/audio/microphone.ts')
vi.mock('../structured-log.ts')

/** A session of the native module, which the test plays. */
class FakeCapture implements EchoCancelledCapture {
  deliver!: Parameters<EchoCancelledCapture['start']>[1]
  report!: Parameters<EchoCancelledCapture['start']>[2]
  fail!: Parameters<EchoCancelledCapture['start']>[3]
  endTeardown!: Parameters<EchoCancelledCapture['start']>[4]
  /**
   * Takes the shared variable's value when the session is made, so a later change of the default
   * device leaves this session on its old one.
   */
  readonly inputDeviceId = inputDeviceId
  setBypass = vi.fn()
  stop = vi.fn(() => true)
  getStats = () => ({ framesProcessed: 0, bypass: false, erleDb: 12 })
  getInputDeviceId = () => this.inputDeviceId

  /**
   * Skips the options and keeps the four callbacks. True means only that the start is under way;
   * whether it worked is told by a later call of report.
   */
  start(...[, deliver, report, fail, endTeardown]: Parameters<EchoCancelledCapture['start']>): boolean {
    Object.assign(this, { deliver, report, fail, endTeardown })
    return true
  }
}

let inputDeviceId: number
let outputType: AudioOutputType
let transport: string
let sessions: FakeCapture[]
let deliverFromTap: Parameters<AudioTap['start']>[1]
let changeDevices: (outputType: AudioOutputType) => void
let engine: AudioCaptureEngine
let modeRequests: string[]
const createEchoCancelledCapture = vi.fn<() => EchoCancelledCapture | undefined>()

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  vi.mocked(recordMicrophone).mockReturnValue({ stop: vi.fn() })
  vi.mocked(loadAudioModule).mockReturnValue({
    isAvailable: () => true,
    getAudioOutputType: () => outputType,
    getAudioOutputDetails: () => ({ type: outputType, transport }),
    getDefaultInputDeviceId: () => inputDeviceId,
    getDefaultOutputDeviceId: () => 2,
    onHeadphoneChange: (listener) => (changeDevices = listener),
    removeHeadphoneChangeListener: () => undefined,
    // Keeps the callback for the test. The assigned function is truthy, so the double negation
    // answers true for a tap that has started.
    createAudioTap: () => ({ start: (_, deliver) => !!(deliverFromTap = deliver), stop: () => undefined, isRunning: () => true }),
    createEchoCancelledCapture
  } as Partial<AudioModule> as AudioModule)
  // Some tests replace this with mockReturnValue, and clearAllMocks clears the calls but not the
  // behaviour, so it is set again each time.
  createEchoCancelledCapture.mockImplementation(() => {
    sessions.push(new FakeCapture())
    return sessions.at(-1)
  })
  inputDeviceId = 1
  outputType = 'speaker'
  transport = 'builtin'
  sessions = []
  modeRequests = []
  engine = new AudioCaptureEngine(() => 'dedicated-granted')
  engine.on('capture:mode-change-requested', ({ mode }) => modeRequests.push(mode))
  engine.configureEchoCancellation(true, { sameDeviceBypass: true, stockConfig: false })
})
// The engine stops while the clock is still faked, so the timers it clears belong to the same
// clock that made them.
afterEach(() => {
  engine.stop()
  vi.useRealTimers()
})

/**
 * Brings the engine to a running session: the report of true is what creates the monitor and so
 * starts the sampling every 5 s.
 */
function startSession(): void {
  engine.start('mic-and-speaker')
  engine.watchForModeChanges(() => true)
  sessions[0]?.report(true)
}

const logged = (event: string) =>
  vi
    .mocked(logStructured)
    .mock.calls.filter((call) => call[2] === event)
    .map((call) => call[3])

it('passes both channels on, and logs once a minute and at the end how well the echo is taken out', () => {
  const onAudio = vi.fn()
  engine.on('capture:audio', onAudio)
  startSession()
  // A chunk comes before every step of the clock, so no sample finds silence. In 125 s there are
  // 25 samples, and the 12th and 24th are logged, hence two stats events.
  for (let second = 0; second < 125; second++) {
    sessions[0]?.deliver(Buffer.from([1, 0, 2, 0]))
    vi.advanceTimersByTime(1000)
  }
  expect(onAudio).toHaveBeenCalledTimes(125)
  // The samples 1 and 2, low byte first, come out as 2 and 4: the level is doubled on the way, and
  // the order of the channels stays.
  expect(onAudio).toHaveBeenLastCalledWith(Buffer.from([2, 0, 4, 0]))
  expect(engine.captureDiagnostics()).toMatchObject({
    topology: 'native-aec',
    systemAudio: { method: 'native-aec', state: 'active', flowing: true }
  })
  expect(logged('echo-canceller-stats')).toHaveLength(2)

  engine.stopCapture()
  // A stopped session is no longer the current one, so its late chunk is dropped and the count
  // stays at 125.
  sessions[0]?.deliver(Buffer.alloc(4))
  expect(onAudio).toHaveBeenCalledTimes(125)
  expect(logged('echo-canceller-summary')).toEqual([expect.objectContaining({ end: 'stopped', erleMedianDb: 12, erleSamples: 25 })])
})

it.each(['no session', 'a failed start', 'no answer'])('captures from two sources on headphones when there is %s', async (trouble) => {
  outputType = 'headphones'
  if (trouble === 'no session') createEchoCancelledCapture.mockReturnValue(undefined)
  engine.start('mic-and-speaker')
  if (trouble === 'a failed start') sessions[0]?.report(false, 'tap-create-failed:-1')
  if (trouble === 'no answer') await vi.advanceTimersByTimeAsync(10_000)
  // A late success must change nothing, since the failed session has already been let go. Without
  // a session there is nobody to report, hence the optional call.
  sessions[0]?.report(true)
  await vi.runOnlyPendingTimersAsync()
  expect(recordMicrophone).toHaveBeenCalledOnce()
  // On headphones the engine changes to two sources by itself, so nobody is asked for another
  // mode.
  expect([engine.captureDiagnostics().topology, modeRequests]).toEqual(['standard', []])
})

it('tells anew whether the computer’s own sound flows when a session fails after its first sound', async () => {
  outputType = 'headphones'
  engine.start('mic-and-speaker')
  // Sound before the report of success already marks the system audio as active. The failure that
  // follows must take this back, or the diagnostics would call the new tap flowing before it gave
  // anything.
  sessions[0]?.deliver(Buffer.alloc(4))
  sessions[0]?.report(false, 'device-start-failed:-1')
  await vi.advanceTimersByTimeAsync(0)
  sessions[0]?.endTeardown()
  await vi.advanceTimersByTimeAsync(0)
  const systemAudio = () => engine.captureDiagnostics().systemAudio
  expect(systemAudio()).toMatchObject({ method: 'process-tap', state: 'starting', flowing: false })
  deliverFromTap(Buffer.alloc(2), 16_000)
  expect(systemAudio()).toMatchObject({ method: 'process-tap', state: 'active', flowing: true })
})

it('asks for the microphone alone when the start fails and the speakers are on', async () => {
  createEchoCancelledCapture.mockReturnValue(undefined)
  engine.start('mic-and-speaker')
  // The request comes from a later turn and not from within start, so it takes a step of the clock
  // to see it.
  expect(modeRequests).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect([modeRequests, engine.isActive()]).toEqual([['mic-only'], false])
})

it('asks for a new start when the sound stops coming, and tries again only in the next recording', async () => {
  outputType = 'headphones'
  startSession()
  // The samples fall at 5000 and 10 000 ms, and the second one without sound gives up. At 9999 ms
  // there has been only one.
  await vi.advanceTimersByTimeAsync(9999)
  expect(modeRequests).toEqual([])
  await vi.advanceTimersByTimeAsync(2)
  expect(modeRequests).toEqual(['mic-and-speaker'])

  engine.stopCapture()
  engine.start('mic-and-speaker')
  // Within the same recording the second start takes the plain microphone, and no further session
  // is created.
  expect([recordMicrophone, createEchoCancelledCapture].map((start) => vi.mocked(start).mock.calls.length)).toEqual([1, 1])
  engine.stop()
  engine.configureEchoCancellation(true, { sameDeviceBypass: false, stockConfig: false })
  engine.start('mic-and-speaker')
  // The first session never said that its teardown ended, so the new one starts only after the
  // wait of two seconds.
  await vi.advanceTimersByTimeAsync(2000)
  expect(createEchoCancelledCapture).toHaveBeenCalledTimes(2)
})

it('asks for nothing more once capture was stopped', async () => {
  startSession()
  // The failure leaves a request pending, which stopCapture must cancel before the clock moves on.
  sessions[0]?.fail('io-stalled')
  engine.stopCapture()
  await vi.advanceTimersByTimeAsync(1)
  expect(modeRequests).toEqual([])
})

it('moves to a new microphone as soon as the old session has given back its devices, or after two seconds', () => {
  startSession()
  // The new default device must be in place before the listener is called, as the engine reads it
  // once the route has settled, within 750 ms.
  const plugIn = (device: number) => {
    inputDeviceId = device
    changeDevices('headphones')
    vi.advanceTimersByTime(750)
  }
  plugIn(3)
  // The old session is stopped, but no new one exists until the devices are free. The engine
  // counts as active in between.
  expect([sessions[0]?.stop.mock.calls.length, sessions.length, engine.isActive()]).toEqual([1, 1, true])
  sessions[0]?.endTeardown()
  expect(sessions).toHaveLength(2)

  sessions[1]?.report(true)
  plugIn(4)
  // No end of the teardown is reported this time, so the third session comes by the time limit.
  vi.advanceTimersByTime(2000)
  expect(sessions).toHaveLength(3)

  sessions[2]?.report(true)
  plugIn(5)
  // Stopping during the wait also cancels the start that was to follow, so there are still three
  // sessions afterwards.
  engine.stopCapture()
  expect(engine.isActive()).toBe(false)
  vi.advanceTimersByTime(2000)
  expect([sessions.length, modeRequests]).toEqual([3, []])
})

it('leaves the sound as it is while one headset is microphone and output, and gives up on outputs that play late', async () => {
  startSession()
  const settle = () => {
    changeDevices(outputType)
    vi.advanceTimersByTime(750)
  }
  // The output device is 2 as well, so one device is now both and the bypass goes on. As the input
  // moved from 1 to 2, the session is also replaced, which is why a second one can report below.
  inputDeviceId = 2
  settle()
  expect(sessions[0]?.setBypass).toHaveBeenLastCalledWith(true)
  sessions[0]?.endTeardown()
  sessions[1]?.report(true)
  transport = 'airplay'
  settle()
  await vi.advanceTimersByTimeAsync(1)
  expect(logged('echo-canceller-fallback')).toEqual([expect.objectContaining({ phase: 'running', reason: 'unsupported-output' })])
  expect(modeRequests).toEqual(['mic-only'])
})
