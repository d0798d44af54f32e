/*
 * Checks the wrappers around the helper program for sound, partly against a virtual sound server
 * and partly with shell scripts in the helper's place. The scripts bring about answers, failures
 * and silences that a real helper gives only by chance. The server's environment has to be in
 * place before a test runs, which the first hook sees to.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { testLoopbackCapture } from '../core/sound/audio-helper.ts'
import { refreshOutputType, resolveOutputDetails } from './audio-output.ts'
import { noteWindowsCaptureApps, wasapiFollowArgs } from './followed-app.ts'
import { replaceHelper } from '../core/sound/test-support/replace-helper.ts'

// Real sound takes its time, and a busy machine takes more.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })

let sound: VirtualSound
beforeAll(async () => {
  sound = await VirtualSound.start()
  // Put into this process's own environment, from where programs that it starts can inherit it.
  Object.assign(process.env, sound.environment)
})
afterAll(() => sound.stop())

describe('the test whether the computer’s own sound arrives', () => {
  it('passes on a computer that plays nothing', async () => {
    expect(await testLoopbackCapture()).toBe(true)
  })

  // Enough lies above 4000 bytes and at 4096 at the latest. The first script stays alive after its
  // bytes, so the test must pass without waiting for the end. With `exec` the sleep takes the
  // shell's place, and stopping the helper stops it too.
  it.each([
    ['passes as soon as there is enough', 'head -c 4096 /dev/zero; exec sleep 60', true],
    ['fails when it ends before', 'head -c 4000 /dev/zero', false],
    ['fails when it says nothing in time', 'exec sleep 60', false]
  ])('%s', async (_, script, isHeard) => {
    replaceHelper(script)
    expect(await testLoopbackCapture()).toBe(isHeard)
  })

  it('fails without the helper program', async () => {
    replaceHelper()
    expect(await testLoopbackCapture()).toBe(false)
  })
})

describe('what the sound comes out of', () => {
  it('is what the sound server says', async () => {
    await sound.switchOutput('headphones')
    expect(await refreshOutputType()).toBe('headphones')
    expect(resolveOutputDetails()).toEqual({ type: 'headphones', transport: 'unknown', matchedBy: 'default' })
    await sound.switchOutput('speakers')
    expect(await refreshOutputType()).toBe('speaker')
  })

  // The last script gives a good answer but exits with 1, and the answer must then not count.
  it.each([
    ['an answer with blank lines around it', `printf '\\n\\n{"outputType":"bluetooth"}\\n\\n'`, 'bluetooth'],
    ['an answer that is no type', `echo '{"outputType":"hdmi"}'`, 'unknown'],
    ['an answer that is no JSON', 'echo speaker', 'unknown'],
    ['a failure', `echo '{"outputType":"speaker"}'; exit 1`, 'unknown']
  ])('is read from %s', async (_, script, type) => {
    replaceHelper(script)
    expect(await refreshOutputType()).toBe(type)
  })
})

// The steps build on each other, as the app noted last is remembered: "Zoom.EXE" is known whatever
// its case and wins over the later "slack.exe", an unknown name changes nothing, and a known one
// replaces it.
it('follows the first app that it knows the program of, and keeps it while there is none', () => {
  expect(wasapiFollowArgs()).toEqual([])
  noteWindowsCaptureApps(['com.unknown', 'Zoom.EXE', 'slack.exe'])
  expect(wasapiFollowArgs()).toEqual(['--follow-process', 'zoom.exe'])
  noteWindowsCaptureApps(['com.unknown'])
  expect(wasapiFollowArgs()).toEqual(['--follow-process', 'zoom.exe'])
  noteWindowsCaptureApps(['MSTeams_8wekyb3d8bbwe'])
  expect(wasapiFollowArgs()).toEqual(['--follow-process', 'ms-teams.exe'])
})
