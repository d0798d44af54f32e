/*
 * Runs the hook against a stubbed bridge, a fake controller and the real recording store. `send`
 * plays the nub by calling the listener that the hook registered, and `isOpen` reads the hook's
 * latest result. The cases follow the question as it passes between the two pickers, and a choice
 * up to the start of the capture or its refusal.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { SourcePickerEvent } from '#shared/windows/source-picker.ts'
import type { MeetingMediaCaptureState } from '../../media/capture/capture-state.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { useSourcePicker } from './use-source-picker.ts'

afterEach(cleanup)

function recordWithVideo({ isWanted = true, windowPickerRequested = false } = {}) {
  // Set when the hook subscribes on mount, so `send` works only after `renderHook`.
  let fromNub: (event: SourcePickerEvent) => void
  const onNubSourcePickerEvent = (listener: typeof fromNub) => ((fromNub = listener), () => {})
  vi.stubGlobal('desktopBridge', { recording: { onNubSourcePickerEvent } })
  useRecordingStore.setState({ status: 'recording', meetingId: 'm1', activationSequence: 1 })
  const controller = {
    // Idle, with one window listed: "window:1" can be started, while "window:2" counts as gone.
    getState: () => ({ status: 'idle', windows: [{ id: 'window:1' }] }) as MeetingMediaCaptureState,
    subscribe: () => () => {},
    refreshWindows: vi.fn(async () => {}),
    start: vi.fn(async () => {}),
    stop: async () => {}
  }
  const video = { controller, windowPickerRequested, clearWindowPickerRequest() {}, cancelPendingCapture() {}, settleSourcePrompt: vi.fn() }
  const { result } = renderHook(() => useSourcePicker({ meetingId: 'm1', video: video as never, isWanted, hasLocalVideo: false }))
  // The async `act` also lets the promises that an event sets off settle before the test goes on.
  const send = (event: SourcePickerEvent) => act(async () => fromNub(event))
  const choose = (sourceId: string) => send({ meetingId: 'm1', type: 'chosen', sourceId })
  return { ...video, send, choose, isOpen: () => result.current.isOpen }
}

it('takes turns with the nub’s picker', async () => {
  const { send, isOpen } = recordWithVideo({ windowPickerRequested: true })
  await send({ meetingId: 'm2', type: 'opened' })
  // The event names another meeting, so the question opened by the request stays.
  expect(isOpen()).toBe(true)
  await send({ meetingId: 'm1', type: 'opened' })
  expect(isOpen()).toBe(false)
  await send({ meetingId: 'm1', type: 'hidden' })
  expect(isOpen()).toBe(true)
})

it('films what was chosen on the nub, and asks again when that is gone', async () => {
  const { controller, choose, isOpen } = recordWithVideo()
  await choose('window:1')
  expect(isOpen()).toBe(false)
  await choose('window:2')
  expect(isOpen()).toBe(true)
  // The second choice isn't in the list, so it opens the question and adds no second start.
  expect(controller.start).toHaveBeenCalledExactlyOnceWith('window:1', 'm1')
})

it('drops a choice when another recording has begun meanwhile', async () => {
  const { controller, choose } = recordWithVideo()
  // The sequence goes from 1 to 2 while the hook awaits the list, so the check after the wait
  // fails.
  controller.refreshWindows.mockImplementation(async () => useRecordingStore.setState({ activationSequence: 2 }))
  await choose('window:1')
  expect(controller.start).not.toHaveBeenCalled()
})

it('neither asks nor films where video is not wanted', async () => {
  const { controller, send, choose, isOpen, settleSourcePrompt } = recordWithVideo({ isWanted: false, windowPickerRequested: true })
  await send({ meetingId: 'm1', type: 'hidden' })
  await choose('window:1')
  expect([isOpen(), controller.start.mock.calls]).toEqual([false, []])
  // The prompt is settled even though no question was shown.
  expect(settleSourcePrompt).toHaveBeenCalled()
})
