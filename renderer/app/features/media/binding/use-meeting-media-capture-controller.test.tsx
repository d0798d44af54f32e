/*
 * Runs the capture controller hook against a fake capture API, real stores and a stubbed bridge,
 * and checks when it asks for a window, what the nub is told and when filming stops. Tests move
 * the recording stores and the widget's state separately, as the app does, so the order of these
 * steps matters. The outcome is read from the last state sent to the nub and from the fake's
 * record of the capture.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, renderHook, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Toaster } from '#packages/ui/index.ts'
import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { setFeatureFlagValues } from '../../../base/feature-flags/feature-flag-values.ts'
import { signal } from '../../../base/testing/fake-desktop-bridge.ts'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { setMeetingMediaCaptureEnabled } from '../preference/meeting-media-capture-enabled.ts'
import { fakeCapture, SOURCE } from '../testing/fake-capture.ts'
import type { WidgetState } from './use-bound-recording.ts'
import { useMeetingMediaCaptureController } from './use-meeting-media-capture-controller.ts'

const LIVE = { kind: 'live', meetingId: 'm1', isStarting: false }

const ending = signal<[{ endedMeetingId: string | null }]>()
const autoStopped = signal<[{ meetingId: string }]>()
const updateNubVideoState = vi.fn()
let fake: ReturnType<typeof fakeCapture>
/**
 * The permission stub reads this at every call, so a test can change it and then have it asked for
 * again.
 */
let screenCapture: string

const setFlag = (isEnabled: boolean) =>
  setFeatureFlagValues(new Map([[FeatureFlag.MEETING_VIDEO_RECORDING_V_OCT2026, { isEnabled, payload: undefined }]]))
/**
 * Looks at the latest state only and compares just the given properties, so states passed through
 * on the way don't matter.
 */
const nubShows = (state: object) => waitFor(() => expect(updateNubVideoState.mock.lastCall?.[0]).toMatchObject(state))

/**
 * Both stores have to name the meeting: useBoundRecording takes a recording as under way only when
 * they agree.
 */
function beginRecording(): void {
  useRecordingStore.getState().setRecordingStarted('w', 1, 'm1', 'adhoc')
  useActiveRecordingStore.getState().setRecording({ meetingId: 'm1', startedAt: 1 })
}

function endRecording(): void {
  useRecordingStore.getState().setRecordingEnded()
  useActiveRecordingStore.getState().clearRecording()
}

beforeEach(() => {
  localStorage.clear()
  updateNubVideoState.mockClear()
  fake = fakeCapture()
  screenCapture = 'granted'
  vi.stubGlobal('desktopBridge', {
    platform: 'darwin',
    meetingMediaPoc: fake.api,
    settings: { getPermissionsStatus: async () => ({ screenCapture }) },
    recording: { onRecordingEnding: ending.subscribe, onAutoStopped: autoStopped.subscribe, updateNubVideoState }
  })
  setFlag(true)
  useRecordingStore.getState().reset()
  // Each test therefore starts with m1 already being recorded.
  beginRecording()
})
afterEach(cleanup)

function bind() {
  const client = new QueryClient()
  const hook = renderHook((widget: WidgetState) => useMeetingMediaCaptureController(widget), {
    initialProps: LIVE as WidgetState,
    wrapper: ({ children }) => (
      <QueryClientProvider client={client}>
        {children}
        <Toaster />
      </QueryClientProvider>
    )
  })
  // The widget leaves "live" before the recording ends and returns after the next has begun. The
  // meeting stays m1, so only the recording is new.
  function recordAgain(): void {
    hook.rerender({ kind: 'suspended' })
    act(endRecording)
    act(beginRecording)
    hook.rerender(LIVE)
  }
  return {
    ...hook,
    recordAgain,
    // Makes the mounted queries fetch again, which is how a changed permission or list of videos
    // gets noticed.
    askAgain: () => act(() => client.invalidateQueries()),
    isAsking: () => hook.result.current.windowPickerRequested
  }
}

it('asks once in each recording, as soon as the system allows it', async () => {
  screenCapture = 'denied'
  const { result, isAsking, askAgain, recordAgain } = bind()
  // Waits until the hook has settled; otherwise "not asking" would hold merely because nothing had
  // loaded yet.
  await nubShows({ status: 'ready' })
  await askAgain()
  expect(isAsking()).toBe(false)
  screenCapture = 'granted'
  await askAgain()
  await nubShows({ status: 'ready', awaitingSource: true })
  expect(isAsking()).toBe(true)

  // Stands for the user having dealt with the question, which must not come back within this
  // recording.
  act(result.current.clearWindowPickerRequest)
  // After a start from the calendar, the main process tells of the same recording once more.
  act(beginRecording)
  await askAgain()
  expect(isAsking()).toBe(false)
  recordAgain()
  // The same meeting is asked about again, so the question is remembered for the recording and not
  // for the meeting.
  expect(isAsking()).toBe(true)
})

// isCut says whether the video was still running when the interruption came. Only then may the
// user be told that it ended with the interruption.
it.each([
  { video: 'ran to the interruption', isCut: true, shown: 'recorded', before: () => {} },
  { video: 'had been stopped', isCut: false, shown: 'off', before: () => setMeetingMediaCaptureEnabled(false) },
  { video: 'had lost its window', isCut: false, shown: 'recorded', before: () => fake.tracks[0]!.dispatchEvent(new Event('ended')) }
])(
  'asks nothing when an interrupted recording goes on whose video $video, and says only what is true',
  async ({ isCut, shown, before }) => {
    const { result, isAsking, askAgain, rerender } = bind()
    await nubShows({ awaitingSource: true })
    act(result.current.clearWindowPickerRequest)
    await act(() => result.current.controller.refreshWindows())
    await act(() => result.current.controller.start(SOURCE.id, 'm1'))
    await nubShows({ status: 'recording' })
    // Set only now, since a meeting that has a video from the outset would not have led to the
    // question above.
    fake.api.listMeetingIdsWithVideo.mockResolvedValue(['m1'])
    act(before)
    await waitFor(() => expect(fake.isScreenCaptured()).toBe(isCut))
    rerender({ kind: 'suspended' })
    act(endRecording)
    // With "text" recorded the meeting did go on during the interruption, so this counts as one
    // recording that continues.
    act(() => useRecordingStore.getState().setInterruptions([{ meetingId: 'm1', waitsFor: 'connection', recorded: 'text' }]))
    act(() => useActiveRecordingStore.getState().setStarting({ meetingId: 'm1', startedAt: 2, action: 'resume' }))
    rerender({ ...LIVE, isStarting: true })
    act(beginRecording)
    rerender(LIVE)
    // The interruption is cleared once the recording is back. The hook has to remember it past
    // this point, or it would ask now.
    act(() => useRecordingStore.getState().setInterruptions([]))
    await askAgain()
    expect(isAsking()).toBe(false)
    await nubShows({ status: shown })
    expect(screen.queryAllByText(/ended with the interruption/)).toHaveLength(isCut ? 1 : 0)
  }
)

it('asks in a recording that an outage has only put off', async () => {
  // Ends the recording begun in beforeEach. With "nothing" recorded during the outage, the one
  // that follows is a first start, so the question is due.
  endRecording()
  useRecordingStore.getState().setInterruptions([{ meetingId: 'm1', waitsFor: 'connection', recorded: 'nothing' }])
  const { isAsking } = bind()
  act(beginRecording)
  await nubShows({ awaitingSource: true })
  expect(isAsking()).toBe(true)
})

it.each([
  { status: 'recorded', prepare: () => fake.api.listMeetingIdsWithVideo.mockResolvedValue(['m1']) },
  { status: 'off', prepare: () => setMeetingMediaCaptureEnabled(false) }
])('does not ask where video is $status', async ({ status, prepare }) => {
  // Has to come before the hook is mounted, so that no question arises from the state before it.
  prepare()
  const { isAsking, askAgain } = bind()
  await nubShows({ status })
  await askAgain()
  expect(isAsking()).toBe(false)
})

it('goes on after a reload without asking, and asks in the next recording', async () => {
  // A capture left over from before the reload, for the same meeting and a source that still
  // exists.
  fake.api.getResumableCapture.mockResolvedValue({ sessionId: 'old', sourceId: SOURCE.id, format: 'mp4', meetingId: 'm1' })
  const { result, isAsking, recordAgain } = bind()
  await nubShows({ status: 'recording', sourceKind: 'window', sourceName: 'Slides' })
  // Even with the resumed video stopped, this recording doesn't ask; the next one does.
  await act(() => result.current.controller.stop())
  expect(isAsking()).toBe(false)
  recordAgain()
  expect(isAsking()).toBe(true)
})

it.each([
  { when: 'the recording ends', reason: 'meeting-ended', end: endRecording },
  { when: 'Stop is pressed on the nub', reason: 'meeting-ended', end: () => ending.send({ endedMeetingId: 'm1' }) },
  { when: 'the recording stops by itself', reason: 'meeting-ended', end: () => autoStopped.send({ meetingId: 'm1' }) },
  { when: 'the user switches video off', reason: 'user', end: () => setMeetingMediaCaptureEnabled(false) },
  { when: 'the feature is withdrawn', reason: 'page-left', end: () => setFlag(false) },
  { when: 'the user is signed out', reason: 'page-left', end: cleanup }
])('films on under another page, until $when', async ({ reason, end }) => {
  const { result, rerender } = bind()
  await nubShows({ awaitingSource: true })
  await act(() => result.current.controller.refreshWindows())
  await act(() => result.current.controller.start(SOURCE.id, 'm1'))
  // Filming belongs to the recording and not to the open page, so hiding the widget must not end
  // it.
  rerender({ kind: 'hidden' })
  // Neither the stop of another meeting nor an ending without a meeting id may stop the video of
  // m1.
  act(() => autoStopped.send({ meetingId: 'm2' }))
  // The recording goes on after the next sign-in.
  act(() => ending.send({ endedMeetingId: null }))
  await nubShows({ status: 'recording' })

  act(end)
  // A single reason in the list shows that the capture was stopped once, even where several
  // signals could have led to it.
  await waitFor(() => expect([fake.stopReasons(), fake.isScreenCaptured(), fake.file]).toEqual([[reason], false, ['last']]))
  // A null status takes the video state off the nub, also after an unmount.
  await nubShows({ meetingId: 'm1', status: null })
})
