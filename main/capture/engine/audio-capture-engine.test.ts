/*
 * Runs the capture engine on a virtual sound system, where a test can speak into the room or
 * through the speakers, and checks which channel carries the speech, how much sound arrives and
 * what is told of losses. Small shell scripts take the place of the helper program and play out
 * ways in which it can fail. Listeners set up before each test gather sound in `chunks` and
 * messages in `told`. `heard` empties `chunks`, so its calls cut a recording into stretches, while
 * `told` grows through the whole test and is compared as one sequence.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { eventually } from '#native/audio/test-support/eventually.ts'
import { loudness } from '#native/audio/test-support/loudness.ts'
import { provideSound } from '#native/audio/test-support/provide-sound.ts'
import type { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import { setSystemAudioEnabled } from '../../core/permissions/permission-flags.ts'
import { setCaptureGain } from '../capture-gain.ts'
import { samplesOf } from '../../core/sound/pcm16.ts'
import { replaceHelper } from '../../core/sound/test-support/replace-helper.ts'
import { AudioCaptureEngine } from './audio-capture-engine.ts'

const SPEECH = -30
/** Longer than the pauses within a sentence. */
const PAUSE_MS = 500

let sound: VirtualSound
let engine: AudioCaptureEngine
let permission: SystemAudioPermissionDetail
let chunks: Buffer[]
/** What the engine told of the computer's own sound and of failures, in short. */
let told: string[]

provideSound((started) => (sound = started))
beforeAll(() => {
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'capture-engine-')))
  setSystemAudioEnabled(true)
})

beforeEach(() => {
  permission = 'legacy-granted'
  // The engine asks for the permission through a function, so a test can still change it before it
  // starts capture.
  engine = new AudioCaptureEngine(() => permission)
  chunks = []
  told = []
  engine.on('capture:audio', (chunk) => chunks.push(chunk))
  engine.on('capture:error', (error) => told.push(error.message))
  engine.on('capture:speaker-unavailable', ({ message }) => told.push(message))
  engine.on('capture:speaker-recovered', ({ method, attempt }) => told.push(`${method} recovered in run ${attempt}`))
})
afterEach(() => engine.stop())

async function start(mode: 'mic-only' | 'mic-and-speaker'): Promise<void> {
  engine.start(mode)
  await eventually(() => expect(chunks.length).toBeGreaterThan(2))
}

/** What has come since the last call. */
const heard = () => Buffer.concat(chunks.splice(0))
/** On which of the two channels somebody speaks. */
const speechOn = (pcm: Buffer) => [0, 1].filter((channel) => loudness(pcm, { channels: 2, channel }) > SPEECH)

/** What has come since the last call, to the end of a sentence: on a busy machine some of it comes late. */
async function heardToTheEnd(): Promise<Buffer> {
  // Tries again until somebody has spoken and the last 32,000 bytes are quiet on both channels:
  // 500 ms at 64 bytes each (two channels of 16 samples, two bytes a sample). Without the first
  // check the silence before the sentence would pass for its end.
  await eventually(() => {
    const pcm = Buffer.concat(chunks)
    expect(speechOn(pcm)).not.toEqual([])
    expect(speechOn(pcm.subarray(-64 * PAUSE_MS))).toEqual([])
  })
  return heard()
}

describe('two-channel capture', () => {
  it('has the room on one channel and the computer on the other', async () => {
    await start('mic-and-speaker')
    await sound.say('Good morning everybody.', 'room')
    expect(speechOn(await heardToTheEnd())).toEqual([0])
    await sound.say('Good morning to you too.', 'speakers')
    expect(speechOn(await heardToTheEnd())).toEqual([1])
    expect(told).toEqual([])
  })

  it('delivers at its end what it still works on', async () => {
    await start('mic-and-speaker')
    await sound.say('Good morning everybody.', 'speakers')
    heard()
    // The held sound is sent before `stopCapture` returns, so the next `heard` takes just that
    // rest: more than 150 ms, or 9,600 bytes.
    engine.stopCapture()
    const lastMs = heard().length / 64
    expect(lastMs).toBeGreaterThan(150)
    await delay(200)
    expect(chunks).toEqual([])
  })
})

describe('a helper program that', () => {
  // Each row has a name, the script that stands in for the helper program, and the messages
  // expected in `told`. Mode 0o644 lacks the right to execute, so the start fails with the
  // system's error 13, which Node passes on as the exit code -13. `yes` prints without end, which
  // must neither swell the recording nor keep this process busy.
  it.each<[string, { script: string; mode?: number } | undefined, string[]]>([
    ['is missing', undefined, []],
    ['cannot be run', { script: '', mode: 0o644 }, ['audio-capture-win exited with code -13 mid-recording']],
    ['ends at once', { script: 'echo "no device" >&2; exit 3' }, ['audio-capture-win exited with code 3 mid-recording']],
    ['floods', { script: 'exec yes' }, []]
  ])('%s leaves the microphone as it is', async (_, helper, losses) => {
    replaceHelper(helper?.script, helper?.mode)
    await start('mic-and-speaker')
    // What was heard while a busy machine started all this comes at once.
    await delay(1000)
    const begin = performance.now()
    const processorTime = process.cpuUsage()
    heard()
    await sound.say('Can you hear me?', 'room')
    const pcm = heard()
    // The other channel is left open, since it may carry what the script printed.
    expect(speechOn(pcm)).toContain(0)
    const elapsedMs = performance.now() - begin
    // Sound must come at about the pace of the clock. With 0 digits the ratio may be off by less
    // than 0.5, so 3 s of waiting must give between 1.5 and 4.5 s of sound.
    expect(pcm.length / 64 / elapsedMs).toBeCloseTo(1, 0)
    expect(process.cpuUsage(processorTime).user / 1000 / elapsedMs).toBeLessThan(0.5)
    expect(told).toEqual(losses)
  })

  it('may not be started is told of each time', async () => {
    permission = 'available-not-granted'
    await start('mic-and-speaker')
    engine.stopCapture()
    await start('mic-and-speaker')
    const refusal = 'System-audio permission not granted for audio-capture-win (available-not-granted)'
    expect(told).toEqual([refusal, refusal])
  })

  it('ends once is heard again a second later', async () => {
    const flag = join(mkdtempSync(join(tmpdir(), 'helper-')), 'has-ended')
    // The first program finds no flag, leaves one, prints two bytes and fails. The second finds
    // it, prints 9,000 zero bytes and stays, which is the recovery expected below.
    replaceHelper(`[ -e ${flag} ] && head -c 9000 /dev/zero && exec sleep 60; touch ${flag}; printf ab; exit 1`)
    await start('mic-and-speaker')
    await eventually(() => expect(told).toHaveLength(2))
    expect(told).toEqual(['audio-capture-win exited with code 1 mid-recording', 'audio-capture-win recovered in run 2'])
    expect(engine.captureDiagnostics().systemAudio).toMatchObject({ method: 'wasapi-loopback', state: 'active', flowing: true })
  })

  it('ends is heard again only when the next one delivers, although its last sound comes once that has started', async () => {
    const flag = join(mkdtempSync(join(tmpdir(), 'helper-')), 'has-ended')
    // Sound that can be heard is held back to be in step with the microphone's.
    replaceHelper(`[ -e ${flag} ] && exec sleep 60; touch ${flag}; head -c 32000 /dev/urandom; sleep 1; head -c 32000 /dev/urandom; exit 1`)
    await start('mic-and-speaker')
    await eventually(() => expect(told).toHaveLength(1))
    // The app stands still until the next one is due.
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000)
    await delay(1500)
    // The second program only sleeps, so whatever sound still comes is from the first one and must
    // not pass for a recovery.
    expect(told).toEqual(['audio-capture-win exited with code 1 mid-recording'])
    expect(engine.captureDiagnostics().systemAudio).toMatchObject({ state: 'starting' })
  })

  it('ends again and again is started again three times in a recording', async () => {
    replaceHelper('printf x; sleep 0.1; exit 1')
    await start('mic-and-speaker')
    const loss = 'audio-capture-win exited with code 1 mid-recording'
    const recovery = (run: number) => `audio-capture-win recovered in run ${run}`
    const whole = [loss, recovery(2), loss, recovery(3), loss, recovery(4), loss]
    await eventually(() => expect(told).toEqual(whole))
    engine.stopCapture()
    await start('mic-and-speaker')
    // `stopCapture` keeps the count of restarts, which belongs to the recording. The new run's
    // program is therefore numbered 4 again (three restarts and one), and nothing follows its end.
    const inBothRuns = [...whole, recovery(4), loss]
    await eventually(() => expect(told).toEqual(inBothRuns))
    // By then a fifth one would have been started.
    await delay(1500)
    expect(told).toEqual(inBothRuns)
  })

  it('prints half a sample at a time is understood', async () => {
    setCaptureGain(1)
    onTestFinished(() => setCaptureGain())
    // The two bytes of a sample arrive split: 01, then 02 01, then 02. Put together with the low
    // byte first they give 0x0201, or 513; a reader that lost a byte would get 0x0102.
    replaceHelper("while :; do printf '\\001'; sleep 0.005; printf '\\002\\001'; sleep 0.005; printf '\\002'; done")
    await start('mic-and-speaker')
    const printed = () => samplesOf(Buffer.concat(chunks)).filter((sample) => sample !== 0)
    await eventually(() => expect(printed().length).toBeGreaterThan(50))
    expect(new Set(printed())).toEqual(new Set([0x0201]))
  })
})

describe('the life of a recording', () => {
  it('ends with a silent level meter, and nothing comes after it', async () => {
    await start('mic-and-speaker')
    const levels: number[] = []
    engine.on('capture:audio-level', ({ level }) => levels.push(level))
    // The stop runs through before the next line, so the last level gathered is the silent one
    // that it sends at its end.
    engine.stopCapture()
    expect([levels.splice(0).at(-1), engine.isActive(), engine.speakerBacklogMs()]).toEqual([0, false, 0])
    heard()
    await delay(200)
    expect([levels, chunks]).toEqual([[], []])

    await start('mic-only')
    await sound.say('Only me.', 'room')
    expect(loudness(heard())).toBeGreaterThan(SPEECH)
    expect(engine.captureDiagnostics()).toMatchObject({ mic: { source: 'sox' }, systemAudio: { method: 'none', state: 'off' } })
  })

  it('tells that there is no microphone', async () => {
    vi.stubEnv('PULSE_SERVER', 'unix:/nowhere')
    onTestFinished(() => void vi.unstubAllEnvs())
    // Called directly, because the `start` above would wait for chunks that cannot come without a
    // microphone.
    engine.start('mic-only')
    await eventually(() => expect(told).toEqual([expect.stringContaining('The microphone recorder ended')]))
  })
})
