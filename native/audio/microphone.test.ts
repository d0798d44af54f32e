/*
 * Tries recordMicrophone in two ways. The first suite records from virtual sound servers: `record`
 * starts a recording into the shared `chunks`, and `hear` has something spoken at one place and
 * returns what arrived meanwhile. The second suite puts shell scripts in place of the recorder
 * program to provoke its failures. The tests of the first share one server, so the one that stops
 * it has to stay last.
 */
import { execFileSync } from 'node:child_process'
import { setTimeout as delay } from 'node:timers/promises'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { soundServers } from '../../scripts/virtual-sound.mjs'
import { recordMicrophone, type MicrophoneRecording } from './microphone.ts'
import { recordDevice } from './sound-server.ts'
import { eventually } from './test-support/eventually.ts'
import { loudness } from './test-support/loudness.ts'
import { replaceProgram } from './test-support/replace-program.ts'
import { provideSound } from './test-support/provide-sound.ts'
import type { SoundPlace, VirtualSound } from './test-support/virtual-sound.ts'

describe.each(soundServers)('a real recorder on %s', (server) => {
  let sound: VirtualSound
  let chunks: Buffer[]

  provideSound((started) => (sound = started), server)
  const rethrow = (error: Error): never => {
    throw error
  }
  async function record(onError: (error: Error) => void = rethrow): Promise<MicrophoneRecording> {
    chunks = []
    // The callback looks up `chunks` anew each time, so `hear` can put an empty array there and
    // the running recording fills that one.
    const recording = recordMicrophone({ onAudio: (chunk) => chunks.push(chunk), onError })
    onTestFinished(recording.stop)
    await eventually(() => expect(chunks.length).toBeGreaterThan(2))
    return recording
  }
  const pactl = (...order: string[]) => execFileSync('pactl', order, { encoding: 'utf8' }).trim()
  const hear = async (place: SoundPlace) => {
    chunks = []
    await sound.say('Can you hear me?', place)
    return Buffer.concat(chunks)
  }

  it('delivers what is said in the room in small chunks, and nothing of what the computer plays', async () => {
    const recording = await record()
    expect(loudness(await hear('speakers'))).toBe(-Infinity)
    const start = performance.now()
    const heard = await hear('room')
    expect(loudness(heard)).toBeGreaterThan(-30)
    // 16 000 samples of two bytes a second make 32 bytes a millisecond: 64 000 bytes stand for
    // 2000 ms. The ratio to the time passed may be off by less than 0.5.
    expect(heard.length / 32 / (performance.now() - start)).toBeCloseTo(1, 0)
    expect(heard.length / chunks.length).toBeLessThan(4096)

    recording.stop()
    const count = chunks.length
    await delay(100)
    expect(chunks).toHaveLength(count)
  })

  it('hears the room also after a recording of what the computer plays', async () => {
    const onAudio = vi.fn()
    // This recorder sits at the monitor of an output. If the server took the microphone's recorder
    // back to that place, the room would not be heard.
    const recorder = recordDevice('speakers.monitor', { sampleRate: 16_000, channels: 1 }, { onAudio, onEnd: () => {} })
    onTestFinished(recorder.stop)
    await eventually(() => expect(onAudio).toHaveBeenCalled())
    await delay(1500)
    recorder.stop()
    await record()
    expect(loudness(await hear('room'))).toBeGreaterThan(-30)
  })

  it('hears something at every start', async () => {
    const onError = vi.fn()
    for (let i = 0; i < 10; i++) (await record(onError)).stop()
    expect(onError).not.toHaveBeenCalled()
  })

  it('goes on with another microphone when one is plugged in and out', async () => {
    await record()
    // The new source repeats what the headphones play, so speech there counts as spoken into the
    // headset. pactl prints the number of the module, which is needed to unload it.
    const headset = pactl('load-module', 'module-remap-source', 'source_name=headset', 'master=headphones.monitor')
    pactl('set-default-source', 'headset')
    expect(loudness(await hear('headphones'))).toBeGreaterThan(-30)
    pactl('unload-module', headset)
    expect(loudness(await hear('room'))).toBeGreaterThan(-30)
  })

  it('is silent while the only microphone is unplugged, and fails after ten seconds', async () => {
    // Only intervals are faked, and before the recording sets its own, so the test counts the
    // silent seconds while processes and other waits go on in real time.
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    onTestFinished(() => void vi.useRealTimers())
    const onError = vi.fn()
    await record(onError)
    // The sound server lets the speakers' sound stand in for the microphone.
    const unplug = async () => {
      const plugIn = await sound.unplugMicrophone()
      await eventually(async () => expect(loudness(await hear('speakers'))).toBe(-Infinity))
      return plugIn
    }
    const plugIn = await unplug()
    await plugIn()
    await eventually(async () => expect(loudness(await hear('room'))).toBeGreaterThan(-30))

    onTestFinished(await unplug())
    vi.advanceTimersByTime(6000)
    await hear('speakers')
    expect(onError).not.toHaveBeenCalled()
    vi.advanceTimersByTime(6000)
    expect(onError).toHaveBeenCalledOnce()
  })

  it('lets go of a microphone that delivers nothing', async () => {
    const recording = await record()
    pactl('suspend-source', 'microphone', '1')
    onTestFinished(() => void pactl('suspend-source', 'microphone', '0'))
    // parec is pacat under another name. It has to be listed first, or its absence later would
    // prove nothing.
    expect(pactl('list', 'short', 'clients')).toContain('pacat')
    recording.stop()
    await eventually(() => expect(pactl('list', 'short', 'clients')).not.toContain('pacat'))
  })

  // The last one here: there is no sound after it.
  it('tells at once that the sound server has ended', async () => {
    const onError = vi.fn()
    await record(onError)
    await sound.stop()
    const start = performance.now()
    await eventually(() => expect(onError).toHaveBeenCalledOnce())
    expect(performance.now() - start).toBeLessThan(5000)
  })
})

describe('a recorder that fails', () => {
  // Even exit code 0 is a failure. A signal is named in place of the code, and what the program
  // wrote to stderr follows it.
  it.each([
    ['ends at once', 'echo "no default audio device" >&2; exit 2', 'The microphone recorder ended (2) no default audio device'],
    ['ends in mid-recording', 'printf abc; exit 0', 'The microphone recorder ended (0)'],
    ['is killed', 'printf abc; kill -KILL $$', 'The microphone recorder ended (SIGKILL)']
  ])('is told of once when it %s', async (_, script, message) => {
    replaceProgram('parec', script)
    const onError = vi.fn()
    recordMicrophone({ onAudio: () => undefined, onError })
    await eventually(() => expect(onError).toHaveBeenCalled())
    expect(onError.mock.calls).toEqual([[new Error(message)]])
  })

  it('takes a microphone for broken that delivers nothing for ten seconds', async () => {
    // 3200 bytes make exactly one chunk of 100 ms. Then the script lives on without output, so
    // that only the count of silent seconds can end the recording.
    replaceProgram('parec', 'head -c 3200 /dev/zero; exec sleep 60')
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    onTestFinished(() => void vi.useRealTimers())
    const onError = vi.fn()
    const onAudio = vi.fn()
    recordMicrophone({ onAudio, onError })
    vi.advanceTimersByTime(9000)
    await eventually(() => expect(onAudio).toHaveBeenCalled())
    // The chunk has set the count from 9 back to 0. Now it reaches 9 again, and one more second
    // makes 10.
    vi.advanceTimersByTime(9000)
    expect(onError).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1000)
    expect(onError.mock.calls).toEqual([[new Error('The microphone delivered nothing for 10 s')]])
  })
})
