/*
 * Checks how the type of sound output is found: from a virtual sound server, and on Windows from
 * the answer of the helper program, which a shell script plays here. Whatever isn't a clean answer
 * with a known type has to become "unknown".
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { provideSound } from '#native/audio/test-support/provide-sound.ts'
import type { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { replaceHelper } from '../core/sound/test-support/replace-helper.ts'
import { refreshOutputType, resolveOutputDetails } from './audio-output.ts'

let sound: VirtualSound
provideSound((started) => (sound = started))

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
])('reads the output on Windows from %s', async (_, script, type) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  // Registered before anything can fail, so the real platform comes back even after a failed
  // expectation.
  onTestFinished(() => void vi.restoreAllMocks())
  // The script's answer is read as a whole with its exit code: "speaker" followed by exit 1 is
  // "unknown".
  replaceHelper(script)
  expect(await refreshOutputType()).toBe(type)
})
