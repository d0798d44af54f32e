/*
 * Checks that a prepared recording begins with a program that already runs. The channel
 * `child_process` of Node tells of each program that is started, and it is listened to only while
 * recordMicrophone runs; pactl shows whether a recorder is connected.
 */
import { execFileSync } from 'node:child_process'
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { expect, it, onTestFinished, vi } from 'vitest'
import { prepareMicrophone, recordMicrophone } from './microphone.ts'
import { eventually } from './test-support/eventually.ts'
import { loudness } from './test-support/loudness.ts'
import { provideSound } from './test-support/provide-sound.ts'
import type { VirtualSound } from './test-support/virtual-sound.ts'

let sound: VirtualSound
provideSound((started) => (sound = started))

it('begins every recording without the start of a program, and holds no microphone before and after it', async () => {
  const clients = () => execFileSync('pactl', ['list', 'short', 'clients'], { encoding: 'utf8' })
  const onStart = vi.fn()
  prepareMicrophone()
  // The second take needs the shell that `stop` of the first one sets ready, outside the watched
  // stretch.
  for (const take of ['first', 'second']) {
    expect(clients()).not.toContain('pacat')
    const chunks: Buffer[] = []
    const onError = vi.fn()
    subscribe('child_process', onStart)
    const recording = recordMicrophone({ onAudio: (chunk) => chunks.push(chunk), onError })
    // The channel reports within the call of spawn, so leaving it right away misses nothing.
    unsubscribe('child_process', onStart)
    onTestFinished(recording.stop)
    await eventually(() => expect(chunks).not.toEqual([]))
    await sound.say(`This is the ${take} take.`, 'room')
    expect(loudness(Buffer.concat(chunks))).toBeGreaterThan(-30)
    recording.stop()
    await eventually(() => expect(clients()).not.toContain('pacat'))
    expect(onError).not.toHaveBeenCalled()
  }
  expect(onStart).not.toHaveBeenCalled()
})
