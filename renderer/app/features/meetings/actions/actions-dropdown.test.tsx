/*
 * Renders the menu in a signed-in page, works it as a user would, and checks the items offered,
 * the notices, the requests sent and where the router is led. Replies are keyed by a piece of the
 * request's path and can be swapped in mid-test, which is how a failure is followed by a success.
 * The deletion tests cover refused, lost, slow and late answers. The recording store and the
 * router are shared by all tests and are put back after each.
 */
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ComponentProps } from 'react'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import type { ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { wait } from '../../../base/time/wait.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { changeUnsavedFinals, type RecordedFinal } from '../../recording/state/recording-work-store.ts'
import { ActionsDropdown } from './actions-dropdown.tsx'

/**
 * vi.mock is moved above the imports, so the object its factory uses has to be hoisted with it.
 * The tests change this one object to see or steer navigation.
 */
const router = vi.hoisted(() => ({ state: { location: { pathname: '/meetings/a' } }, navigate: vi.fn() }))
vi.mock('@tanstack/react-router', () => ({ useRouter: () => router }))

afterEach(() => {
  useRecordingStore.getState().reset()
  router.navigate.mockClear()
  router.state.location.pathname = '/meetings/a'
})

/**
 * By default this is a past meeting organised by ann, the signed-in user, so that it may be
 * deleted.
 */
const menu = (id: string, props: Partial<ComponentProps<typeof ActionsDropdown>> = {}) => (
  <ActionsDropdown meetingId={id} meeting={{ id, organizer_user_id: 'ann' }} isPastMeeting {...props} />
)
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
/**
 * A successful answer of null means that no recording session is open for the meeting.
 */
const noSession = { active_local_session: () => answer(200, null) }

async function choose(name: string): Promise<void> {
  await press('More meeting actions')
  await userEvent.click(screen.getByRole('menuitem', { name }))
}

it('offers what fits the meeting and the user', async () => {
  fakeReplies(noSession)
  // Turns the open menu into plain text, with "(off)" for a disabled item, so that one comparison
  // covers the items, their order and their state.
  const offered = () =>
    screen.getAllByRole('menuitem').map((item) => `${item.textContent}${item.getAttribute('aria-disabled') ? ' (off)' : ''}`)
  const { rerender } = renderSignedIn(menu('a', { meeting: { id: 'a', starts_at: '2030-01-01T10:00' }, isPastMeeting: false }))
  await press('More meeting actions')
  expect(offered()).toEqual(['Generate meeting prep', 'Open in browser', 'Delete meeting (off)'])

  // The summary on offer belongs to meeting b while the menu is for a, so copying has to be off.
  const summaryCopySource = { meetingId: 'b', hasContent: true, getMarkdown: () => 'Of another meeting' }
  // The meeting id stays a, so the menu is not mounted anew and remains open; the new props are
  // seen without another click.
  rerender(menu('a', { hasGeneratedSummary: true, isSummaryActive: true, summaryCopySource }))
  act(() => useRecordingStore.setState({ meetingId: 'a', status: 'synced' }))
  expect(offered()).toEqual(['Regenerate summary (off)', 'Copy summary (off)', 'Open in browser', 'Delete meeting'])
})

// Each row gives the test's name, extra fields of the meeting, what happens while the transcript
// is read, and how many notices are expected. The transcript is empty in all three, so only the
// other signs tell a silent recording from one still being worked on.
it.each([
  ['says why a recording without speech gets no summary', {}, () => {}, 1],
  ['does not call a recording empty that is still being transcribed', { meeting_status: 'analyzing' }, () => {}, 0],
  ['does not call a recording empty whose words are not saved yet', {}, () => leaveUnsaved('a'), 0]
])('%s', async (_, fields, onRead, notices) => {
  const replies = {
    ...noSession,
    _process_meeting_completion: () => answer(200, { success: true }),
    '/transcripts': () => {
      // Runs at the moment the transcript is asked for, so the unsaved words turn up after the
      // summary was started and not before.
      onRead()
      return answer(200, { transcript_sentences: [] })
    }
  }
  fakeReplies(replies, { noteDraft: { listUnsent: async () => [] } })
  renderSignedIn(menu('a', { meeting: { id: 'a', is_recorded: true, ...fields } }))
  await choose('Generate summary')
  // The trigger is disabled while the summary is under way, so its being enabled again marks the
  // end of that work.
  await waitFor(() => expect(screen.getByRole<HTMLButtonElement>('button', { name: 'More meeting actions' }).disabled).toBe(false))
  // Leaves time for an unwanted notice to appear. Without the pause, the rows that expect 0 would
  // pass before one could show.
  await wait(50)
  await waitFor(() => expect(screen.queryAllByText('Nothing to summarize')).toHaveLength(notices))
})

/**
 * The unsaved words live in a store outside the component, so they are cleared when the test ends,
 * even if it fails.
 */
function leaveUnsaved(meetingId: string): void {
  changeUnsavedFinals((unsaved) => unsaved.set('said', { final: { origin: { meetingId } } as RecordedFinal }))
  onTestFinished(() => changeUnsavedFinals((unsaved) => unsaved.clear()))
}

it('never asks about one meeting over the next, nor leaves the next when the first is deleted', async () => {
  // Holds the answer to b's deletion back until the test calls finish, so that the user can move
  // on to a in the meantime.
  let finish!: (response: ApiFetchResponse) => void
  const sentTo = fakeReplies({ ...noSession, '/b/_delete': () => new Promise((resolve) => (finish = resolve)) })
  const { rerender } = renderSignedIn(menu('a'))
  await choose('Delete meeting')
  rerender(menu('b'))
  expect(screen.queryByRole('alertdialog')).toBeNull()

  await choose('Delete meeting')
  await press('Delete')
  await waitFor(() => expect(sentTo('_delete')).toHaveLength(1))
  rerender(menu('a'))
  // Serves as a marker: it turns null once the deletion of b has been taken in. Only after that
  // does it mean anything that navigate was not called.
  useRecordingStore.setState({ pausedMeetingId: 'b' })
  finish(answer(200, { success: true }))
  await waitFor(() => expect(useRecordingStore.getState().pausedMeetingId).toBeNull())
  expect(router.navigate).not.toHaveBeenCalled()
})

it('takes what was typed for the note of a deleted meeting off the device', async () => {
  const noteDraft = { delete: vi.fn(async () => {}) }
  fakeReplies({ ...noSession, '/a/_delete': () => answer(200, { success: true }) }, { noteDraft })
  renderSignedIn(menu('a'))
  await choose('Delete meeting')
  await press('Delete')
  await waitFor(() => expect(noteDraft.delete).toHaveBeenCalledWith(expect.objectContaining({ draftId: 'words-ahead-a' })))
})

it('keeps a meeting whose recording did not stop, and its question for another try', async () => {
  let report!: (error: object) => void
  // The component's error listener is caught here, so that stopRecording can report a failure
  // through it and still resolve with success. The deletion must heed the report and not only the
  // resolved value.
  const recording = {
    onError: (listener: typeof report) => ((report = listener), () => {}),
    stopRecording: async () => (report({ type: 'recording-stop-failed' }), { success: true })
  }
  const sentTo = fakeReplies({ active_local_session: () => answer(200, { session_id: 's', user_id: 'ann' }) }, { recording })
  useRecordingStore.setState({ meetingId: 'a', status: 'synced' })
  renderSignedIn(menu('a'))
  await choose('Delete meeting')
  await press('Stop and delete')
  await screen.findByText('Meeting was not deleted')
  // Neither the deletion nor the end of the session may be sent while the recording could still be
  // running.
  expect([...sentTo('_delete'), ...sentTo('/end')]).toEqual([])
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Stop and delete' }).disabled).toBe(false)
})

it('throws away a meeting’s video and what of it is not written down yet, but only once the backend has deleted it', async () => {
  const discard = vi.fn(async () => ({ success: true }))
  const deleteRecordingsOfMeeting = vi.fn(async () => {})
  const replies = { ...noSession, _delete: () => answer(500, {}) }
  fakeReplies(replies, { recording: { discard }, meetingMediaPoc: { deleteRecordingsOfMeeting } })
  renderSignedIn(menu('a'))
  await choose('Delete meeting')
  await press('Delete')
  await screen.findByText('Meeting was not deleted')
  // Joins the calls of both mocks, so an empty list shows that neither was touched after the
  // failed deletion.
  expect([discard, deleteRecordingsOfMeeting].flatMap(({ mock }) => mock.calls)).toEqual([])
  // The dialog is still open after the failure, so Delete can be pressed again without going
  // through the menu.
  replies._delete = () => answer(200, { success: true })
  await press('Delete')
  await waitFor(() => expect(discard).toHaveBeenCalledExactlyOnceWith('a'))
  expect(deleteRecordingsOfMeeting).toHaveBeenCalledExactlyOnceWith('a')
})

it('takes in a deletion that was carried out late', async () => {
  // This answer stands for one that was lost: the user is told that the meeting may still be
  // deleted, since nobody knows whether the request arrived.
  const replies = { ...noSession, _delete: () => answer(0, {}, true) }
  const sentTo = fakeReplies(replies)
  renderSignedIn(menu('a'))
  await choose('Delete meeting')
  await press('Delete')
  await screen.findByText(/may still be deleted/)
  await press('Cancel')
  // From here on the backend no longer knows the meeting. The page has to find that out by asking
  // on its own, as the question was cancelled and no second deletion is sent.
  replies.active_local_session = () => answer(404, { body: { error_response_type: 'NOT_FOUND' } })
  await waitFor(() => expect(router.navigate).toHaveBeenCalledWith({ to: '/' }), { timeout: 5000 })
  expect(sentTo('_delete')).toHaveLength(1)
})

it('lets go of its question while a deletion takes long, and takes it in at its end', async () => {
  // The fake clock also moves along with real time; otherwise waitFor and the clicks would hang on
  // timers that nobody advances.
  vi.useFakeTimers({ shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  let finish!: (response: ApiFetchResponse) => void
  // It is the look for a session that hangs here, not the deletion itself, so the whole operation
  // is still open when the 30 seconds have passed.
  fakeReplies({ active_local_session: () => new Promise((resolve) => (finish = resolve)), _delete: () => answer(200, { success: true }) })
  renderSignedIn(menu('a'))
  await choose('Delete meeting')
  await press('Delete')
  await act(() => vi.advanceTimersByTimeAsync(30_000))
  await screen.findByText(/may still be deleted/)
  await press('Cancel')
  expect(router.navigate).not.toHaveBeenCalled()
  finish(answer(200, null))
  await waitFor(() => expect(router.navigate).toHaveBeenCalledWith({ to: '/' }))
})

// Runs once for each request that may find the meeting gone. After a lost answer, a 404 from
// either counts as success and leads to the start page.
it.each(['active_local_session', '_delete'])(
  'takes a meeting for deleted of which %s knows nothing after a lost answer',
  async (request) => {
    const replies = { ...noSession, _delete: () => answer(0, {}, true) }
    fakeReplies(replies)
    renderSignedIn(menu('a'))
    await choose('Delete meeting')
    await press('Delete')
    await screen.findByText(/may still be deleted/)
    Object.assign(replies, { [request]: () => answer(404, { body: { error_response_type: 'NOT_FOUND' } }) })
    await press('Delete')
    await waitFor(() => expect(router.navigate).toHaveBeenCalledWith({ to: '/' }))
  }
)
