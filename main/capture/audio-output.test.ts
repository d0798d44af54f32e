import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { replaceHelper } from '../core/sound/test-support/replace-helper.ts'
import { refreshOutputType, resolveOutputDetails } from './audio-output.ts'

// Real sound takes its time, and a busy machine takes more.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })

let sound: VirtualSound
beforeAll(async () => {
  sound = await VirtualSound.start()
  Object.assign(process.env, sound.environment)
})
afterAll(() => sound.stop())

it('is told by the sound server what the sound comes out of', async () => {
  await sound.switchOutput('headphones')
  expect(await refreshOutputType()).toBe('headphones')
  expect(resolveOutputDetails()).toEqual({ type: 'headphones', transport: 'unknown', matchedBy: 'default' })
  await sound.switchOutput('speakers')
  expect(await refreshOutputType()).toBe('speaker')
})

it.each([
  ['an answer with blank lines around it', `printf '\\n\\n{"outputType":"bluetooth"}\\n\\n'`, 'bluetooth'],
  ['an answer that is no type', `echo '{"outputType":"hdmi"}'`, 'unknown'],
  ['an answer that is no JSON', 'echo speaker', 'unknown'],
  ['a failure', `echo '{"outputType":"speaker"}'; exit 1`, 'unknown']
])('reads the output from %s', async (_, script, type) => {
  replaceHelper(script)
  expect(await refreshOutputType()).toBe(type)
})
