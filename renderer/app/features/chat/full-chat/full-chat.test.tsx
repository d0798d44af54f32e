/*
 * Drives the full chat through a rendered page, with a fake transport as the room and canned
 * replies as the backend. A test sets `history` and, where needed, the room's status, calls open()
 * to show chat c1, and then acts through buttons, fields and stream chunks. The status has to be
 * set before open(), because the first load asks for it, while `history` may be replaced later to
 * change what the next load finds. The checks read the page, the shared stores or the calls that
 * the transport received.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { BackendChatMessage, ChatChunk } from '#packages/chat-core/model/index.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { useAskKiroaPanelStore } from '../../chat-state/ask-kiroa-panel-store.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import { clearFastMeetingQAChatState } from '../../chat-state/clear-fast-meeting-qa-chat-state.ts'
import { loadUnsentWords } from '../../chat-state/unsent-words.ts'
import { ChatInstance } from '../chat-instance.tsx'
import { FakeTransport, storedRows } from '../testing/fake-transport.ts'
import './full-chat-instance.tsx'

// Vitest hoists this above the imports, which is why the fake is imported inside the factory. The
// rest of the package stays real.
vi.mock('#packages/chat-core/index.ts', async (original) => ({
  ...(await original()),
  PartyKitChatTransport: (await import('../testing/fake-transport.ts')).FakeTransport
}))

type Reply = ReturnType<typeof answer>
/**
 * A function, so that each request gets a new reply and a test can count requests by putting a
 * mock here.
 */
let history: () => Reply | Promise<Reply>
const notifyCompletion = vi.fn(async () => {})
/**
 * Wraps each row in `data`, the shape that fetchChatMessages unwraps.
 */
const listOf = (rows: BackendChatMessage[]) => answer(200, { list_data: rows.map((data) => ({ data })) })
const chats = () => useChatInstanceStore.getState()
/**
 * Looked up on each call. A test that opens a second chat takes what it needs from the first one
 * beforehand.
 */
const room = () => FakeTransport.latest
/**
 * Waits for the button, and fails if several have the same name. With two Retry buttons on screen,
 * one has to go first.
 */
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }))

// Storage, stores and these module variables outlive a test, so each one starts again from a quiet
// room and one answered question.
beforeEach(() => {
  localStorage.clear()
  clearFastMeetingQAChatState()
  FakeTransport.status = 'not_streaming'
  history = () => listOf(storedRows('Q1', 'A1'))
})

/**
 * Mounts the inactive instances too, as a chat has to go on receiving its answer while another is
 * shown.
 */
function Chats() {
  const { chatInstances, activeInstanceId } = useChatInstanceStore()
  return chatInstances.map(({ instanceId, chatId, meetingId }) => (
    <ChatInstance key={instanceId} {...{ instanceId, chatId, meetingId }} isActive={instanceId === activeInstanceId} />
  ))
}

/**
 * The arrow around `history` reads the variable at request time; passing the function itself would
 * fix the one that was set before opening.
 */
async function open(meetingId: string | null = 'meeting'): Promise<void> {
  const cookie = () => answer(200, { success: true, realtimeSessionCookie: 'cookie' })
  fakeReplies({ '/messages/_list': () => history(), '/realtime-session': cookie }, { chat: { notifyCompletion } })
  chats().openChatInInstance('c1', undefined, { meetingId })
  renderSignedIn(
    <RouterProvider router={createRouter({ routeTree: createRootRoute({ component: Chats }), history: createMemoryHistory() })} />
  )
  // The composer is there before the history is, so a test that needs the stored messages has to
  // wait for them itself.
  await screen.findByRole('textbox')
}

/**
 * The default field is looked up at each call. `key` adds to the Enter event, for example
 * isComposing.
 */
function type(text: string, field = screen.getByRole('textbox'), key: object = {}): void {
  fireEvent.change(field, { target: { value: text } })
  fireEvent.keyDown(field, { key: 'Enter', ...key })
}

/** Asks, and has the room answer with these chunks. */
async function askFor(...chunks: ChatChunk[]): Promise<void> {
  // Without this wait the question would be held until the load ends. It also means that the
  // history must contain A1.
  await screen.findByText('A1')
  type('Q2')
  // The stream appears only once the question has been sent, and there is nothing to put chunks
  // into before that.
  await vi.waitFor(() => expect(room().stream).toBeDefined())
  for (const chunk of chunks) room().stream?.enqueue(chunk)
  // Ends the turn, so what the chunks asked for is left waiting in a chat that no longer streams.
  room().stream?.close()
}

test('a question asked while the history loads waits for it, and one handed to another chat is left alone', async () => {
  // The empty function only satisfies the compiler: the promise runs its callback at once, so
  // `arrive` is the real resolver before anything calls it.
  let arrive = (_reply: Reply) => {}
  const late = new Promise<Reply>((resolve) => (arrive = resolve))
  history = () => late
  // Addressed to c2 while c1 is opened, so it must still be in the queue at the end.
  useAskKiroaPanelStore.getState().queuePrompt('For another chat', 'c2')
  await open()
  type('Early')
  arrive(listOf(storedRows('Q1', 'A1')))
  await screen.findByText('Early')
  screen.getByText('A1')
  // Once means that the held question went out a single time and the queued one did not go with
  // it.
  expect(room().sendMessages).toHaveBeenCalledOnce()
  expect(useAskKiroaPanelStore.getState().queuedPrompt).not.toBeNull()
})

test('a question that is stopped while the history loads goes back into its field, and nowhere else', async () => {
  let arrive = (_reply: Reply) => {}
  const late = new Promise<Reply>((resolve) => (arrive = resolve))
  history = () => late
  await open()
  type('Early')
  // Stop is offered although nothing has been sent yet: the question is only being held.
  await press('Stop generating')
  await screen.findByDisplayValue('Early')
  arrive(listOf(storedRows('Q1', 'A1')))
  await screen.findByText('A1')
  // Checked after the history has arrived, the moment at which a question that is still held would
  // be sent.
  expect([screen.getByRole<HTMLTextAreaElement>('textbox').value, room().sendMessages.mock.calls]).toEqual(['Early', []])
})

// Each row gives the texts stored at the return and what the field must then hold. In the first,
// the stored Q1 is the earlier, answered one and must not pass for the new question. In the last,
// A2 answers the second Q1, so the field is empty.
test.each([
  ['has not arrived', ['Q1', 'A1'], 'Q1'],
  ['nobody answers', ['Q1', 'A1', 'Q1'], 'Q1'],
  ['has arrived', ['Q1', 'A1', 'Q1', 'A2'], '']
])('a question whose page went before its answer came, and that %s', async (_, stored, expected) => {
  const field = () => screen.getByRole<HTMLTextAreaElement>('textbox').value
  // Stands for a page that is closed and opened again: the view and the chat state in memory go,
  // and the unsent words are loaded anew.
  const comeBack = async () => {
    cleanup()
    clearFastMeetingQAChatState()
    loadUnsentWords('acme:ann')
    await open()
    await screen.findAllByText('A1')
  }
  await comeBack()
  // The same words as before.
  type('Q1 ')
  await vi.waitFor(() => expect(room().sendMessages).toHaveBeenCalled())
  // Changed only after the question was sent, so that the return finds what was stored in the
  // meantime.
  history = () => listOf(storedRows(...stored))
  await comeBack()
  // Polled, because the field can be settled only once the history has been compared.
  await vi.waitFor(() => expect(field()).toBe(expected))
  // What is written and not sent stays, also if it was asked before.
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Q1' } })
  // This draft was never sent, so it has to survive even in the case where the same words were
  // asked and answered.
  await comeBack()
  expect(field()).toBe('Q1')
})

test('a refused question stays when the history, which could not be loaded before, has an earlier one of the same words', async () => {
  // A successful status without a list makes the load fail, instead of showing an empty
  // conversation.
  history = () => answer(200, {})
  await open()
  await screen.findByText("Couldn't load this conversation.")
  room().sendMessages.mockRejectedValueOnce(new Error('No way through'))
  type('Q1')
  // Closes the error banner, whose own Retry would otherwise stand beside that of the failed load.
  await press('Dismiss')
  history = () => listOf(storedRows('Q1', 'A1'))
  await press('Retry')
  await screen.findByText('A1')
  // The Q1 that has now been loaded is older than the refused one, so it is no proof that the
  // refused one arrived.
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Q1')
})

test('a failed load stays in sight after a question, and its Retry waits for the end of the turn', async () => {
  history = () => answer(200, {})
  await open()
  await screen.findByText("Couldn't load this conversation.")
  type('Q2')
  await screen.findByText('Q2')
  // A mock, to show that the Retry sends no request while Q2 is still being answered.
  history = vi.fn(() => listOf(storedRows('Q1', 'A1', 'Q2', 'A2')))
  await press('Retry')
  // Gives a request that should not happen the time to happen; checked at once, the next line
  // would prove little.
  await act(() => new Promise((resolve) => setTimeout(resolve, 20)))
  expect(history).not.toHaveBeenCalled()
  // The end of the turn makes the engine ready, which starts the load that was due. A1 can come
  // only from that load.
  room().answer('A2')
  await screen.findByText('A1')
  expect(screen.queryByText("Couldn't load this conversation.")).toBeNull()
})

test('a chat whose answer is running is rejoined, and tells of its end while another is shown', async () => {
  FakeTransport.status = 'streaming'
  await open()
  await screen.findByText('Generating…')
  // Kept before the second chat is created, since the answer has to arrive in this one.
  const first = room()
  act(() => void chats().createInstance())
  first.answer('x'.repeat(200))
  // The answer has 200 characters and the preview is cut to 140.
  await vi.waitFor(() => expect(notifyCompletion).toHaveBeenCalledWith({ chatId: 'c1', title: 'Ask Kiroa', preview: 'x'.repeat(140) }))
  // Unread, because the answer ended while another chat was on screen.
  expect(chats().chatNotifyStatus.c1).toBe('unread')
})

test("a question that is stopped before the room has heard of it is the composer's again", async () => {
  await open()
  await screen.findByText('A1')
  type('Q2')
  await screen.findByText('Q2')
  // The stream closes without a single chunk, so nothing shows that the room took the question.
  room().requestUserStop.mockImplementation(() => {
    room().stream?.close()
    return true
  })
  await press('Stop generating')
  await screen.findByDisplayValue('Q2')
  // Q2 has left the list as well, or it would stand both there and in the composer.
  expect(screen.getByTestId('chat-messages').textContent).toBe('Q1A1')
})

test('a question that fails before the room has heard of it is in its field again, from where Retry sends it', async () => {
  await open()
  await screen.findByText('A1')
  // Only the next send fails, so the Retry further down gets through.
  room().sendMessages.mockRejectedValueOnce(new Error('No way through'))
  type('Q2')
  await screen.findByText('No way through')
  expect([screen.getByRole<HTMLTextAreaElement>('textbox').value, screen.getByTestId('chat-messages').textContent]).toEqual(['Q2', 'Q1A1'])
  await press('Retry')
  await screen.findByText('Q2')
  // This time the question was sent and the room refuses it in the stream. The words have to come
  // back in this case too.
  room().stream?.enqueue({ type: 'error', errorText: 'Refused' })
  await press('Dismiss')
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Q2')
})

test('a stop that the room does not confirm is told, until it has arrived after all', async () => {
  await open()
  await screen.findByText('A1')
  type('Q2')
  await press('Stop generating')
  await screen.findByText('Stopping…')
  // The turn has ended before the room reports the missing confirmation, so the notice cannot
  // depend on a running stream.
  act(() => {
    room().stream?.close()
    room().options.onStopUnconfirmed?.(true)
  })
  await screen.findByText(/^Stop not confirmed by server/)
  // The late confirmation takes the notice away without a click.
  act(() => room().options.onStopUnconfirmed?.(false))
  expect(screen.queryByText(/^Stop not confirmed/)).toBeNull()
})

test('a subagent whose change waits for approval says so, and goes on with the decision', async () => {
  await open()
  // The request is tied to the subagent by its call id 's'. The subagent then reports its end
  // while the approval is still open, and must be shown as waiting, not as done.
  await askFor(
    { type: 'tool-input-available', toolCallId: 's', toolName: 'invoke_general_subagent', input: {} },
    { type: 'data-tool-approvals-request', data: { toolRequests: [{ toolCallId: 'a', toolName: 'remove_step' }] }, parentToolCallId: 's' },
    { type: 'data-subagent-ended', subagentId: 's', data: {} }
  )
  await screen.findByText('General subagent is waiting for you')
  await press('Approve')
  expect(await screen.findByText('General subagent is working...')).toBeDefined()
})

test('a chat is readable while the rooms are down, and an answer that breaks off ends the compacting', async () => {
  // The room gives no usable status, yet askFor still finds A1: the stored messages do not wait
  // for the room.
  FakeTransport.status = 'unknown'
  await open()
  // No chunk reports the end of the compacting, so the error has to clear the notice.
  await askFor({ type: 'data-compaction-status', data: { status: 'started' } }, { type: 'error', errorText: 'Broken' })
  await screen.findByText('Broken')
  expect(screen.queryByText('Compacting conversation ...')).toBeNull()
})

// Run with and without a meeting, as the new chat has to keep the meetingId of the old one.
test.each(['meeting', null])(
  'a chat that was deleted elsewhere gives way to a new one, with all that was written (of %s)',
  async (meetingId) => {
    let arrive = (_reply: Reply) => {}
    const late = new Promise<Reply>((resolve) => (arrive = resolve))
    history = () => late
    await open(meetingId)
    type('Early')
    // The first words were submitted and are being held, while these are only a draft. Both must
    // reach the new chat, in the order in which they were written.
    fireEvent.change(screen.getByRole('textbox'), { target: { value: 'And th' } })
    // A 404 is told apart from other failures: it reports the chat as gone instead of offering a
    // retry.
    arrive(answer(404, { detail: 'Chat not found' }))
    await vi.waitFor(() => expect(selectActiveInstance(chats())).toMatchObject({ chatId: null, meetingId }))
    await vi.waitFor(() => expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Early\nAnd th'))
  }
)

test('all waiting changes can be seen, and approving them does not approve one that was refused', async () => {
  const request = (toolCallId: string, input?: object) => ({ toolCallId, toolName: 'update_contacts', input })
  // Points at the name of the second contact, index 1, so the alert is looked for after moving to
  // the next record.
  const alerts = [{ content: 'Taken', target: { kind: 'input', path: ['contacts', 1, 'name'] } }]
  // Three requests, of which b is already rejected. That is why the page counts 3 while the button
  // offers to approve 2.
  const toolRequests = [
    { ...request('a', { contacts: [{ account_ids: [{ name: 'Acme' }] }, { name: 'Bo' }] }), alerts },
    { ...request('b', { name: 'Cy' }), resolvedStatus: 'rejected' },
    request('c')
  ]
  await open()
  await askFor({ type: 'data-tool-approvals-request', data: { toolRequests } })
  expect((await screen.findByRole('region', { name: 'Update Contacts' })).textContent).toMatch(/1 of 3ContactsAccountAcmeReject/)
  await press('Next record')
  screen.getByText('Taken')
  // Enter during composition confirms the characters of an input method and must not submit
  // anything.
  type('かな', undefined, { isComposing: true })
  await press('Approve all (2)')
  // One response carries all three decisions, with b still denied.
  expect(room().sendDeferredToolResponse.mock.calls).toMatchObject([
    [{ agent_name: 'unknown', data: { a: { type: 'tool_approved' }, b: { type: 'tool_denied' }, c: { type: 'tool_approved' } } }]
  ])
})

// Null means that the history holds no decision, so the button returns; true means that it was
// stored after all, so there is none.
test.each([
  [null, 1],
  [true, 0]
])('a decision that was lost on its way waits again only if the history lacks it (stored: %s)', async (approved, views) => {
  const stored = (approved: boolean | null) => [
    { id: 'm', role: 'assistant', content: [{ type: 'TOOL_APPROVAL', tool_id: 'a', tool_name: 'remove_step', args: {}, approved }] }
  ]
  history = () => listOf(stored(null))
  await open()
  await press('Approve')
  await screen.findByText('Generating…')
  // Replaced after the decision was given, so the mock counts only the loads that follow the loss.
  history = vi.fn(() => listOf(stored(approved)))
  // The room names the lost call before the stream breaks, so it is known which decision is in
  // doubt when the turn fails.
  room().options.onDeferredResponseUnconfirmed?.(['a'])
  room().stream?.error(new Error('Lost'))
  await screen.findByText('Lost')
  await vi.waitFor(() => expect(history).toHaveBeenCalled())
  // The request has been made, but its rows still have to reach the page before buttons are
  // counted.
  await act(() => new Promise((resolve) => setTimeout(resolve, 20)))
  expect(screen.queryAllByRole('button', { name: 'Approve' })).toHaveLength(views)
  await press('Retry')
  // The turn began with a decision, not with a question, so Retry must not send a chat message.
  expect(room().sendMessages).not.toHaveBeenCalled()
})

/**
 * Each list of questions becomes a request of its own, with ids q0, q1 and so on. One empty list
 * gives a single request that asks nothing.
 */
function asking(agentName: string, ...questions: object[][]): ChatChunk {
  const request = { toolName: 'ask_user_input', deferredKind: 'external' }
  const deferredTools = questions.map((own, place) => ({ ...request, toolCallId: `q${place}`, input: { questions: own } }))
  return { type: 'data-deferred-tool-request', data: { deferredTools, agentName } }
}

test('each request gets the answers to its own questions', async () => {
  await open()
  await askFor(asking('agent', [{ question_text: 'Who?', options: [{ label: 'Bo' }] }], [{ question_text: 'When?' }]))
  await press('Bo')
  await press('Next')
  // The spaces around the word are there to show that answers are trimmed.
  type(' Soon ')
  await press('Submit')
  // The answers are split by call id, with a tab between question and answer.
  expect(room().sendDeferredToolResponse.mock.calls).toMatchObject([
    [{ data: { q0: { output: 'Who?\tBo' }, q1: { output: 'When?\tSoon' } } }]
  ])
})

test('half an answer is there again after a look at another chat, and goes with the decision', async () => {
  await open()
  // Two questions in one request this time, so both answers end up under q0, separated by a line
  // break.
  await askFor(asking('agent', [{ question_text: 'Who?', options: [{ label: 'Bo' }] }, { question_text: 'When?' }]))
  await press('Bo')
  await press('Next')
  type('Soo')
  const { activeInstanceId } = chats()
  // Taken from the first chat's transport now, because room() may return another one once the
  // second chat exists.
  const { sendDeferredToolResponse } = room()
  act(() => void chats().createInstance())
  // Makes sure that the other chat has really been drawn, and with it that the half-filled form
  // has left the page.
  await screen.findByPlaceholderText('Ask anything')
  act(() => chats().switchToInstance(activeInstanceId!))
  const field = await screen.findByPlaceholderText<HTMLTextAreaElement>('Or type your own...')
  expect(field.value).toBe('Soo')
  type('Soon', field)
  await press('Submit')
  expect(sendDeferredToolResponse.mock.calls).toMatchObject([[{ data: { q0: { output: 'Who?\tBo\nWhen?\tSoon' } } }]])
})

test('an answer that nobody can receive stays on screen', async () => {
  await open()
  await askFor(asking('', [{ question_text: 'When?' }]))
  type('Soon', await screen.findByPlaceholderText('Or type your own...'))
  await press('Submit')
  screen.getByText(/could not be sent/)
  // The message alone is not enough: the words have to stay in the field, so that the user does
  // not lose them.
  expect(screen.queryByDisplayValue('Soon')).not.toBeNull()
})

test('a request without questions leaves the composer', async () => {
  await open()
  await askFor(asking('agent', []))
  // Shows that the request has been handled; the composer was there before it too, so looking
  // earlier would prove nothing.
  await vi.waitFor(() => expect(chats().chatNotifyStatus.c1).toBe('action_needed'))
  screen.getByPlaceholderText('Ask anything')
})

test('the reply to a decision that was given while the answer still streamed is shown', async () => {
  await open()
  await screen.findByText('A1')
  type('Q2')
  await vi.waitFor(() => expect(room().stream).toBeDefined())
  room().stream?.enqueue({ type: 'data-tool-approvals-request', data: { toolRequests: [{ toolCallId: 'a', toolName: 'remove_step' }] } })
  // Pressed while the stream is still open, so the decision is given within a running turn.
  await press('Approve')
  // Set before the stream closes, since the end of the turn may start the load. The text 'Removed'
  // is in no chunk, so it can come only from the history.
  history = () => listOf(storedRows('Q1', 'A1', 'Q2', 'Removed'))
  room().stream?.close()
  expect(await screen.findByText('Removed')).toBeDefined()
})

test('a change that waits for approval takes the composer from nobody who is writing', async () => {
  await open()
  await screen.findByText('A1')
  type('Q2')
  await vi.waitFor(() => expect(room().stream).toBeDefined())
  // The element itself is kept: if the composer were replaced by a new one, this one would no
  // longer be connected.
  const composer = screen.getByRole('textbox')
  // The draft has to be there before the request arrives, because that is what turns the approval
  // into a reminder.
  fireEvent.change(composer, { target: { value: 'And then' } })
  room().stream?.enqueue({ type: 'data-tool-approvals-request', data: { toolRequests: [{ toolCallId: 'a', toolName: 'remove_step' }] } })
  const reminder = await screen.findByRole('button', { name: /^Action required/ })
  expect(composer.isConnected).toBe(true)
  // The reminder brings up the form, which then offers Approve.
  fireEvent.click(reminder)
  await press('Approve')
  expect(room().sendDeferredToolResponse).toHaveBeenCalledOnce()
})

test('a change that is passed over with a new question does not look as if it were being made', async () => {
  const call = { toolCallId: 'a', toolName: 'update_opportunities', input: {} }
  await open()
  // The same call comes first as a tool at work and then as a request for approval, so it already
  // has a row in the conversation.
  await askFor({ type: 'tool-input-available', ...call }, { type: 'data-tool-approvals-request', data: { toolRequests: [call] } })
  await press('Dismiss')
  type('Q3')
  // Two sends: Q2 from askFor, and Q3.
  await vi.waitFor(() => expect(room().sendMessages).toHaveBeenCalledTimes(2))
  room().answer('A3')
  await screen.findByText('A3')
  // An S element strikes the text through, which marks the change as not made.
  expect(screen.getByText('Updated opportunities').tagName).toBe('S')
})
