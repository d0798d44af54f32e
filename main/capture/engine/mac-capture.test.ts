/*
 * Runs the capture engine against a virtual sound and checks on which channel of the captured
 * stereo speech arrives. Each test gets a fresh engine and an empty chunk list, which the listener
 * fills until the engine is stopped. speechFrom empties that list, has a sentence said in one
 * place and measures both channels.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { StandInAudioTap } from '#native/audio/stand-in/stand-in-audio-tap.ts'
import { eventually } from '#native/audio/test-support/eventually.ts'
import { loudness } from '#native/audio/test-support/loudness.ts'
import { provideSound } from '#native/audio/test-support/provide-sound.ts'
import type { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import { AudioCaptureEngine } from './audio-capture-engine.ts'

// Hoisted above the imports, so the variable is set before the imported modules are evaluated.
vi.hoisted(() => (process.env.KIROA_HOST_PLATFORM = 'darwin'))

const SPEECH = -30

let sound: VirtualSound
let engine: AudioCaptureEngine
let chunks: Buffer[]

provideSound((started) => (sound = started))
beforeAll(() => app.setPath('userData', mkdtempSync(join(tmpdir(), 'mac-capture-'))))
beforeEach(() => {
  engine = new AudioCaptureEngine(() => 'dedicated-and-legacy-granted')
  chunks = []
  // The listener looks the variable up at each chunk, so it also fills the new array that
  // speechFrom puts there.
  engine.on('capture:audio', (chunk) => chunks.push(chunk))
})
afterEach(() => engine.stop())

/** On which of the two channels something is heard that is said there. */
async function speechFrom(place: 'room' | 'speakers' | 'headphones'): Promise<number[]> {
  chunks = []
  await sound.say('Good morning everybody.', place)
  return [0, 1].filter((channel) => loudness(Buffer.concat(chunks), { channels: 2, channel }) > SPEECH)
}

it.each([
  ['through a process tap', 'process-tap'],
  ['from the helper program when the tap is refused', 'screencapturekit'],
  ['from the echo canceller', 'native-aec']
])('hears both sides %s', async (_, method) => {
  if (method === 'screencapturekit') {
    // False from start counts as a refusal at once, which leads to the helper on the first
    // attempt, without retries.
    const refusal = vi.spyOn(StandInAudioTap.prototype, 'start').mockReturnValue(false)
    // The spy sits on the prototype and would otherwise refuse the tap in the next case too.
    onTestFinished(() => refusal.mockRestore())
  }
  engine.configureEchoCancellation(method === 'native-aec', { sameDeviceBypass: false, stockConfig: false })
  engine.start('mic-and-speaker')
  await eventually(() => expect(engine.captureDiagnostics().systemAudio).toMatchObject({ method, state: 'active', flowing: true }))
  await eventually(async () => expect(await speechFrom('room')).toEqual([0]))
  // On a busy machine the end of what was said in the room may still be on its way.
  await eventually(async () => expect(await speechFrom('speakers')).toEqual([1]))
})

it('asks for another mode when headphones are plugged in', async () => {
  const onModeRequest = vi.fn()
  engine.on('capture:mode-change-requested', onModeRequest)
  engine.start('mic-only')
  engine.watchForModeChanges(() => true)
  // The engine begins to hear of changes a moment after it was told to watch.
  await eventually(async () => {
    // Going back to the speakers first makes the headphones a real change in each repetition, also
    // when the last one ended on them.
    await sound.switchOutput('speakers')
    await sound.switchOutput('headphones')
    await vi.waitFor(() => expect(onModeRequest).toHaveBeenLastCalledWith({ mode: 'mic-and-speaker' }), 3000)
  })
})
