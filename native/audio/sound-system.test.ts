/*
 * Follows one sound server through losing and regaining its microphone, and then checks what
 * happens when the first question to a server fails. The steps of the first test build on each
 * other: each starts from the default devices that the last one left, so they can't be reordered.
 * Its environment is stubbed into this process, where the `pactl` calls of the test and of the
 * tested code inherit it.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { soundServers } from '../../scripts/virtual-sound.mjs'
import { readSoundSystem, watchMicrophone } from './sound-system.ts'
import { eventually } from './test-support/eventually.ts'
import { replaceProgram } from './test-support/replace-program.ts'
import { VirtualSound } from './test-support/virtual-sound.ts'

afterEach(() => vi.unstubAllEnvs())

it.each(soundServers)('knows a microphone from what stands in for it, on %s', async (server) => {
  const sound = await VirtualSound.start(server)
  for (const [name, value] of Object.entries(sound.environment)) vi.stubEnv(name, value)
  const expectMicrophone = (hasMicrophone: boolean) =>
    eventually(async () => expect(await readSoundSystem()).toEqual({ hasMicrophone, hasOutput: true }))
  await expectMicrophone(true)
  const plugIn = await sound.unplugMicrophone()
  await expectMicrophone(false)
  // The sound of the speakers may go on standing in.
  await sound.switchOutput('headphones')
  await expectMicrophone(false)
  // On PipeWire a name can have any letters.
  execFileSync('pactl', ['load-module', 'module-null-sink', 'sink_name=Küche'])
  // Only PipeWire keeps the ü. The other server puts an underscore for each of its two UTF-8
  // bytes, hence "K__che".
  execFileSync('pactl', ['set-default-sink', server === 'pipewire' ? 'Küche' : 'K__che'])
  await expectMicrophone(false)
  await plugIn()
  await expectMicrophone(true)

  execFileSync('pactl', ['unload-module', 'module-remap-source'])
  execFileSync('pactl', ['unload-module', 'module-null-sink'])
  await eventually(async () => expect(await readSoundSystem()).toMatchObject({ hasMicrophone: false }))
  await sound.stop()
  // No answer has to stay distinct from an answer that tells of no microphone.
  expect(await readSoundSystem()).toBeUndefined()
})

it('learns that the microphone is gone also from a busy server that left the first question unanswered', async () => {
  const asked = join(mkdtempSync(join(tmpdir(), 'busy-server-')), 'asked')
  const answer = 'echo "Default Sink: speakers"; echo "Default Source: speakers.monitor"'
  // `mkdir` works only once, so the first `info` fails and later ones get the answer. `subscribe`
  // just sleeps and brings no news, which leaves the timer in `watchMicrophone` to ask again.
  replaceProgram('pactl', `[ "$1" = info ] || exec sleep 60; mkdir ${asked} && exit 1; ${answer}`)
  const onChange = vi.fn()
  onTestFinished(watchMicrophone(onChange))
  await eventually(() => expect(onChange).toHaveBeenCalledWith(false))
})
