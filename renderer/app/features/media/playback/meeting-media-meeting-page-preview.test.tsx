/*
 * Shows the video section of a meeting page on a stubbed desktop bridge and a fake clock. `show`
 * renders it with a list of recordings, and from then on a test moves things along by hand: it
 * settles the exports collected in `exports`, sends bridge events through `emit`, and lets time go
 * by with `pass`. Each of these runs inside `act`, so the page has settled before it is read. The
 * recording stores are shared by the whole module and are set back after each test.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { StrictMode, type ComponentProps } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MeetingMediaEvent } from '#shared/media/capture.ts'
import type { MeetingMediaPlayback, RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import type { DesktopSession } from '../../../base/session/desktop-session.ts'
import { SessionProvider } from '../../../base/session/session-provider.tsx'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { runAsEnding } from '../../recording/state/recording-work-store.ts'
import { MeetingMediaMeetingPagePreview } from './meeting-media-meeting-page-preview.tsx'

// The section is then drawn from the first render, without waiting for an answer about
// availability.
vi.mock('../use-meeting-media-poc-availability.ts', () => ({ useMeetingMediaPocAvailability: () => true }))

type Props = Partial<ComponentProps<typeof MeetingMediaMeetingPagePreview>>
const SERVER_COPY = 'https://storage.test/video'
/**
 * Filled by the stubbed `onEvent` and emptied as subscribers call the function it returned, which
 * is why each test must unmount its page.
 */
const listeners = new Set<(event: MeetingMediaEvent) => void>()
const listRecordings = vi.fn<() => Promise<RecordingIndexEntry[]>>()
/**
 * The exports asked for so far, in order. Each stays open until the test resolves or rejects it.
 */
let exports: { sessionId: string; resolve: (playback: MeetingMediaPlayback) => void; reject: (error: Error) => void }[]

beforeEach(() => {
  // Comes before the page is rendered, so that its timers are set on the fake clock.
  vi.useFakeTimers()
  exports = []
  // Drops the call count as well, which some tests compare exactly.
  listRecordings.mockReset()
  vi.stubGlobal('desktopBridge', {
    meetingMediaPoc: {
      isAvailable: async () => true,
      listRecordings,
      exportPlayback: (sessionId: string) => new Promise((resolve, reject) => exports.push({ sessionId, resolve, reject })),
      onEvent: (listener: (event: MeetingMediaEvent) => void) => (listeners.add(listener), () => listeners.delete(listener))
    },
    meetingVideoUpload: { isAvailable: async () => false }
  })
})
afterEach(() => {
  // Unmounts first, while the stubbed bridge and the fake clock are still there for whatever the
  // page does on leaving.
  cleanup()
  useActiveRecordingStore.getState().reset()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const playbackOf = (sessionId: string) =>
  ({ sessionId, meetingId: 'm', url: `meeting-media://${sessionId}/playback.mp4` }) as MeetingMediaPlayback
/** Recordings are made in the order of their names. */
const entry = (sessionId: string, fields?: Partial<RecordingIndexEntry>): RecordingIndexEntry => ({
  ...{ root: '/', sessionId, recordingId: sessionId, meetingId: 'm', partial: false, videoBytes: 2e6 },
  createdAt: `2026-10-01T10:${sessionId.charCodeAt(0) - 80}:00.000Z`,
  ...fields
})
/**
 * Has its playback already, so no export is asked for.
 */
const ready = (sessionId: string) => entry(sessionId, { playback: playbackOf(sessionId) })
/**
 * Runs the action and then moves the clock, both in one `act`. Even with 0 ms, promises that have
 * settled get their turn before the page is read.
 */
const after = (action: () => unknown, ms = 0) => act(async () => (action(), await vi.advanceTimersByTimeAsync(ms)))
const emit = (event: object) => after(() => listeners.forEach((listener) => listener(event as MeetingMediaEvent)))
const button = (name: string | RegExp) => screen.queryByRole('button', { name })
/**
 * A missing button makes the click throw, so a press also proves that the button is there.
 */
const press = (name: string | RegExp) => after(() => fireEvent.click(button(name)!))
/**
 * The players of folded or other cards stay in the document under a hidden parent, and are passed
 * over. In spite of the type it gives undefined when no video is shown, which some tests check.
 */
const shownVideo = () => [...document.querySelectorAll('video')].find((video) => !video.closest('[hidden]'))!
/**
 * Throws unless exactly one card heading is visible.
 */
const shownCard = () => screen.getByRole('heading', { level: 3 }).textContent

async function pass(seconds: number): Promise<void> {
  // Goes second by second, so that React can draw and set its next timer between two steps.
  for (let passed = 0; passed < seconds; passed++) await after(() => {}, 1000)
}

async function show(recordings: RecordingIndexEntry[], props?: Props) {
  // The array is copied anew at each listing, so a test can change it later and the next listing
  // brings the change as new objects.
  listRecordings.mockImplementation(async () => structuredClone(recordings))
  const client = new QueryClient()
  const page = (more?: Props) => (
    <StrictMode>
      <QueryClientProvider client={client}>
        <SessionProvider session={{ organization_id: 'acme', user: { id: 'ann' } } as DesktopSession}>
          <MeetingMediaMeetingPagePreview meetingId="m" serverVideoUrl={null} {...props} {...more} />
        </SessionProvider>
      </QueryClientProvider>
    </StrictMode>
  )
  const { container, rerender } = render(page())
  await after(() => {})
  // Each change starts from the first props again, not from those of the change before.
  return { container, change: (more: Props) => rerender(page(more)) }
}

it('folds a recording that is ready into a row, which opens and plays it', async () => {
  // The second recording belongs to another meeting and the third has no bytes. Neither is shown,
  // so there are no tabs and the first is "Recording 1".
  await show([ready('a'), entry('b', { meetingId: 'other' }), entry('c', { videoBytes: 0 })])
  expect([exports, screen.queryByRole('heading')]).toEqual([[], null])
  await press(/Play recording/)
  expect([shownCard(), shownVideo().paused, document.activeElement]).toEqual(['Recording 1', false, button('Hide recording')])
  expect(screen.queryByRole('tablist')).toBeNull()
  // Kept by reference, since `shownVideo` no longer finds the player once it is hidden.
  const player = shownVideo()
  await press('Hide recording')
  expect([player.paused, document.activeElement]).toEqual([true, button(/Play recording/)])
})

it('plays at the press, though the sound server was restarted since the page was opened', async () => {
  await show([ready('a')])
  // The player exists while the section is still folded, so it can fail before anyone has pressed
  // play.
  const player = document.querySelector<HTMLVideoElement>('video[controls]')!
  let error: unknown = { message: 'PipelineStatus::AUDIO_RENDERER_ERROR: audio render error' }
  Object.defineProperty(player, 'error', { get: () => error })
  // Loading again clears the error, as in a browser. The press has to do this before it plays.
  player.load = () => (error = null)
  await after(() => fireEvent.error(player))
  await press(/Play recording/)
  expect([player.error, player.paused, screen.queryByRole('alert')]).toEqual([null, false, null])
})

it('shows a recording also where each listing takes longer than the pause before the next', async () => {
  await show([])
  // The next listing begins after about one second and answers three seconds later, within the
  // five that pass. If each new round dropped the one under way, none would ever arrive.
  listRecordings.mockImplementation(() => new Promise((resolve) => setTimeout(() => resolve([ready('a')]), 3000)))
  await pass(5)
  expect(button(/Play recording/)).not.toBeNull()
})

it('exports one recording after the other, the shown one first, and no more once the page is left', async () => {
  // Given out of order, but dated by their letters: "a" is 97 - 80, so 10:17, and "d" is 10:20.
  // The latest, "d", is shown and goes first.
  await show([entry('c'), entry('a'), entry('d'), entry('b')])
  const asked = () => exports.map(({ sessionId }) => sessionId)
  expect([asked(), screen.getByRole('status').textContent]).toEqual([['d'], 'Preparing playback…'])
  // A failed export must not hold up the queue. The shown "d" is no longer waiting, so the turn
  // goes to the head of the queue, "a".
  await after(() => exports[0]!.reject(new Error('FFmpeg playback export failed')))
  expect(asked()).toEqual(['d', 'a'])
  // Now "c" is shown, and it overtakes "b", which has waited as long.
  await press('Previous recording')
  await after(() => exports[1]!.resolve(playbackOf('a')))
  expect(asked()).toEqual(['d', 'a', 'c'])
  // "b" is still waiting here, and must not get its turn once the page is gone.
  cleanup()
  await after(() => exports[2]!.resolve(playbackOf('c')))
  expect(asked()).toHaveLength(3)
})

it('follows a recording from its capture to its playback', async () => {
  useActiveRecordingStore.getState().setRecording({ meetingId: 'm', startedAt: 0 })
  const recordings = [ready('a'), ready('b')]
  // Nothing is drawn while the meeting is being recorded, not even earlier recordings in an
  // expanded section.
  const { container } = await show(recordings, { defaultExpanded: true })
  expect(container.innerHTML).toBe('')
  const { setInterruptions } = useRecordingStore.getState()
  const interruption = { meetingId: 'm', waitsFor: 'connection', recorded: 'text' } as const
  setInterruptions([interruption])
  // The recording is cleared, but its interruption is not over, so the capture still counts as
  // going on.
  await after(() => useActiveRecordingStore.getState().clearRecording())
  expect(container.innerHTML).toBe('')
  // It was stopped, and what was said has still to be written down.
  await after(() => setInterruptions([{ ...interruption, isOver: true }]))
  await press('Previous recording')
  setInterruptions([])

  // A recording that is still being finalized gets a card, but no export yet.
  recordings.push(entry('c', { status: 'finalizing' }))
  await emit({ type: 'stopped', meetingId: 'm' })
  await pass(2)
  expect([shownCard(), screen.getByRole('status').textContent, exports]).toEqual(['Recording 3', 'Saving recording…', []])
  recordings[2] = entry('c')
  await pass(3)
  expect(exports).toHaveLength(1)
  // Neither of these two is taken. The first brings the playback of "a" for the session "c" and
  // names no meeting; the second names another meeting.
  await emit({ type: 'playback-ready', sessionId: 'c', playback: playbackOf('a') })
  await emit({ type: 'playback-ready', sessionId: 'c', meetingId: 'other', playback: playbackOf('c') })
  expect(shownVideo()).toBeUndefined()
  await emit({ type: 'playback-ready', sessionId: 'c', meetingId: 'm', playback: playbackOf('c') })
  // The player is given an https address, not the meeting-media one that the playback carries.
  expect(shownVideo().src).toMatch(/^https:.*\/c\/playback\.mp4$/)
})

it('takes its place at the press on Stop, not seconds later when the last words have come', async () => {
  useActiveRecordingStore.getState().setRecording({ meetingId: 'm', startedAt: 0 })
  const { container } = await show([entry('a', { status: 'finalizing' })])
  // The executor of a promise runs at once, so this is replaced before the first stop.
  let endStops = () => {}
  const lastWords = new Promise<void>((resolve) => (endStops = resolve))
  const stop = (meetingId: string) => void runAsEnding(() => lastWords, meetingId)
  // The end of another meeting must not bring up the section, since "m" still counts as being
  // recorded.
  stop('other')
  await emit({ type: 'stopping', sessionId: 'a' })
  expect(container.innerHTML).toBe('')
  stop('m')
  await emit({ type: 'stopping', sessionId: 'a' })
  expect(screen.getByRole('status').textContent).toBe('Saving recording…')
  // Lets both stops finish, so that neither is left pending after the test.
  endStops()
})

it('looks for a missing recording for two minutes, and again after a stop', async () => {
  const { container } = await show([])
  await pass(130)
  // One listing at the start and one for each of the 120 seconds after it; the last ten seconds
  // bring none.
  expect([container.innerHTML, listRecordings.mock.calls.length]).toEqual(['', 121])
  await emit({ type: 'stopped', meetingId: 'other' })
  // Lists at once and then after each of the two seconds, so 121 becomes 124. The stop of the
  // other meeting adds nothing.
  await emit({ type: 'stopped', meetingId: 'm' })
  await pass(2)
  expect(listRecordings).toHaveBeenCalledTimes(124)

  listRecordings.mockRejectedValueOnce(new Error("Error invoking remote method 'meeting-media:list-recordings': Error: no index"))
  await pass(5)
  // One failed call ends the rounds, so five seconds add just one. The alert shows the bare
  // reason, without the wrapping of the remote call.
  expect([screen.getByRole('alert').textContent, listRecordings.mock.calls.length]).toEqual(['no index', 125])
  await press('Retry loading recording')
  await pass(1)
  // The retry lists at once and once more a second later, which makes 127.
  expect([container.innerHTML, listRecordings.mock.calls.length]).toEqual(['', 127])
})

it('moves among recordings by the arrow keys, but not past the ends nor from a video', async () => {
  await show([ready('a'), ready('b')], { defaultExpanded: true })
  const [first, second] = screen.getAllByRole('tab')
  // The last tab has nothing to its right, so the choice stays.
  fireEvent.keyDown(second!, { key: 'ArrowRight' })
  // In a video the arrow keys belong to the player, so this must not change the card.
  fireEvent.keyDown(shownVideo(), { key: 'ArrowLeft' })
  expect(shownCard()).toBe('Recording 2')
  fireEvent.keyDown(second!, { key: 'ArrowLeft' })
  // The focus moves along with the choice, and the Tab key can reach the chosen tab alone.
  expect([shownCard(), document.activeElement, first!.tabIndex, second!.tabIndex]).toEqual(['Recording 1', first, 0, -1])
})

it('brings the shown recording’s chip into view when a strip that overflows is unfolded', async () => {
  // Keeps the callback of the latest observer, so that the test can report a change of size
  // itself.
  let measure = () => {}
  vi.stubGlobal(
    'ResizeObserver',
    class extends ResizeObserver {
      constructor(callback: () => void) {
        super((measure = callback))
      }
    }
  )
  await show([ready('a'), ready('b')])
  await press(/Play recording/)
  // Forgets earlier calls, so that only those after the measuring count.
  const reveal = vi.spyOn(screen.getByRole('tab', { selected: true }), 'scrollIntoView').mockClear()
  // The test document has no layout, so the overflow has to be made up.
  vi.spyOn(screen.getByRole('tablist'), 'scrollWidth', 'get').mockReturnValue(900)
  await after(measure)
  expect(reveal).toHaveBeenCalledOnce()
})

it('offers to retry a failed export unless the files are gone, and then plays the server’s copy', async () => {
  const { change } = await show([entry('a')], { defaultExpanded: true })
  // A playback of another session counts as a failure, and no second export starts by itself.
  await after(() => exports[0]!.resolve(playbackOf('b')))
  expect([exports.length, shownVideo()]).toEqual([1, undefined])
  await press('Retry processing')
  // The files of the recording are gone, so another try could not help and no button is offered.
  await after(() => exports[1]!.reject(new Error('Cannot export playback: session.json is missing or invalid')))
  expect([screen.getByRole('alert').textContent, button('Retry processing')]).toEqual([expect.stringContaining('no longer on'), null])
  change({ serverVideoUrl: SERVER_COPY })
  // The size of 2 MB is that of the local file, and goes when the server's copy is played.
  expect([shownVideo().src, screen.queryByRole('alert'), screen.queryByText('2 MB')]).toEqual([SERVER_COPY, null, null])
})

it('falls back to the server’s copy, which takes a new address only when the old one has failed', async () => {
  const { change } = await show([ready('a')], { defaultExpanded: true, serverVideoUrl: SERVER_COPY })
  // The first failure is that of the local file, the second that of the server's copy; only then
  // is there nothing left to play.
  fireEvent.error(shownVideo())
  expect(shownVideo().src).toBe(SERVER_COPY)
  fireEvent.error(shownVideo())
  expect(screen.getByRole('alert').textContent).toBe('Playback could not load. Try reopening the meeting.')
  change({ serverVideoUrl: `${SERVER_COPY}?2` })
  // The address ending in 2 has not failed, so it stays in the player and this newer one is left
  // aside.
  change({ serverVideoUrl: `${SERVER_COPY}?3` })
  expect([shownVideo().src, screen.getByRole('status').textContent]).toEqual([`${SERVER_COPY}?2`, 'Saved to Kiroa'])
})
