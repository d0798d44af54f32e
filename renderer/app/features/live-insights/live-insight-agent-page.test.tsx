/*
 * Runs the live insights page and its host hook against a fake desktop bridge and fake timers. A
 * test sets what the bridge replies to view, actions and capture, renders through show, and moves
 * time on with pass; the bridge notes each request in calls, so a test can also prove that nothing
 * was sent. Replies are looked up when a request arrives, so changing one affects the next request
 * only. The hooks keep state in stores and the query cache outside React, which is why it is
 * cleared after each test.
 */
import { act, fireEvent, screen, within } from '@testing-library/react'
import { Profiler } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AgentViewEnvelope } from '#packages/live-insights/index.ts'
import { anAgent, anItem, aSlot, aView } from '#packages/live-insights/test-support/views.ts'
import { queryClient } from '#packages/openapi-client/index.ts'
import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { setFeatureFlagValues } from '../../base/feature-flags/feature-flag-values.ts'
import { answer } from '../../base/testing/fake-desktop-bridge.ts'
import { renderSignedIn } from '../../base/testing/signed-in-page.tsx'
import { useActiveRecordingStore } from '../recording/state/active-recording-store.ts'
import { useRecordingStore } from '../recording/state/recording-store.ts'
import { clearLiveInsightsState } from './clear-live-insights-state.ts'
import { LiveInsightAgentPage } from './live-insight-agent-page.tsx'
import { useLiveInsightsHost } from './use-live-insights-host.ts'
import { useMeetingAssist } from './use-meeting-assist.ts'

type Reply = () => ApiFetchResponse | Promise<ApiFetchResponse>
/** The main process gives a request up after half a minute. */
const hang: Reply = () => new Promise((resolve) => setTimeout(resolve, 30_000, answer(0, {}, true)))
let replies: Record<'view' | 'actions' | 'capture', Reply>
let calls: string[]
const stopExpiredSession = vi.fn(async () => ({ success: true }))
const capture = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  calls = []
  replies = { view: hang, actions: hang, capture: () => answer(204, '') }
  async function apiFetch({ url }: ApiFetchRequest) {
    // Takes the last word of the path, without a query string, as the key: a URL that ends in
    // view?x=1 gives view. An operation other than the three in replies would be noted in calls
    // and then throw.
    const operation = url.match(/(\w+)(\?.*)?$/)![1] as keyof typeof replies
    calls.push(operation)
    return await replies[operation]()
  }
  vi.stubGlobal('desktopBridge', { apiFetch, recording: { stopExpiredSession } })
  window.__kiroaAnalyticsSink = { capture }
  switchOn()
})

afterEach(() => {
  // This also ends the following of a meeting, and runs while the timers are still the fake ones.
  clearLiveInsightsState(queryClient)
  useRecordingStore.setState(useRecordingStore.getInitialState())
  vi.useRealTimers()
})

function switchOn(): void {
  setFeatureFlagValues(new Map([[FeatureFlag.LIVE_MEETING_WORKSPACE, { isEnabled: true, payload: undefined }]]))
}

function Meeting() {
  const model = useMeetingAssist('m1')
  // Renders nothing for null as well as for undefined, so an empty container means that no
  // insights are offered.
  return model && <LiveInsightAgentPage model={model} />
}

function Host() {
  useLiveInsightsHost()
  return null
}

/** Lets the code arrive that is loaded on demand, then the time pass. */
async function pass(ms = 0): Promise<void> {
  // Each round waits for pending imports before it moves the clock, because timers may be set only
  // by code that has just loaded. The last round of 1 ms does the same for imports begun during
  // the long step, so pass(4000) advances 4001 ms in all.
  for (const step of [0, 0, ms, 1]) await act(() => vi.dynamicImportSettled().then(() => vi.advanceTimersByTimeAsync(step)))
}

const serve = (view: AgentViewEnvelope) => (replies.view = () => answer(200, view))
/**
 * One feed agent with a single slot, enough for tests that are about items rather than about the
 * layout.
 */
const feedOf = (version: number, analysis: string, ...items: ReturnType<typeof anItem>[]) =>
  aView(version, analysis, [anAgent('feed', [aSlot('Question', items, { has_states: false })])])
const buttonOf = (id: string, name: string) => within(screen.getByRole('article', { name: `About ${id}` })).getByRole('button', { name })
/**
 * The item as it stands after a review: version 2, with reopening as its one action.
 */
const resolved = (id: string) => anItem(id, { review_status: 'resolved', actions: ['reopen'], version: 2 })
const resolvedCount = () => screen.queryAllByText('Marked resolved').length

async function show(view: AgentViewEnvelope, page = <Meeting />) {
  // The reply has to be in place before the render, or the first read would meet the hanging
  // default and take 30 seconds.
  serve(view)
  const shown = renderSignedIn(page)
  await pass()
  return shown
}

it('does nothing while the flag is off; then it reports the capture, and stops a recording whose session has ended', async () => {
  setFeatureFlagValues(undefined)
  useRecordingStore.setState({ status: 'synced', meetingId: 'm1', sessionId: 's1' })
  const { container } = await show(
    aView(1),
    <>
      <Host />
      <Meeting />
    </>
  )
  // A minute would be time for many reads, so an empty list shows that neither the host nor the
  // page asks while the flag is off.
  await pass(60_000)
  expect([calls, container.textContent]).toEqual([[], ''])

  // The hanging read keeps the page in its loading state, and the 409 tells the host that the
  // session is over.
  replies.view = hang
  replies.capture = () => answer(409, {})
  act(switchOn)
  await pass()
  screen.getByText('Getting the live view ready…')
  // Sorted because the order of the two requests doesn't matter. There is one view request
  // although both the host and the page follow m1: they share the read.
  expect([calls.toSorted(), stopExpiredSession.mock.calls]).toEqual([['capture', 'view'], [['s1']]])

  // The read that hangs is given up.
  serve(feedOf(1, 'running', anItem('a')))
  // 36 seconds outlast the 30 that the hanging read takes, and leave time for the next read to
  // fetch the served view.
  await pass(36_000)
  screen.getByText('About a')
})

it('follows the recording without drawing its host anew for a view', async () => {
  useRecordingStore.setState({ status: 'synced', meetingId: 'm1', sessionId: 's1' })
  const onRender = vi.fn()
  await show(
    aView(1),
    <Profiler id="host" onRender={onRender}>
      <Host />
    </Profiler>
  )
  // Drops the renders of the first load, so that what is counted afterwards comes from the second
  // view alone.
  onRender.mockClear()
  serve(aView(2))
  await pass(4000)
  // Revision 2 in the cache proves that the new view did arrive; without that, the empty list of
  // renders would prove nothing.
  expect([queryClient.getQueriesData({ queryKey: ['live-insight-agent-view'] }), onRender.mock.calls]).toMatchObject([
    [[{}, { revision: 2 }]],
    []
  ])
})

it('offers a recording’s insights from its start on, also of a meeting that was looked at before and had none', async () => {
  const { container } = await show(aView(1, 'completed'))
  expect(container.textContent).toBe('')
  // The finished view has no agents, so the model is "early" and useMeetingAssist holds it back. A
  // start lets it through, and since its view is null the page shows the loading text.
  act(() => useActiveRecordingStore.getState().setStarting({ meetingId: 'm1', startedAt: 0, action: 'start' }))
  screen.getByText('Getting the live view ready…')
  // Both stores change within one act, so the page is not drawn in between with a meeting that is
  // neither starting nor recording.
  act(() => {
    useRecordingStore.setState({ status: 'synced', meetingId: 'm1', sessionId: 's1' })
    useActiveRecordingStore.getState().reset()
  })
  screen.getByText('Getting the live view ready…')
  serve(feedOf(2, 'running', anItem('a')))
  await pass(4000)
  screen.getByText('About a')
})

it('sends one review for two clicks, and still shows it after the cache has dropped the view', async () => {
  const { rerender } = await show(feedOf(1, 'completed', anItem('a'), anItem('b')))
  replies.actions = () => answer(200, { ok: true, item: resolved('a'), view_version: '2' })
  const button = buttonOf('a', 'Resolve')
  // Both clicks fall within one act, so the second does not wait for the button to be drawn as
  // disabled. This is the case that itemsInFlight in the view hook covers.
  act(() => {
    button.click()
    button.click()
  })
  // Only the item under review is locked; the others stay open to review.
  expect([buttonOf('a', 'Dismiss'), buttonOf('b', 'Dismiss')].map((one) => one.hasAttribute('disabled'))).toEqual([true, false])
  await pass()
  // With the page unmounted and the cache empty, the resolved item can't come from the query. A
  // single view in calls shows that it was not read again either.
  rerender(null)
  queryClient.clear()
  rerender(<Meeting />)
  await pass()
  expect([resolvedCount(), calls]).toEqual([1, ['view', 'actions']])
})

it('takes the second half of a double click for no review of the item that has moved under the pointer', async () => {
  await show(feedOf(1, 'completed', anItem('a'), anItem('b')))
  replies.actions = () => answer(200, { ok: true, item: resolved('a'), view_version: '2' })
  // The detail of a click is its count within a multiple click: 1 for the first, 2 for the second
  // half of a double click.
  fireEvent.click(buttonOf('a', 'Resolve'), { detail: 1 })
  await pass()
  fireEvent.click(buttonOf('b', 'Resolve'), { detail: 2 })
  await pass()
  expect(calls).toEqual(['view', 'actions'])
})

it('shows a viewer the filled fields and no buttons, and follows no more after sign-out', async () => {
  // The values cover the edge cases: false reads as "Not agreed", a list shows all its entries,
  // and a blank owner leaves its field out.
  const fields = [
    { key: 'deal', name: 'Deal', type: 'agreement[]', value: [false, 'Not before May'] },
    { key: 'owner', name: 'Owner', type: 'person', value: ' ' }
  ]
  await show({ ...feedOf(1, 'running', anItem('a', { fields })), viewer: { can_edit: false } })
  screen.getByText('View only')
  expect(screen.getByRole('article', { name: 'About a' }).textContent).toBe('QuestionAbout aDealNot agreedNot before May')

  act(() => clearLiveInsightsState(queryClient))
  await pass(60_000)
  // A query that is still mounted may keep an entry without data; the flatMap drops it, so only
  // real views would show up here.
  expect([calls, queryClient.getQueriesData({ queryKey: ['live-insight-agent-view'] }).flatMap(([, view]) => view ?? [])]).toEqual([
    ['view'],
    []
  ])
})

it.each<[string, Reply, string | null]>([
  ['is taken without an item', () => answer(200, { ok: true, item: null, view_version: '2' }), null],
  ['meets a colleague’s', () => answer(200, { ok: false, error: 'version_conflict', item: resolved('a'), view_version: '2' }), null],
  ['gets no answer', hang, 'Could not save that change. Try again.']
])('reads what has changed after a review that %s', async (_case, reply, notice) => {
  await show(feedOf(1, 'completed', anItem('a'), anItem('b')))
  replies.actions = reply
  // Item b is resolved in this view alone and not in any reply to the review, so a count of two
  // proves that the view was read again.
  serve(feedOf(2, 'completed', resolved('a'), resolved('b')))
  fireEvent.click(buttonOf('a', 'Resolve'))
  // Long enough for the hanging review to end after 30 seconds and for the read that follows it.
  await pass(35_000)
  expect([resolvedCount(), screen.queryByRole('status')?.textContent ?? null]).toEqual([2, notice])
  expect(buttonOf('a', 'Reopen').hasAttribute('disabled')).toBe(false)
})

it('marks an item as updated from a change after it was seen until it is seen again', async () => {
  await show(feedOf(1, 'running', anItem('a')))
  serve(feedOf(2, 'running', anItem('a', { summary: 'Something else' }), anItem('b')))
  await pass(4000)
  // Only a counts as updated: b is new in this view, and there is no earlier state of it to differ
  // from.
  expect(screen.getAllByText('Updated')).toHaveLength(1)
  await pass(3000)
  expect(screen.queryByText('Updated')).toBeNull()
})

it('keeps the selected slot for when it comes back, and tells of failed agents and failing reads', async () => {
  const slots = [aSlot('Budget', [anItem('a', { state: 'declined' })]), aSlot('Timing', [])]
  // Count cuts the list of slots: 1 leaves Budget alone, 2 brings Timing back.
  const checklist = (version: number, count: number) =>
    aView(version, 'running', [anAgent('checklist', slots.slice(0, count), { status: 'failed' })])
  const shownSlot = () => screen.getByRole('button', { pressed: true }).textContent
  await show(checklist(1, 2))
  expect(screen.getByRole('progressbar').getAttribute('aria-valuetext')).toBe('1 of 2 covered')
  // Two slots are clicked, but only one opening is to be reported.
  for (const name of [/Budget/, /Timing/]) fireEvent.click(screen.getByRole('button', { name }))
  const opened = capture.mock.calls.filter(([name]) => name === 'live_insights_card_opened')
  expect(opened.map(([, sent]) => sent)).toMatchObject([{ meeting_id: 'm1', card_kind: 'slot', is_live: true }])

  // Timing is gone from this view, so Budget is shown in its place. When Timing returns in the
  // third view it is selected again without a click, so the choice itself was kept.
  serve(checklist(2, 1))
  await pass(4000)
  expect(shownSlot()).toContain('Budget')
  serve(checklist(3, 2))
  await pass(4000)
  replies.view = () => answer(500, {})
  await pass(8000)
  expect(shownSlot()).toContain('Timing')
  expect(screen.getAllByRole('status').map(({ textContent }) => textContent)).toEqual([
    'Reconnecting. Showing the last update.',
    "The checklist isn't updating right now. Recording is not affected."
  ])
})

it('shows a card in the words of a speaker once, and other words as its quote', async () => {
  // Both items carry the same quote. The first has it as its summary too, so a quotation mark
  // there would mean that the words are shown twice.
  const [own, told] = ['own', 'told'].map((id) => anItem(id, { evidence: [{ quote: 'We need a planner.', end_ms: 1000 }] }))
  await show(feedOf(1, 'running', { ...own!, summary: 'We need a planner.' }, told!))
  expect(screen.getByRole('article', { name: 'We need a planner.' }).textContent).not.toContain('“')
  expect(screen.getByRole('article', { name: 'About told' }).textContent).toContain('“We need a planner.”')
})
