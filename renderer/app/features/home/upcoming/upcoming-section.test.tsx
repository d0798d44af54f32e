/*
 * Runs the whole section against faked server replies and a faked desktop bridge, from the list
 * request to the clicks on a row. `show` renders the section and returns a reader for the requests
 * that were sent. The tests cover who is offered a start or a bot, how meetings are made for
 * events that lack one, and what stays on screen when loading fails.
 */
import { screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { beforeEach, expect, it, vi } from 'vitest'
import type { CalendarEvent } from '#packages/openapi-client/operations/index.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { UpcomingSection } from './upcoming-section.tsx'

/**
 * Has to be hoisted, because `vi.mock` is moved above the other statements and its factory refers
 * to this function.
 */
const navigate = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => navigate }))
// Turns every flag on, whichever one is asked for.
vi.mock('../../../base/feature-flags/use-feature-flag.ts', () => ({ useFeatureFlag: () => true }))
const noteDraft = { load: async () => null, save: vi.fn(async () => ({ success: true })), delete: vi.fn() }
beforeEach(() => {
  navigate.mockClear()
  // Only `Date` is faked. Timers stay real, as `waitFor` and the `find` queries need them to go on
  // polling.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-21T10:00') })
  // Vitest runs a function returned from `beforeEach` as the cleanup after each test.
  return () => vi.useRealTimers()
})

const button = (name: string | RegExp) => screen.findByRole<HTMLButtonElement>('button', { name })

/**
 * Ends at 12:00 unless told otherwise. `fields` comes last, so a `meeting_id` of null there
 * replaces the default and yields an event without a meeting.
 */
function event(title: string, start: string, fields: Partial<CalendarEvent> = {}) {
  const [starts_at, ends_at] = [start, '12:00'].map((time) => new Date(`2026-12-21T${time}`).toISOString())
  return { data: { id: title, title, meeting_id: `of-${title}`, starts_at, ends_at, ...fields } }
}

/**
 * `replies` is spread after the default list reply, so a test can replace that one too.
 */
function show(events: object[], { microphone = 'granted', replies = {} } = {}) {
  const sent = fakeReplies(
    { _list_events_v2: () => answer(200, { list_data: events }), ...replies },
    {
      settings: { getPermissionsStatus: async () => ({ microphone }) },
      preferences: { getNotificationPreferences: async () => ({ preferBotRecording: true }) },
      noteDraft
    }
  )
  renderSignedIn(<UpcomingSection mountedAt={0} prompts={null} />)
  return sent
}

it('offers to start a meeting from ten minutes before, and the bot where there is a link', async () => {
  show([
    event('Linked', '09:30', { conferencing_details: { url: ' ', join_url: 'https://call.test/1' } }),
    event('Soon', '10:10:59'),
    event('Later', '10:11'),
    event('Bare', '10:00', { meeting_id: null })
  ])
  await button('Choose recording mode')
  const controls = screen.getAllByRole('listitem').map((row) =>
    within(row)
      .getAllByRole('button')
      .map((one) => one.getAttribute('aria-label') ?? one.textContent)
  )
  // Linked and Bare are running at 10:00 and come first. Soon starts in 10 minutes and 59 seconds
  // and still counts as ten, while Later, at eleven, gets the privacy menu. Bare has no meeting
  // and so only its row button.
  expect(controls).toEqual([
    ['LinkedNow·9:30 AM – 12 PM', 'Start now', 'Choose recording mode'],
    ['BareNow·10 AM – 12 PM'],
    ['Soon10:10 AM – 12 PM', 'Start now'],
    ['Later10:11 AM – 12 PM', 'Team accessible. Change meeting access']
  ])
  // The blank `url` is passed over for `join_url`, whose host belongs to no known provider, hence
  // the general name. The other events have no such icon, or `getByRole` would throw.
  expect(screen.getByRole('img').title).toBe('Video call')
})

it('sends the bot without a microphone too, and again from the notice of a failure', async () => {
  // The first request fails and later ones succeed, so the retry from the notice is what gets
  // through.
  const bots = vi.fn().mockReturnValueOnce(answer(500, {})).mockReturnValue(answer(200, {}))
  const call = event('Call', '10:00', { conferencing_details: { url: 'https://zoom.us/j/1' } })
  const sent = show([call], { microphone: 'denied', replies: { bots } })
  await userEvent.click(await button('Choose recording mode'))
  await userEvent.click(screen.getByRole('menuitem', { name: 'Record with bot' }))
  await screen.findByText('Couldn’t request the notetaker')
  await userEvent.click(await button('Retry'))
  await screen.findByText('Notetaker requested')
  const request = { meeting_id: 'of-Call', is_verbal_consent_granted: true, starts_at: call.data.starts_at }
  expect(sent('bots')).toEqual([request, request])
  // The denied microphone blocks recording on the device, yet the bot was sent, and without
  // leaving the page.
  expect((await button('Start now')).disabled).toBe(true)
  expect(navigate).not.toHaveBeenCalled()
})

it('makes the meeting of an event once, however often it is clicked', async () => {
  const create = vi
    .fn()
    .mockReturnValueOnce(answer(500, {}))
    .mockReturnValue(answer(200, { meeting_id: 'made' }))
  show([event('Bare', '11:00', { meeting_id: null })], { replies: { _create_meeting_from_event: create } })
  await userEvent.click(await button(/Bare/))
  await screen.findByText('Failed to open meeting')
  // Three quick clicks share one request. With the failed one before, that makes the two calls
  // expected below, and the later click on the finished meeting adds none.
  await userEvent.tripleClick(await button(/Bare/))
  await waitFor(() => expect(navigate).toHaveBeenCalled())
  await userEvent.click(await button(/Bare/))
  expect(create).toHaveBeenCalledTimes(2)
  const search = { tab: 'meeting-prep', freshlyCreated: true }
  expect(navigate).toHaveBeenLastCalledWith({ to: '/meetings/$meetingId', params: { meetingId: 'made' }, search })
})

it('opens the event that was clicked last, also when another one’s meeting is made first or fails', async () => {
  // Collects the resolvers in the order of the requests, so that the test settles each one when it
  // likes.
  const answers: ((response: ReturnType<typeof answer>) => void)[] = []
  const create = () => new Promise<ReturnType<typeof answer>>((reply) => answers.push(reply))
  const events = ['First', 'Second', 'Third'].map((title) => event(title, '11:00', { meeting_id: null }))
  show(events, { replies: { _create_meeting_from_event: create } })
  for (const name of [/First/, /Second/, /Third/]) await userEvent.click(await button(name))
  // The word is typed in two halves around the replies for First and Second. Neither a late
  // success nor a failure of an event that was left may take the focus or the text.
  await userEvent.keyboard('Pri')
  answers[0]!(answer(200, { meeting_id: 'first' }))
  answers[1]!(answer(500, {}))
  await screen.findByText('Failed to open meeting')
  await userEvent.keyboard('ces')
  expect(navigate).not.toHaveBeenCalled()
  expect(document.activeElement).toMatchObject({ value: 'Prices' })
  answers[2]!(answer(200, { meeting_id: 'third' }))
  await waitFor(() => expect(navigate).toHaveBeenCalled())
  expect(navigate.mock.lastCall).toMatchObject([{ params: { meetingId: 'third' } }])
})

it('opens the event to which the user has come back, and makes its meeting once', async () => {
  const answers: ((response: ReturnType<typeof answer>) => void)[] = []
  const create = () => new Promise<ReturnType<typeof answer>>((reply) => answers.push(reply))
  const events = ['First', 'Second'].map((title) => event(title, '11:00', { meeting_id: null }))
  show(events, { replies: { _create_meeting_from_event: create } })
  for (const name of [/First/, /Second/, /First/]) await userEvent.click(await button(name))
  // The second click on First joins its pending request instead of sending a third.
  expect(answers).toHaveLength(2)
  answers[1]!(answer(200, { meeting_id: 'second' }))
  answers[0]!(answer(200, { meeting_id: 'first' }))
  await waitFor(() => expect(navigate).toHaveBeenCalled())
  // Second is answered earlier but was left, so the one navigation goes to First.
  expect(navigate.mock.calls).toMatchObject([[{ params: { meetingId: 'first' } }]])
})

it('has the device keep what is typed for an event while its meeting is made', async () => {
  // The reply never comes, so the draft has to be saved while there is no meeting yet. It is
  // stored under the id of the event.
  show([event('Bare', '11:00', { meeting_id: null })], { replies: { _create_meeting_from_event: () => new Promise(() => {}) } })
  await userEvent.click(await button(/Bare/))
  await userEvent.keyboard('Prices')
  await waitFor(() => expect(noteDraft.save.mock.lastCall).toMatchObject([{ ownerId: 'ann', noteId: 'Bare' }]))
})

it('tells of a failure in place of the list, or above what it has', async () => {
  const list = vi.fn(() => answer(500, {}))
  show([], { replies: { _list_events_v2: list } })
  await screen.findByText('Failed to load events')
  // After the initial error, the retry gets one event and each later request fails as if offline.
  list.mockReturnValueOnce(answer(200, { list_data: [event('Call', '11:00')] })).mockReturnValue(answer(0, '', true))
  await userEvent.click(await button('Retry'))
  await button(/Call/)
  // The button is disabled while lists are loading, and a click at that time would do nothing.
  await waitFor(async () => expect((await button('Refresh meetings')).disabled).toBe(false))
  await userEvent.click(await button('Refresh meetings'))
  await screen.findByText('You appear to be offline')
  await button(/Call/)
})
