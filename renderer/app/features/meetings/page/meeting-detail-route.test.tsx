/*
 * Opens the real meeting route in a router held in memory and checks which tab shows, what becomes
 * of words being typed, and where the user ends up. The page gets its data through a fake bridge
 * that reads `meeting`, `views` and `answers` at each request. A test changes one of these and
 * then refetches, or waits for the page to ask by itself. The stores, drafts and query cache are
 * shared by the tests in this file, so much of their state is cleared after each.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import type { Meeting, NoteView } from '#packages/openapi-client/operations/index.ts'
import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { setFeatureFlagValues } from '../../../base/feature-flags/feature-flag-values.ts'
import type { DesktopSession } from '../../../base/session/desktop-session.ts'
import { SessionProvider } from '../../../base/session/session-provider.tsx'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import * as patience from '../../../base/time/use-has-lasted.ts'
import { wait } from '../../../base/time/wait.ts'
import * as liveInsights from '../../live-insights/use-meeting-assist.ts'
import { DEFAULT_SUMMARY_TEMPLATE_ID } from '../../meeting-records/summary-view.ts'
import { evictAllLocalNoteDrafts } from '../../notes/drafts/draft-registry.ts'
import { createLocalNoteDraft } from '../../notes/drafts/open-draft.ts'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { useSummaryGenerationStore } from '../../recording/summaries/summary-generation-store.ts'
import { validateMeetingSearch } from '../meeting-search.ts'
import { forgetWhatIsTypedAhead, typeInto, typeIntoOpened } from '../../notes/editing/type-ahead.ts'
import { useMeetingTabPreferenceStore } from '../tabs/meeting-tab-preferences.ts'
import { pressForDraft } from './local-first/provision-draft.ts'
import { MeetingDetailRoute } from './meeting-detail-route.tsx'

// Vitest moves these mocks above the imports, so the route already gets them. The text names the
// view and the note, as in 'notes of a' or 'summary of a', which lets a test tell by text what is
// open. The paragraph can be edited and focused, as the tests on writing need.
vi.mock('../../notes/editing/collaborative-note-editor.tsx', () => ({
  CollaborativeNoteEditor: ({ noteId, viewId = 'notes' }: { noteId: string; viewId?: string }) => (
    <p contentEditable suppressContentEditableWarning tabIndex={0}>{`${viewId} of ${noteId}`}</p>
  )
}))
// Prints the draft's own document, so 'draft: my words' shows that the page still holds the draft
// in which the words were written.
vi.mock('../../notes/editing/local-first-note-editor.tsx', () => ({
  LocalFirstNoteEditor: ({ draft }: { draft: { doc: { getText(): { toJSON(): string } } } }) => (
    <p contentEditable suppressContentEditableWarning tabIndex={0}>
      draft: {draft.doc.getText().toJSON()}
    </p>
  )
}))

vi.mock('../header/speaker-names-extension-banner.tsx', () => ({ SpeakerNamesExtensionBanner: () => null }))

/**
 * Fixed dates far in the past and in the future keep the tests independent of the day they run on.
 */
const PAST = { starts_at: '2020-01-01T10:00:00Z', ended_at: '2020-01-01T11:00:00Z', is_recorded: true }
const UPCOMING = { starts_at: '2999-01-01T10:00:00Z' }
const NO_ANSWER = answer(0, {}, true)

/**
 * Spread into each record that the fake backend builds, at the time of the request. A new value
 * therefore reaches the page only with the next fetch.
 */
let meeting: Partial<Meeting>
let views: NoteView[]
let answers: Record<string, () => ApiFetchResponse | Promise<ApiFetchResponse>>
const noteDraft = { load: async () => null, save: vi.fn(), delete: vi.fn(), listUnsent: async () => [] }

beforeEach(() => {
  setFeatureFlagValues(new Map())
  meeting = PAST
  views = []
  noteDraft.save.mockResolvedValue({ success: true })
  answers = {
    'views/_list': () => answer(200, views),
    '/pre_meeting_prep': () => answer(404, { detail: 'Pre-meeting preparation not found' }),
    _create_adhoc: vi.fn(() => answer(200, { meeting_id: 'made' })),
    // Matches by ending like the other keys, so it answers a URL whose last part is 'start'.
    start: () => answer(200, { session_id: 's', status: 'RECORDING' })
  }
  async function apiFetch({ url, body = '{}' }: ApiFetchRequest) {
    // The first key that fits the end of the URL wins. Without one, `respond` is undefined and the
    // request gets the general answer below.
    const [, respond] = Object.entries(answers).find(([end]) => url.endsWith(end)) ?? []
    const { record_id: id } = JSON.parse(body) as { record_id?: string }
    // One id serves as the meeting's id, its title and the id of its note. Opening 'a' therefore
    // gives the heading 'a' and the text 'notes of a'. A request without a record id gets an empty
    // list.
    const record = { data: { id, title: id, ...meeting }, related_records: { dca__note__to__meeting: [{ data: { id } }] } }
    return respond?.() ?? answer(200, { list_data: id ? [record] : [] })
  }
  const recording = {
    getState: async () => ({ isRecording: false }),
    startRecording: async () => ({ success: true }),
    hearAhead: async () => ({ success: true }),
    meetingMade: async () => ({ success: true }),
    discard: async () => ({ success: true }),
    startLater: async () => ({ success: true, isWaiting: false })
  }
  const meetingMediaPoc = { setFeatureEnabled: async () => {}, isAvailable: async () => false }
  vi.stubGlobal('desktopBridge', { apiFetch, noteDraft, recording, meetingMediaPoc })
})
afterEach(() => {
  // Unmounts the pages first, so that none is left to react while the stores and the cache are
  // emptied.
  cleanup()
  evictAllLocalNoteDrafts()
  queryClient.clear()
  forgetWhatIsTypedAhead()
  useMeetingTabPreferenceStore.setState({ tabByIdentity: {} })
  useActiveRecordingStore.getState().reset()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * Builds a new router for each call, with the page and a bare '/events' route for leaving it. The
 * argument is put into the address as it is, so it may carry search parameters, as in
 * 'a?freshlyCreated=true'. The returned history tells where the user is.
 */
function open(meetingId: string) {
  const root = createRootRoute()
  const signedIn = createRoute({ getParentRoute: () => root, id: '_authenticated' })
  const getParentRoute = () => signedIn
  const page = createRoute({
    getParentRoute,
    path: '/meetings/$meetingId',
    validateSearch: validateMeetingSearch,
    component: MeetingDetailRoute
  })
  const history = createMemoryHistory({ initialEntries: [`/meetings/${meetingId}`] })
  const routeTree = root.addChildren([signedIn.addChildren([page, createRoute({ getParentRoute, path: '/events' })])])
  render(
    <QueryClientProvider client={queryClient}>
      <SessionProvider session={{ user: { id: 'ann' }, organization_id: 'acme' } as DesktopSession}>
        <main>
          <RouterProvider router={createRouter({ routeTree, history })} />
        </main>
      </SessionProvider>
    </QueryClientProvider>
  )
  return { history, go: (path: string) => act(async () => history.push(path)) }
}

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const refetchAll = () => act(() => queryClient.refetchQueries())

/**
 * Writes into the text that the mocked editor prints, presses for a recording, and returns the id
 * under which the draft's page opens. With the usual answers that page later moves to
 * '/meetings/made'.
 */
function newNote(): string {
  const draft = createLocalNoteDraft('acme', 'ann')
  draft.doc.getText().insert(0, 'my words')
  return pressForDraft(draft).meetingId
}

it('goes from the notes to the quick take and on to the summary when one is asked for', async () => {
  useMeetingTabPreferenceStore.getState().rememberTab('acme:ann', 'notes')
  open('a')
  await screen.findByText('notes of a')
  act(() => {
    useSummaryGenerationStore.getState().markRequested('a')
    // A quick take of another meeting arrives first, and the page has to go on showing its
    // progress.
    useRecordingStore.getState().setQuickIntel('other', null, 'Not ours')
  })
  await screen.findByText('Preparing summary…')
  act(() => useRecordingStore.getState().setQuickIntel('a', null, 'They want a pilot.'))
  await screen.findByText('They want a pilot.')

  views = [{ id: 'summary', template_id: DEFAULT_SUMMARY_TEMPLATE_ID, content: 'Text', current_history_id: '1' }]
  await refetchAll()
  await screen.findByText('summary of a')
  // Once the summary is there, the page must have withdrawn the request, or it would count as
  // still being prepared.
  expect(useSummaryGenerationStore.getState().requestedAtByMeetingId).toEqual({})
})

it('shows the tabs only once it is known whether live insights stand before them', async () => {
  // Undefined means not known yet, unlike null, which stands for no live insights.
  const assist = vi.spyOn(liveInsights, 'useMeetingAssist').mockReturnValue(undefined)
  const tabs = () => screen.queryAllByRole('button', { pressed: true }).length
  views = [{ id: 'summary', template_id: DEFAULT_SUMMARY_TEMPLATE_ID, content: 'Text', current_history_id: '1' }]
  open('a')
  await screen.findByText('summary of a')
  // Absence can't be waited for, so this gives the tabs half a second in which they could wrongly
  // appear.
  await act(() => wait(500))
  expect(tabs()).toBe(0)
  assist.mockReturnValue({ status: 'ready' } as ReturnType<typeof liveInsights.useMeetingAssist>)
  // Changing what the mock returns renders nothing by itself. The store's change does, and the
  // page then reads the new value.
  act(() => useMeetingTabPreferenceStore.getState().rememberTab('acme:ann', 'summary'))
  const names = within(await screen.findByRole('group', { name: 'Meeting content' })).getAllByRole('button')
  expect(names.map(({ textContent }) => textContent)).toEqual(['Notes', 'Live insights', 'Summary'])
})

it('shows the other tabs when live insights do not answer', async () => {
  vi.spyOn(liveInsights, 'useMeetingAssist').mockReturnValue(undefined)
  views = [{ id: 'summary', template_id: DEFAULT_SUMMARY_TEMPLATE_ID, content: 'Text', current_history_id: '1' }]
  open('a')
  // The page gives live insights some time before it goes on without them, which is longer than
  // the usual limit of a query.
  const tabs = within(await screen.findByRole('group', { name: 'Meeting content' }, { timeout: 10_000 })).getAllByRole('button')
  expect(tabs.map(({ textContent }) => textContent)).toEqual(['Summary', 'Notes'])
})

it('does not wait for the live insights of a meeting that is to come', async () => {
  vi.spyOn(liveInsights, 'useMeetingAssist').mockReturnValue(undefined)
  // Pretends that no wait has lasted long enough. The tabs can then appear only if the page
  // doesn't wait for live insights in the first place.
  vi.spyOn(patience, 'useHasLasted').mockReturnValue(false)
  meeting = UPCOMING
  answers['/pre_meeting_prep'] = () => answer(200, { status: 'COMPLETED', content: 'Ask for the budget.' })
  open('a')
  const tabs = within(await screen.findByRole('group', { name: 'Meeting content' })).getAllByRole('button')
  expect(tabs.map(({ textContent }) => textContent)).toEqual(['Notes', 'Meeting prep'])
})

/** Stops a recording while the backend still holds it open, and answers with how to read the tabs. */
async function stopRecording(): Promise<() => Promise<(string | null)[]>> {
  // No end and an active session: to the backend the recording is still going on, even after the
  // local store has ended it below. Callers must mock the live insights first, because their tab
  // is expected before the stop.
  meeting = { starts_at: PAST.starts_at, active_local_meeting_session_id: 's' }
  const recording = useRecordingStore.getState()
  recording.setRecordingStarted('w', Date.now(), 'a', 'calendar_event')
  open('a')
  const tabs = async () => {
    const switcher = await screen.findByRole('group', { name: 'Meeting content' })
    return within(switcher)
      .getAllByRole('button')
      .map(({ textContent }) => textContent)
  }
  expect(await tabs()).toEqual(['Notes', 'Live insights'])
  // `void` keeps the store's result from `act`, which treats a returned promise differently.
  act(() => void recording.setRecordingEnded())
  await refetchAll()
  return tabs
}

type Assist = ReturnType<typeof liveInsights.useMeetingAssist>

it('changes the tabs once after Stop, when the backend has ended the recording', async () => {
  const assist = vi.spyOn(liveInsights, 'useMeetingAssist').mockReturnValue({ status: 'ready', view: { isLive: true } } as Assist)
  const tabs = await stopRecording()
  // There are three steps to the end: the local stop, the backend's, and that of the live
  // insights. The tabs may change only after the last, so they are read after each.
  expect(await tabs()).toEqual(['Notes', 'Live insights'])
  // The live insights hear of the end on a way of their own.
  meeting = { starts_at: PAST.starts_at }
  await refetchAll()
  expect(await tabs()).toEqual(['Notes', 'Live insights'])
  assist.mockReturnValue(null)
  // As the mock's new value doesn't render anything, the refetch gives the page a reason to read
  // it.
  await refetchAll()
  await waitFor(async () => expect(await tabs()).toEqual(['Notes', 'Meeting prep']))
})

it('keeps the preparation from nobody when the recording goes on after Stop, as a colleague’s does', async () => {
  vi.spyOn(liveInsights, 'useMeetingAssist').mockReturnValue({ status: 'ready', view: { isLive: true } } as Assist)
  // Makes each wait count as over as soon as its condition holds, so the test needs no real time.
  // The preparation then joins the live insights, which are still running.
  vi.spyOn(patience, 'useHasLasted').mockImplementation((condition) => condition)
  const tabs = await stopRecording()
  expect(await tabs()).toEqual(['Notes', 'Live insights', 'Meeting prep'])
})

it('shows a new note’s summary coming also beside live insights', async () => {
  vi.spyOn(liveInsights, 'useMeetingAssist').mockReturnValue({ status: 'ready' } as ReturnType<typeof liveInsights.useMeetingAssist>)
  const { history } = open(newNote())
  await waitFor(() => expect(history.location.pathname).toBe('/meetings/made'))
  act(() => void useSummaryGenerationStore.getState().markRequested('made'))
  const progress = await screen.findByText('Preparing summary…')
  // The text might be present in a hidden panel, so the state of the panel around it is checked
  // too.
  expect(progress.closest('[data-state]')?.getAttribute('data-state')).toBe('active')
  act(() => useSummaryGenerationStore.getState().clearRequested('made'))
})

// The routes are functions because this table is evaluated before any test runs, whereas `newNote`
// needs the bridge that `beforeEach` sets up.
it.each([
  ['a meeting from the backend', () => 'a', 'a', 'notes of a'],
  ['a note that began here', newNote, 'made', 'draft: my words']
])('leaves the notes of %s under the hands of who writes in them', async (_, route, meetingId, text) => {
  useMeetingTabPreferenceStore.getState().rememberTab('acme:ann', 'summary')
  const { history } = open(route())
  const note = await screen.findByText(text)
  await waitFor(() => expect(history.location.pathname).toBe(`/meetings/${meetingId}`))
  note.focus()
  // Focus alone doesn't tell the page that someone is writing, so an input event follows it.
  fireEvent.input(note)
  const shown = () => screen.getByText(text).closest('[data-state]')?.getAttribute('data-state')
  act(() => void useSummaryGenerationStore.getState().markRequested(meetingId))
  expect(shown()).toBe('active')
  views = [{ id: 'summary', template_id: DEFAULT_SUMMARY_TEMPLATE_ID, content: 'Text', current_history_id: '1' }]
  await refetchAll()
  await screen.findByRole('button', { name: 'Summary' })
  // The element found before the summary came must still be in the document. A new editor with the
  // same text would pass the first check but would have taken the cursor away from the writer.
  expect([shown(), note.isConnected]).toEqual(['active', true])
})

it.each([
  ['a meeting from the backend', () => 'a', 'a', 'notes of a'],
  ['a note that began here', newNote, 'made', 'draft: my words']
])('shows the notes of %s to whoever writes on from another tab, also while a summary is awaited', async (_, route, meetingId, text) => {
  useMeetingTabPreferenceStore.getState().rememberTab('acme:ann', 'summary')
  views = [{ id: 'summary', template_id: DEFAULT_SUMMARY_TEMPLATE_ID, content: 'Text', current_history_id: '1' }]
  open(route())
  await screen.findByText(`summary of ${meetingId}`)
  // The notes may not be rendered at all while another tab is open, and that counts as not shown.
  const areNotesShown = () => screen.queryByText(text)?.closest('[data-state]')?.getAttribute('data-state') === 'active'
  expect(areNotesShown()).toBe(false)
  act(() => void useSummaryGenerationStore.getState().markRequested(meetingId))
  // The clean-up after each test doesn't touch this store, so the mark is removed here, also when
  // an assertion fails.
  onTestFinished(() => useSummaryGenerationStore.getState().clearRequested(meetingId))
  act(() => typeInto(meetingId))
  await waitFor(() => expect(areNotesShown()).toBe(true))
})

it('keeps an open note through an outage, but not once the meeting is gone', async () => {
  open('a')
  const note = await screen.findByText('notes of a')
  // No answer and a 503 both say nothing about the meeting itself, so the note stays. The 404
  // further down does, and takes it away.
  for (const failure of [NO_ANSWER, answer(503, {})]) {
    answers['meetings/_list'] = () => failure
    await refetchAll()
    // The cache tells its readers in a task of its own.
    await act(() => wait(0))
    expect(note.isConnected).toBe(true)
  }
  answers['meetings/_list'] = () => answer(404, {})
  await refetchAll()
  await screen.findByText('Meeting not found')
})

it.each([403, 404, 410])('leads back home from a meeting that the backend refuses with %d', async (status) => {
  answers['meetings/_list'] = () => answer(status, {})
  const { history } = open('a')
  await screen.findByText('Meeting not found')
  await press('Back to home')
  await waitFor(() => expect(history.location.pathname).toBe('/events'))
})

it('keeps what was typed for a meeting in sight when the backend then refuses it', async () => {
  // Typed before the page opens, so the words exist before the backend has had its say.
  typeInto('a')
  const field = document.activeElement as HTMLTextAreaElement
  field.value = 'They plan'
  answers['meetings/_list'] = () => answer(403, {})
  open('a')
  await screen.findByText('Meeting not found')
  // Compares the element itself and not just its text: the field has to be moved into the page
  // without losing its words or the focus.
  expect([screen.getByRole('main').contains(field), field.value, document.activeElement]).toEqual([true, 'They plan', field])
})

it('shows what is typed for a meeting that cannot be loaded yet, under the hands of its writer, and loads it by itself', async () => {
  typeInto('a')
  const field = document.activeElement as HTMLTextAreaElement
  field.value = 'They plan'
  let fail!: () => void
  // Held back until `fail` is called, so that the loading state can be looked at first. Later
  // requests get the same settled promise, and so a 500, until the entry is deleted.
  const failure = new Promise<ApiFetchResponse>((resolve) => (fail = () => resolve(answer(500, {}))))
  answers['meetings/_list'] = () => failure
  open('a')
  await screen.findByText('Loading meeting')
  const isInPlace = () => [screen.getByRole('main').contains(field), document.activeElement === field]
  expect(isInPlace()).toEqual([true, true])
  fail()
  await screen.findByText('Unable to load this meeting')
  expect(isInPlace()).toEqual([true, true])
  delete answers['meetings/_list']
  // Nothing is pressed or refetched here. The page has to try again by itself, within five
  // seconds.
  await screen.findByText('notes of a', {}, { timeout: 5000 })
  expect(isInPlace()).toEqual([true, true])
})

it('leads to the notes whoever types before it is known which tab shows, and leaves a summary that is seen', async () => {
  useMeetingTabPreferenceStore.getState().rememberTab('acme:ann', 'summary')
  views = [{ id: 'summary', template_id: DEFAULT_SUMMARY_TEMPLATE_ID, content: 'Text', current_history_id: '1' }]
  typeIntoOpened('a')
  open('a')
  await screen.findByText('summary of a')
  await userEvent.keyboard('x')
  // The summary was already in sight when the key was pressed, so the key must open neither a
  // field nor the notes.
  expect([document.activeElement, screen.queryByText('notes of a')]).toEqual([document.body, null])

  let answerLate!: () => void
  // The remembered tab and the summary would both lead to the summary. Holding back the views
  // leaves that undecided while 'Prices' is typed, and the typing then decides for the notes.
  const late = new Promise<ApiFetchResponse>((resolve) => (answerLate = () => resolve(answer(200, views))))
  answers['views/_list'] = () => late
  typeIntoOpened('b')
  open('b')
  await screen.findByText('Loading meeting notes')
  await userEvent.keyboard('Prices')
  answerLate()
  await screen.findByText('notes of b')
  expect(document.activeElement).toMatchObject({ value: 'Prices' })
})

it('leaves whoever writes for a new meeting with their words, also when the backend is slow to list it', async () => {
  // The fake clock also moves along with real time, without which the queries that wait for a text
  // would stand still.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  typeInto('a')
  const field = document.activeElement as HTMLTextAreaElement
  answers['meetings/_list'] = () => answer(404, {})
  // The search parameter marks the meeting as just made, so a 404 leads to 'Preparing your
  // meeting' and not to 'Meeting not found'.
  open('a?freshlyCreated=true')
  await screen.findByText('Loading meeting')
  await act(() => vi.advanceTimersByTimeAsync(6000))
  screen.getByText('Preparing your meeting')
  const isInPlace = () => [screen.getByRole('main').contains(field), document.activeElement === field]
  expect(isInPlace()).toEqual([true, true])

  // Its note may take longer still.
  answers['meetings/_list'] = () => answer(200, { list_data: [{ data: { id: 'a', ...PAST } }] })
  await refetchAll()
  await screen.findByText('Meeting notes aren’t available yet.')
  expect(isInPlace()).toEqual([true, true])
})

it('does not show one meeting’s preparation as running on the next', async () => {
  meeting = UPCOMING
  // Never settles, so the preparation of 'a' is still running when the page goes back to 'b'.
  answers._generate_pre_meeting_prep = () => new Promise(() => {})
  const { go } = open('b')
  // Opens the tab on 'b' beforehand, so that its preparation is in sight on return. Both meetings
  // use the same route, where state kept without regard to the id would carry over.
  await press('Meeting prep')
  await go('/meetings/a')
  await screen.findByRole('heading', { name: 'a' })
  await press('Generate prep')
  await screen.findByText('Generating meeting prep…')
  await go('/meetings/b')
  await screen.findByText('Get ready for the meeting')
  expect(screen.queryByText('Generating meeting prep…')).toBeNull()
})

it('leaves a user who has gone elsewhere there, and hands over on the way back, though the device refuses the draft', async () => {
  let created!: (response: ApiFetchResponse) => void
  answers._create_adhoc = () => new Promise((resolve) => (created = resolve))
  // The hand-over waits for this save, but a refusal must not hold it back.
  noteDraft.save.mockResolvedValue({ success: false, error: 'Disk full' })
  const { history, go } = open(newNote())
  await screen.findByText('draft: my words')
  await go('/events')
  created(answer(200, { meeting_id: 'made' }))
  // The run belongs to the draft and not to the page, so the recording starts although the user is
  // on '/events'. Once it has, the unchanged address shows that the hand-over left them there.
  await waitFor(() => expect(useActiveRecordingStore.getState().status).toBe('recording'))
  expect(history.location.pathname).toBe('/events')

  // Back at the draft's address, the hand-over finds the meeting already made and goes on to it.
  act(() => history.back())
  await waitFor(() => expect(history.location.pathname).toBe('/meetings/made'))
})

it('after a lost answer goes on in a new note only when asked', async () => {
  // The first creation gets no answer, and later ones succeed as usual. The backend may have made
  // a meeting all the same, so a repeat without asking could make a second one.
  const create = vi.mocked(answers._create_adhoc!).mockReturnValueOnce(NO_ANSWER)
  const { history } = open(newNote())
  await screen.findByText(/Nothing is being recorded/)
  expect(create).toHaveBeenCalledTimes(1)
  await press('Start meeting')
  await waitFor(() => expect(history.location.pathname).toBe('/meetings/made'))
  await screen.findByText('draft: my words')
})

it('says that a new note waits for the backend, for as long as it does', async () => {
  let created!: (response: ApiFetchResponse) => void
  answers._create_adhoc = () => new Promise((resolve) => (created = resolve))
  const meetingId = newNote()
  open(meetingId)
  await screen.findByText('draft: my words')
  // The interruption is filed under the draft's own id, as there is no meeting yet.
  act(() => useRecordingStore.getState().setInterruptions([{ meetingId, waitsFor: 'connection', recorded: 'nothing' }]))
  await screen.findByText(/The recording has no connection yet/, {}, { timeout: 10_000 })
  created(answer(200, { meeting_id: 'made' }))
  // As soon as the draft has its meeting, its provisioning reports no interruption, though the
  // store still holds the entry.
  await waitFor(() => expect(screen.queryByText(/The recording has no connection yet/)).toBeNull())
})
