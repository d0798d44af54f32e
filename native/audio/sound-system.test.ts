import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { readSoundSystem, watchMicrophone } from './sound-system.ts'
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

it('takes no late answer about the microphone for the newest', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'late-answer-'))
  // The first question is answered last, and another change follows it.
  const pactl = `#!/bin/sh
cd ${folder}
until_there() { while [ ! -e $1 ]; do sleep 0.02; done; }
news() { echo "Event 'change' on server #0"; }
if [ $1 = get-default-sink ]; then echo speakers; exit; fi
if [ $1 = subscribe ]; then until_there asked; news; until_there answered; news; exec sleep 60; fi
if mkdir asked; then until_there overtaken; echo speakers.monitor; touch answered
else echo microphone; fi`
  writeFileSync(join(folder, 'pactl'), pactl, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  const told: boolean[] = []
  const stop = watchMicrophone((isThere) => told.push(isThere))
  await eventually(() => expect(told).toHaveLength(1))
  writeFileSync(join(folder, 'overtaken'), '')
  await eventually(() => expect(existsSync(join(folder, 'answered')) && told.length).toBeGreaterThan(1))
  stop()
  expect(told).toEqual([true, true])
})
