import { expect, it } from 'vitest'
import { provideSound } from '#native/audio/test-support/provide-sound.ts'
import { testLoopbackCapture } from './audio-helper.ts'
import { replaceHelper } from './test-support/replace-helper.ts'

provideSound()

it('the test for the computer’s own sound passes on a computer that plays nothing', async () => {
  expect(await testLoopbackCapture()).toBe(true)
})

it.each([
  ['passes as soon as there is enough', 'head -c 4096 /dev/zero; exec sleep 60', true],
  ['fails when it ends before', 'head -c 4000 /dev/zero', false],
  ['fails when it says nothing in time', 'exec sleep 60', false]
])('the test for the computer’s own sound %s', async (_, script, isHeard) => {
  replaceHelper(script)
  expect(await testLoopbackCapture()).toBe(isHeard)
})

it('the test for the computer’s own sound fails without the helper program', async () => {
  replaceHelper()
  expect(await testLoopbackCapture()).toBe(false)
})
