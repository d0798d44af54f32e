/*
 * Drives a RecordingNubService through fake windows, a fake recorder and a movable pointer, and
 * judges it by which windows show and what their pages hear. Each test begins with a recording
 * under way and the main window focused; taking that focus away is what brings the nub up. The
 * clock is fake, so time passes only through shown(), which also lets pending promises finish.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Rectangle } from '#native/shell/geometry.ts'
import { screens } from '#native/shell/screens.ts'
import { loadAuxiliaryWindow } from '../auxiliary/auxiliary-window.ts'
import { FakeWindow } from '../test-support/fake-window.ts'
import { RecordingNubService } from './recording-nub-service.ts'
import type { CaptureSourceProvider } from './source-picker.ts'

/**
 * Vitest lifts the mock factories above this line, but the array is read only once a window is
 * created.
 */
const windows: FakeWindow[] = []
const pointer = vi.hoisted(() => ({ x: 0, y: 0 }))

vi.mock('../tell-main-page.ts', () => ({}))
vi.mock('../../recording/recording-service.ts', async () => ({ recordingService: new (await import('node:events')).EventEmitter() }))
vi.mock('../../core/session/stored-session.ts', () => ({ hasStoredToken: () => true }))
// Each call gives an empty map, so no docked place is remembered and the nub starts in the right
// zone.
vi.mock('../../core/storage.ts', () => ({ settings: () => new Map() }))
vi.mock('../../core/preferences/preferences-service.ts', () => ({ preferencesService: { getNotificationPreferences: () => ({}) } }))
vi.mock('#native/shell/screens.ts', () => {
  const primary = { id: 'only', workArea: { x: 0, y: 0, width: 1440, height: 900 } }
  // The pointer is copied at each look because NubWindow compares the last answer with the next;
  // one shared object would always match itself and pass for a resting pointer.
  return { screens: { primary, matching: () => primary, ready: async () => {}, cursor: async () => ({ ...pointer }), on() {}, off() {} } }
})
vi.mock('../auxiliary/auxiliary-window.ts', async (original) => ({
  ...(await original<object>()),
  // push returns the new length, so the index less one is the window just added.
  createAuxiliaryWindow: (content: string, bounds: Rectangle) =>
    windows[windows.push(Object.assign(new FakeWindow(), { content, bounds })) - 1],
  loadAuxiliaryWindow: vi.fn(async () => {})
}))

const list = vi.fn<CaptureSourceProvider['list']>()
let recorder: EventEmitter & { stopRecording: () => Promise<void> }
let main: FakeWindow

beforeEach(() => {
  vi.useFakeTimers()
  // Emptied in place, since the mocked createAuxiliaryWindow holds on to this same array.
  windows.length = 0
  Object.assign(pointer, { x: 0, y: 0 })
  recorder = Object.assign(new EventEmitter(), { stopRecording: vi.fn(async () => {}) })
  new RecordingNubService(recorder as never).setCaptureSourceProvider({ list, requestPermission: async () => {} })
  main = Object.assign(new FakeWindow(), { isVisible: true, isFocused: true })
  recorder.emit('recording-service:main-window-changed', main)
  recorder.emit('recording:started', { windowId: 'w', startedAt: 1, meetingId: 'm' })
})

// Cleanup comes before the real clock returns, so that timers it clears still belong to the clock
// that set them.
afterEach(() => {
  recorder.emit('recording-service:cleanup')
  vi.useRealTimers()
})

/**
 * The latest window counts, because a retry leaves the destroyed one earlier in the list.
 */
const windowOf = (kind: string) => windows.findLast(({ content }) => content === kind)!

/**
 * Even zero milliseconds run the timers already due and the promises behind them. The names come
 * in order of creation.
 */
async function shown(afterMs = 0): Promise<(string | undefined)[]> {
  await vi.advanceTimersByTimeAsync(afterMs)
  return windows.filter(({ isVisible }) => isVisible).map(({ content }) => content)
}

function focusMain(isFocused: boolean): ReturnType<typeof shown> {
  main.isFocused = isFocused
  main.emit(isFocused ? 'focus' : 'blur')
  return shown()
}

it('outlives a page that cannot be loaded, and tries again at the next change', async () => {
  // Waiting one turn lets the NubWindow constructor finish; otherwise the window would be
  // destroyed before anything listens for its closing.
  vi.mocked(loadAuxiliaryWindow).mockImplementationOnce(async (window) => {
    await Promise.resolve()
    window.destroy()
    throw new Error('No such page')
  })
  expect(await focusMain(false)).toEqual([])
  // One window shows that the nub was attempted, not merely left out.
  expect(windows).toHaveLength(1)
  await focusMain(true)
  expect(await focusMain(false)).toEqual(['recording-nub'])
})

it('stays hidden when the user came back while its page was loading', async () => {
  // The page takes 500 ms, so both focus changes happen before it is ready.
  vi.mocked(loadAuxiliaryWindow).mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 500)))
  await focusMain(false)
  await focusMain(true)
  expect(await shown(500)).toEqual([])
})

it.each([1000, undefined])("stops the recording at the nub's word only, be its time %s", async (pressedAt) => {
  await focusMain(false)
  main.says('recording-nub:stop-recording', pressedAt)
  expect(recorder.stopRecording).not.toHaveBeenCalled()
  windowOf('recording-nub').says('recording-nub:stop-recording', pressedAt)
  expect(recorder.stopRecording).toHaveBeenCalledExactlyOnceWith(undefined, pressedAt)
})

it('keeps the transcript open while the pointer travels into it, and closes it when that has left', async () => {
  await focusMain(false)
  const nub = windowOf('recording-nub')
  // A nub of 160 by 180 docks here at 1272, 360, so the pointer is at 143, 100 within it, inside
  // the rectangle reported next.
  Object.assign(pointer, { x: 1415, y: 460 })
  nub.says('recording-nub:report-interactive-rects', [{ x: 126, y: 59, width: 34, height: 62 }])
  nub.says('recording-nub:transcript-hover', { inside: true, surface: 'transcript' })
  await shown()
  nub.says('recording-nub:transcript-hover', { inside: false, surface: 'transcript' })
  // The transcript spans 1070 to 1390 and the corridor beside it ends at 1392. So 1391 is on the
  // way, already off the widget, which starts at 1398, and 1200 is over the transcript.
  for (const x of [1391, 1200]) {
    pointer.x = x
    expect(await shown(1000)).toEqual(['recording-nub', 'live-transcript'])
  }
  pointer.x = 500
  // A pointer resting outside the nub's window is looked for every 250 ms, so part of this time
  // may pass before the move is noticed.
  expect(await shown(600)).toEqual(['recording-nub'])
})

it('goes on looking for the pointer after the desktop has failed to tell where it is', async () => {
  // The failed look still has to schedule the next one, or the pointer would never be found again.
  vi.spyOn(screens, 'cursor').mockRejectedValueOnce(new Error('No answer'))
  await focusMain(false)
  const nub = windowOf('recording-nub')
  nub.says('recording-nub:report-interactive-rects', [{ x: 126, y: 59, width: 34, height: 62 }])
  await shown()
  Object.assign(pointer, { x: 1415, y: 460 })
  await shown(1000)
  // Presence is sent only when it changes, so many looks over the widget make one message.
  expect(nub.heard('recording-nub:pointer-presence')).toEqual([true])
})

it('asks once for a source, follows the nub out of sight, and passes on only a choice from its latest list', async () => {
  // This source is missing from the later list, which makes it the outdated choice below.
  list.mockResolvedValueOnce([{ id: 'window:gone', name: '' }])
  const askForSource = () => main.says('recording-nub:update-video-state', { meetingId: 'm', status: 'ready', awaitingSource: true })
  askForSource()
  expect(await focusMain(false)).toEqual(['recording-nub', 'source-picker'])
  expect(await focusMain(true)).toEqual([])
  await focusMain(false)

  const picker = windowOf('source-picker')
  list.mockResolvedValueOnce([
    { id: 'window:1', name: 'A secret title', appName: 'Zoom' },
    { id: 'screen:2', name: 'Side' },
    { id: 'screen:1', name: 'Main', isPrimary: true }
  ])
  picker.says('recording-nub:source-picker-refresh')
  await shown()
  const state = picker.heard('recording-nub:source-picker-state').at(-1)
  // The main screen leads, then the other screens, then windows.
  expect(state).toMatchObject({ sources: [{ id: 'screen:1' }, { id: 'screen:2' }, { id: 'window:1', appName: 'Zoom' }] })
  // toMatchObject overlooks extra fields, so the window's title is searched for in the whole
  // state.
  expect(JSON.stringify(state)).not.toContain('secret')

  // The outdated choice goes first: had it been accepted, its id would show among the events
  // below.
  for (const sourceId of ['window:gone', 'window:1']) picker.says('recording-nub:source-picker-choose', { sourceId })
  // Asking again after the choice must not reopen the picker, so no third opening follows.
  askForSource()
  expect(await shown()).toEqual(['recording-nub'])
  expect(main.heard('recording-nub:source-picker-event')).toMatchObject([
    { type: 'opened' },
    { type: 'hidden' },
    { type: 'opened' },
    { type: 'chosen', meetingId: 'm', sourceId: 'window:1' }
  ])
})
