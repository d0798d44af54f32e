/*
 * Draws the past section as a signed-in user gets it, against faked backend replies, and checks
 * the rows, day headings, times and marks that come out. A test first sets the stores, storage or
 * clock it needs, then calls show, which puts the replies in place before it renders, since the
 * section asks for its meetings as it mounts. The helpers meeting and page build those replies,
 * and titles reads the drawn rows back in document order. As nothing here has a layout, the sizes
 * and the observer that the list relies on are faked before each test.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { useOwnRecordingsStore } from '../../recording/state/own-recordings-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { PastMeetingsSection } from './past-meetings-section.tsx'

/**
 * The router mock is lifted above the imports, so the function it hands out is created with
 * vi.hoisted. It is async because the list passes the result of navigate on as a promise.
 */
const navigate = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => navigate }))

/** The end of the list is always in view. */
class Watcher {
  constructor(report: (entries: object[]) => void) {
    // Reports in a microtask, so the callback runs after observe has returned, as with a real
    // observer. Each new observation reports again, which is how further pages load here without
    // scrolling.
    this.observe = () => queueMicrotask(() => report([{ isIntersecting: true }]))
  }
  observe: () => void
  disconnect() {}
}

beforeEach(() => {
  vi.stubGlobal('IntersectionObserver', Watcher)
  // Without a layout there would be room for no row.
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(300)
  // The virtualizer takes this as the height of the view. It is one day with a single row: 20 px
  // of heading and 52 px of row.
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(72)
  localStorage.clear()
})

/**
 * The id doubles as the title, so a test can name a row by either. Ten o'clock local time keeps
 * the meeting on the given day in whatever time zone the tests run.
 */
const meeting = (id: string, day: number) => ({ data: { id, title: id, starts_at: new Date(2020, 0, day, 10).toISOString() } })
const page = (page_index: number, has_more: boolean, ...meetings: object[]) =>
  answer(200, { list_data: meetings.map((primary_meeting) => ({ primary_meeting })), cursor: { page_index, has_more } })
const titles = () => [...document.querySelectorAll('li [id$=-title]')].map(({ textContent }) => textContent)

/**
 * The wrapper needs its overflow style: the list looks upwards for the nearest scrolling ancestor
 * and takes its view from that. The returned function gives the requests sent to an endpoint.
 */
function show(replies: Parameters<typeof fakeReplies>[0], drafts: object[] = []) {
  const sent = fakeReplies(replies, { noteDraft: { listUnsent: async () => drafts } })
  renderSignedIn(
    <div data-testid="page" style={{ overflowY: 'auto' }}>
      <PastMeetingsSection stableRenderMarkStartedAt={0} />
    </div>
  )
  return sent
}

// Page 1 arrives, page 2 fails, and page 3 would be the last.
it('does not ask again by itself for a page that failed, and goes on after a retry', async () => {
  let isDown = true
  const sent = show({
    _list_grouped: ({ cursor: { page_index: index } }) =>
      isDown && index === 2 ? answer(500, {}) : page(index, index < 3, meeting(`Call ${index}`, 9 - index))
  })
  await screen.findByText('Couldn’t refresh meetings. Showing saved meetings.')
  // Leaves time for an unwanted third request to go out. Without the wait, the count of two would
  // hold even if the list kept asking.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(sent('_list_grouped')).toHaveLength(2)
  isDown = false
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await waitFor(() => expect(titles()).toEqual(['Call 1', 'Call 2', 'Call 3']))
})

// "Both" comes from the two sources and must show once. "Running" is dated the 8th, so if it were
// let through, the first heading would be Jan 8 instead of Jan 7.
it('lists unfinished recordings in their place, but not the one that is running', async () => {
  useRecordingStore.setState({ meetingId: 'Running' })
  show({
    _list_grouped: () => page(1, false, meeting('New', 7), meeting('Both', 5), meeting('Old', 3)),
    active_meetings_from_local_sessions: () =>
      answer(200, { list_data: [meeting('Running', 8), meeting('Cut off', 4), meeting('Both', 5)] })
  })
  await waitFor(() => expect(titles()).toEqual(['New', 'Both', 'Cut off', 'Old']))
  expect(screen.getAllByRole('heading', { level: 3 })[0]!.textContent).toBe('Jan 7, 2020')
})

// Each of the other three misses one condition: "Running" is being recorded now, "Stopped" has
// been ended, and the last belongs to another user.
it('marks the meetings whose recording broke off here, but neither a colleague’s nor the one that is running', async () => {
  const { noteStart, noteEnd } = useOwnRecordingsStore.getState()
  for (const id of ['Running', 'Stopped', 'Cut off']) noteStart('ann', id)
  noteStart('bo', 'Bo’s')
  noteEnd('Stopped')
  useRecordingStore.setState({ meetingId: 'Running' })
  show({ _list_grouped: () => page(1, false, ...['Running', 'Stopped', 'Cut off', 'Bo’s'].map((id) => meeting(id, 5))) })
  const marks = await screen.findAllByText('Interrupted — review')
  expect(marks.map((mark) => mark.closest('li')!.querySelector('[id$=-title]')!.textContent)).toEqual(['Cut off'])
})

// The drafts stand outside the choice between skeleton, error and list, so the row shows beside
// the offline message. The id that is opened has something before the draft's own id, hence the
// loose match.
it('leads back to a note that only this device has, offline too', async () => {
  show({ _list_grouped: () => answer(0, '', true) }, [{ draftId: 'd1', title: 'Thoughts', createdAt: 1, yjsStateBase64: 'AAA=' }])
  await screen.findByText("You're offline")
  await screen.findByText('On this device only', {}, { timeout: 30_000 })
  await userEvent.click(screen.getByRole('button', { name: /Thoughts/ }))
  expect(navigate).toHaveBeenCalledWith({ to: '/meetings/$meetingId', params: { meetingId: expect.stringMatching(/.d1$/) } })
})

// The stored value starts as bare text, and the list still begins with the user's own meetings.
// After the choice it is stored as JSON, with quotes. The reply tells the two scopes apart by
// whether the request names the user.
it('lists the user’s own meetings until they choose all, and remembers that', async () => {
  localStorage.setItem('meeting-view-preference', 'all')
  show({ _list_grouped: (body) => (JSON.stringify(body).includes('"ann"') ? page(1, false) : page(1, false, meeting('Tom’s', 1))) })
  await screen.findByText('No recorded meetings')
  await userEvent.click(screen.getByRole('button', { name: 'Meeting scope: My meetings' }))
  await userEvent.click(screen.getByRole('menuitemradio', { name: 'All meetings' }))
  await screen.findByText('Tom’s')
  expect(localStorage.getItem('meeting-view-preference')).toBe('"all"')
})

it('draws the meetings near view, and of the others the one with the focus', async () => {
  // Days past the end of January roll over, so "Call 0" falls on March 30 and each later call one
  // day earlier. That gives 90 days with one row each.
  show({ _list_grouped: () => page(1, false, ...Array.from({ length: 90 }, (_, index) => meeting(`Call ${index}`, 90 - index))) })
  await waitFor(() => expect(titles()).toContain('Call 0'))
  expect(titles()).not.toContain('Call 30')
  act(() => screen.getByTestId('meeting-row-open-Call 1').focus())
  const scroller = screen.getByTestId('page')
  // A day takes 72 px and a gap of 16, so 88 in all, and 4000 / 88 lands in day 45. Ten days are
  // drawn beyond the view, so the rows resume at "Call 35", after the focused "Call 1".
  scroller.scrollTop = 4000
  fireEvent.scroll(scroller)
  await waitFor(() => expect(titles()).toContain('Call 45'))
  expect(titles().slice(0, 2)).toEqual(['Call 1', expect.stringMatching(/^Call 3/)])
})

// Each entry is title, planned start, real start. Sorting goes by the real start, or by the
// planned one where there is none: 15, 14, 13 and 1 o'clock, all on the 5th. The last still gets
// the heading of the 4th.
it('has each meeting where and when it really began, and one that began after midnight under the day before', async () => {
  const at = (day: number, hour: number) => new Date(2020, 0, day, hour).toISOString()
  const meetings = [
    ['A day early', at(6, 9), at(5, 14)],
    ['On time', at(5, 15), at(5, 15)],
    ['Not recorded here', at(5, 13), null],
    ['After midnight', at(4, 23), at(5, 1)]
  ].map(([title, starts_at, started_at]) => ({ data: { id: title, title, starts_at, started_at } }))
  show({ _list_grouped: () => page(1, false, ...meetings) })
  await waitFor(() => expect(titles()).toEqual(['On time', 'A day early', 'Not recorded here', 'After midnight']))
  expect(screen.getAllByText(/^\d+:00 [AP]M$/).map(({ textContent }) => textContent)).toEqual(['3:00 PM', '2:00 PM', '1:00 PM', '1:00 AM'])
  expect(screen.getAllByRole('heading', { level: 3 }).map(({ textContent }) => textContent)).toEqual(['Jan 5, 2020', 'Jan 4, 2020'])
})

it('follows the computer to another time zone', async () => {
  // Registered before anything is changed, so clock and time zone are put back even if an
  // expectation fails.
  onTestFinished(() => void vi.useRealTimers().unstubAllEnvs())
  vi.stubEnv('TZ', 'Europe/Berlin')
  // Only intervals are faked, so promises and timeouts behind the replies run as usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  show({ _list_grouped: () => page(1, false, { data: { id: 'Call', title: 'Call', starts_at: '2020-01-05T20:00:00Z' } }) })
  const seen = () => [screen.getByRole('heading', { level: 3 }).textContent, screen.getByText(/[AP]M$/).textContent]
  await waitFor(() => expect(seen()).toEqual(['Jan 5, 2020', '9:00 PM']))
  vi.stubEnv('TZ', 'Asia/Tokyo')
  // 20:00 UTC is 9 PM in Berlin and 5 AM the next day in Tokyo. The tick makes the list render
  // again, and with the new zone the days are grouped anew.
  act(() => void vi.advanceTimersByTime(30_000))
  expect(seen()).toEqual(['Jan 6, 2020', '5:00 AM'])
})
