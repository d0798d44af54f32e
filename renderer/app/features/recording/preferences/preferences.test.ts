/*
 * Checks how the stored recording preferences are read, changed and passed to the main process.
 * The preferences read localStorage when their modules load, so the tests fill the storage first
 * and then import the modules afresh, as a newly loaded page would.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'

const GAIN = 'internal-diagnostics.capture-gain'
const PATH = 'internal-diagnostics.transcription-path'
const LEGACY = 'internal-diagnostics.transcription-provider-preference'
const MODE = 'internal-diagnostics.transcription-language-mode'

afterEach(cleanup)

/** The stores as a page finds them that loads with this in its storage. */
async function loadPage(stored: Record<string, string>) {
  localStorage.clear()
  for (const [key, text] of Object.entries(stored)) localStorage.setItem(key, text)
  // Without this the imports would return modules that are loaded already, with the values of an
  // earlier test.
  vi.resetModules()
  return {
    ...(await import('./capture-gain.ts')),
    ...(await import('./transcription-path.ts')),
    ...(await import('./transcription-language-mode.ts')),
    ...(await import('./use-recording-preference-sync.ts'))
  }
}

// A gain of '7' is brought down to 3, and 'abc' is no number and gives null. A path or mode that
// is not known, broken JSON and an old model without a matching path give null as well.
it.each([
  [{ [GAIN]: '7', [PATH]: 'gateway-elevenlabs', [MODE]: 'single' }, [3, 'gateway-elevenlabs', { mode: 'single', code: 'en' }]],
  [{ [GAIN]: 'abc', [PATH]: 'other', [MODE]: 'other', [LEGACY]: '{' }, [null, null, null]],
  [{ [LEGACY]: '{"provider":"elevenlabs","model":"scribe_v2"}' }, [null, null, null]]
])('reads %j', async (stored, expected) => {
  const page = await loadPage(stored)
  expect([page.getCaptureGain(), page.getTranscriptionPath(), page.getLanguagePreference()]).toEqual(expected)
})

it('adopts the path of an earlier version, which does not come back once the user has cleared it', async () => {
  const page = await loadPage({ [LEGACY]: '{"provider":"deepgram","model":"nova-3"}' })
  expect([page.getTranscriptionPath(), localStorage.getItem(PATH)]).toEqual(['gateway-deepgram', 'gateway-deepgram'])
  // Clears the old key along with the new one. If the old one stayed, the next load would adopt it
  // again.
  page.setTranscriptionPath(null)
  expect(localStorage.length).toBe(0)
})

it('tells the main process each choice, and takes back all but the gain when the user leaves', async () => {
  const page = await loadPage({ [PATH]: 'gateway-deepgram' })
  const pushed: unknown[] = []
  // Notes the name and value of each call, so that the order of the pushes can be compared too.
  const push = (name: string) => async (value: unknown) => void pushed.push([name, value])
  vi.stubGlobal('desktopBridge', {
    recording: { setTranscriptionPath: push('path'), setGatewayLanguagePreference: push('language'), setCaptureGain: push('gain') }
  })

  const { unmount } = renderHook(page.useRecordingPreferenceSync)
  // splice(0) empties the list as it reads it, so the next check sees later pushes alone.
  expect(pushed.splice(0)).toEqual([
    ['path', 'gateway-deepgram'],
    ['language', null],
    ['gain', null]
  ])
  act(() => page.setCaptureGain(0.1))
  act(() => page.setTranscriptionLanguageMode('multilingual'))
  // 0.1 is raised to 0.5 before it is stored, so the main process and the storage get the same
  // number.
  expect(pushed.splice(0)).toEqual([
    ['gain', 0.5],
    ['language', { mode: 'multilingual' }]
  ])
  expect(localStorage.getItem(GAIN)).toBe('0.5')
  unmount()
  // No entry for the gain: it is kept in the main process after the unmount.
  expect(pushed).toEqual([
    ['path', null],
    ['language', null]
  ])
})
