/*
 * Tries out StandInAudioModule on virtual sound: the tap of what the computer plays, the default
 * devices and the capture without echo. Phrases are said at a chosen place, and the loudness of
 * the delivered chunks tells whether they were heard. All tests but the last share one sound and
 * one module, so whoever switches the output or unplugs the microphone has to undo it for the
 * next.
 */
import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { soundServers } from '../../../scripts/virtual-sound.mjs'
import { eventually } from '../test-support/eventually.ts'
import { loudness } from '../test-support/loudness.ts'
import { provideSound } from '../test-support/provide-sound.ts'
import { VirtualSound } from '../test-support/virtual-sound.ts'
import { StandInAudioModule } from './stand-in-audio-module.ts'

const SPEECH = -30
let sound: VirtualSound
provideSound((started) => (sound = started))

const module = new StandInAudioModule()

/** Runs a line of shell script before each order or question to the server, until the end of the test. */
async function holdUpServer(script: string): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'slow-server-'))
  await writeFile(join(folder, 'pactl'), `#!/bin/sh\n${script}\nPATH="$REST" exec pactl "$@"\n`, { mode: 0o755 })
  // The path as it was before the folder is put in front. With it the script finds the real
  // `pactl` instead of starting itself over and over, so it has to be saved first.
  vi.stubEnv('REST', process.env.PATH)
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  onTestFinished(() => void vi.unstubAllEnvs())
}

it('taps what the computer plays, at the rate of its output', async () => {
  const chunks: Buffer[] = []
  const rates = new Set<number>()
  const onStarted = vi.fn()
  const tap = module.createAudioTap()
  const onData = (chunk: Buffer, rate: number): void => {
    chunks.push(chunk)
    rates.add(rate)
  }
  expect(tap.start({ excludePIDs: [], mute: false, sampleRate: 16_000, channels: 1 }, onData, onStarted)).toBe(true)
  await eventually(() => expect(onStarted.mock.calls).toEqual([[true]]))
  // What came before the speech is dropped, so that the chunks and the clock start together.
  chunks.length = 0
  const start = performance.now()
  await sound.say('On the computer.', 'speakers')
  const heard = Buffer.concat(chunks)
  expect(loudness(heard)).toBeGreaterThan(SPEECH)
  expect([...rates]).toEqual([48_000])
  // At 48 kHz, one channel of 16-bit samples has 96 bytes per ms, so 96,000 bytes in 1000 ms give
  // 1. The check allows a deviation of up to 0.5, but a second channel would give 2.
  expect(heard.length / 96 / (performance.now() - start)).toBeCloseTo(1, 0)
  tap.stop()
  expect(tap.isRunning()).toBe(false)
})

it('keeps tapping the speakers when the only microphone is unplugged and comes back, however late the server answers', async () => {
  // The third argument is that of `--format=json list source-outputs`, the question of where a
  // recorder is. 2.5 seconds are just within the 3 seconds of ANSWER_LIMIT_MS.
  await holdUpServer('[ "$3" = source-outputs ] && sleep 2.5')
  const chunks: Buffer[] = []
  const tap = module.createAudioTap()
  onTestFinished(() => tap.stop())
  await new Promise((started) =>
    tap.start({ excludePIDs: [], mute: false, sampleRate: 16_000, channels: 1 }, (chunk) => void chunks.push(chunk), started)
  )
  const plugIn = await sound.unplugMicrophone()
  await plugIn()
  // What is said before the recorder is back at the speakers is lost to it, so each try speaks
  // anew and counts only its own chunks.
  await eventually(async () => {
    chunks.length = 0
    await sound.say('The other party.', 'speakers')
    expect(loudness(Buffer.concat(chunks))).toBeGreaterThan(SPEECH)
  })
})

it('knows the default devices at any moment, and tells each change of them', async () => {
  const { input, output } = module.getAudioRouteSnapshot()
  expect(output).toMatchObject({ nominalSampleRate: 48_000, alive: true })
  expect(input?.deviceId).not.toBe(output?.deviceId)

  // A recording asks dozens of times before it begins, and must not wait for the server each time.
  vi.stubEnv('PATH', '')
  expect(module.getAudioRouteSnapshot()).toMatchObject({ input, output })
  expect(module.getAudioOutputType()).toBe('speaker')
  vi.unstubAllEnvs()

  const onChange = vi.fn()
  module.onHeadphoneChange(onChange)
  await sound.switchOutput('headphones')
  await eventually(() => expect(onChange.mock.calls).toEqual([['headphones']]))
  expect(module.getDefaultOutputDeviceId()).not.toBe(output?.deviceId)
  expect(module.getAudioOutputDetails()).toEqual({ type: 'headphones', transport: 'virtual' })

  module.removeHeadphoneChangeListener()
  onChange.mockClear()
  await sound.switchOutput('speakers')
  // Only once the module has noticed the switch does the silence of the removed listener prove
  // anything.
  await eventually(() => expect(module.getAudioOutputType()).toBe('speaker'))
  expect(onChange).not.toHaveBeenCalled()
})

it('hears the far side in the headphones, too, when they are plugged in on the way', async () => {
  const chunks: Buffer[] = []
  const capture = module.createEchoCancelledCapture()
  const config = { excludePIDs: [], bypass: false, stockConfig: false }
  capture.start(config, (chunk) => chunks.push(chunk), vi.fn(), vi.fn(), vi.fn())
  onTestFinished(async () => {
    capture.stop()
    await sound.switchOutput('speakers')
  })
  // The capture has to be running on the speakers first, or the headphones would not come on the
  // way.
  await eventually(() => expect(chunks).not.toEqual([]))
  await sound.switchOutput('headphones')
  await eventually(() => expect(module.getAudioOutputType()).toBe('headphones'))
  // The bypass is off already. Ordering it again must not cost the capture the sound of the
  // headphones.
  capture.setBypass(false)
  await eventually(async () => {
    chunks.length = 0
    await sound.say('The other party.', 'headphones')
    expect(loudness(Buffer.concat(chunks), { channels: 2, channel: 1 })).toBeGreaterThan(SPEECH)
  })
})

it.each(soundServers)('takes the echo of the speakers out of the microphone on %s', async (server) => {
  const own = await VirtualSound.start(server)
  Object.assign(process.env, own.environment)
  onTestFinished(async () => {
    Object.assign(process.env, sound.environment)
    await own.stop()
  })
  await own.openSpeakers()
  const chunks: Buffer[] = []
  // The capture delivers two channels in turn: the microphone's and, as channel 1, the computer's.
  const hear = async (place: 'room' | 'speakers') => {
    chunks.length = 0
    await own.say('It is a pleasure to meet you.', place)
    const heard = Buffer.concat(chunks)
    return { microphone: loudness(heard, { channels: 2 }), computer: loudness(heard, { channels: 2, channel: 1 }) }
  }

  const onStarted = vi.fn()
  const onError = vi.fn()
  // The shared module was used with the other server, so this one starts afresh with its own.
  const capture = new StandInAudioModule().createEchoCancelledCapture()
  const config = { excludePIDs: [], bypass: true, stockConfig: false }
  expect(capture.start(config, (chunk) => chunks.push(chunk), onStarted, onError, vi.fn())).toBe(true)
  // Hooks of a finished test run in reverse order, so the capture stops before its server does.
  onTestFinished(() => void capture.stop())
  await eventually(() => expect(onStarted.mock.calls).toEqual([[true]]))

  // With the bypass on, this measures the echo as it is. It must be clearly there, or its absence
  // later would mean nothing.
  const withEcho = await hear('speakers')
  expect(withEcho.microphone).toBeGreaterThan(SPEECH - 10)
  capture.setBypass(false)
  // The canceller learns while it listens, and anew when a busy machine breaks off the echo.
  await eventually(async () => {
    const withoutEcho = await hear('speakers')
    // The speakers must really have played, since without any sound the microphone would be quiet
    // too.
    expect(withoutEcho.computer).toBeGreaterThan(SPEECH)
    // An echo of -35 would have to fall below -55.
    expect(withoutEcho.microphone).toBeLessThan(withEcho.microphone - 20)
  })
  // A microphone that is merely muted would pass the checks above, so a voice in the room must
  // still come through.
  expect((await hear('room')).microphone).toBeGreaterThan(SPEECH)
  expect(capture.getStats()).toMatchObject({ bypass: false, framesProcessed: expect.any(Number) })
  expect(onError).not.toHaveBeenCalled()
})
