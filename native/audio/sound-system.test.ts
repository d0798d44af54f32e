import { execFileSync } from 'node:child_process'
import { afterEach, expect, it, vi } from 'vitest'
import { readSoundSystem } from './sound-system.ts'
import { eventually } from './test-support/eventually.ts'
import { VirtualSound } from './test-support/virtual-sound.ts'

afterEach(() => vi.unstubAllEnvs())

it.each(['pulseaudio', 'pipewire'] as const)('knows a microphone from what stands in for it, on %s', async (server) => {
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
  execFileSync('pactl', ['set-default-sink', server === 'pipewire' ? 'Küche' : 'K__che'])
  await expectMicrophone(false)
  await plugIn()
  await expectMicrophone(true)

  execFileSync('pactl', ['unload-module', 'module-remap-source'])
  execFileSync('pactl', ['unload-module', 'module-null-sink'])
  await eventually(async () => expect(await readSoundSystem()).toMatchObject({ hasMicrophone: false }))
  await sound.stop()
  expect(await readSoundSystem()).toBeUndefined()
})
