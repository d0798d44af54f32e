/*
 * Drives a real `QuickQuestions` against a fake transport, fake replies of the backend and a fake
 * clock. The variables below are the backend's side: a test changes `rows`, `posted` or a flag,
 * lets time pass, and then checks the messages and the state. Polls run every 1500 ms and a wait
 * lasts 120,000 ms, which is where the amounts of time in the tests come from.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BackendChatMessage } from '#packages/chat-core/model/index.ts'
import { queryClient } from '#packages/openapi-client/index.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies } from '../../../base/testing/signed-in-page.tsx'
import { useAskKiroaPanelStore } from '../../chat-state/ask-kiroa-panel-store.ts'
import { loadUnsentWords, readWords, sendWords, writeWords } from '../../chat-state/unsent-words.ts'
import { extractPlainText } from '../message-text/message-text.ts'
import { FakeTransport, storedRows } from '../testing/fake-transport.ts'
import { QuickQuestions } from './quick-questions.ts'

// Only the transport is replaced; the rest of the package, with its `Chat`, is the real one. The
// fake is imported inside the factory because Vitest moves this call above the file's imports.
vi.mock('#packages/chat-core/index.ts', async (original) => ({
  ...(await original()),
  PartyKitAgentTransport: (await import('../testing/fake-transport.ts')).FakeTransport
}))

/**
 * What the history holds. Undefined makes the backend answer without a list, which counts as a
 * failed load, while an empty array is an empty conversation.
 */
let rows: BackendChatMessage[] | undefined
let isSessionGone: boolean
let isOffline: boolean
/**
 * The reply to a posted question. It is read at each request, so a test can change it between two
 * questions.
 */
let posted: ReturnType<typeof answer> | Promise<never>
let sent: ReturnType<typeof fakeReplies>
let questions: QuickQuestions

beforeEach(() => {
  vi.useFakeTimers()
  FakeTransport.status = 'not_streaming'
  rows = storedRows('Q1', 'A1')
  isSessionGone = false
  isOffline = false
  posted = answer(200, { success: true })
  // The credential for the room. Without it no stream is followed, and answers come from the
  // history alone.
  queryClient.setQueryData(['realtime-session'], 'cookie')
  sent = fakeReplies({
    '/qa/session': () => (isOffline ? answer(0, null, true) : answer(200, { session_id: 's1' })),
    '/qa': () => posted,
    '/handoff': () => answer(200, { chat_id: 'c1' }),
    '/_list': ({ cursor: { page_index } }: { cursor: { page_index: number } }) => {
      if (isSessionGone) return answer(404, { detail: 'Agent session not found' })
      // Pages count from 1 and hold 100 rows, so page 3 of 250 rows has the last 50.
      const list_data = rows?.slice((page_index - 1) * 100, page_index * 100).map((data) => ({ data }))
      return answer(200, { list_data, cursor: { page_index, total_page_number: Math.ceil((rows?.length ?? 0) / 100) } })
    }
  })
})
// The chat goes first, while the clock is still fake, so that its timers are cleared on the clock
// that set them.
afterEach(() => {
  questions.dispose()
  queryClient.clear()
  vi.useRealTimers()
})

const pass = (ms = 10) => vi.advanceTimersByTimeAsync(ms)
const texts = () => questions.engine.messages.map((message) => extractPlainText(message))
const state = () => questions.state.getState()

/**
 * The first pass lets the stored history load before a question is sent. Sending and passing time
 * run side by side, so that a send that waits on a timer can go on.
 */
async function open(question?: string): Promise<void> {
  questions = new QuickQuestions({ instanceId: 'i1', meetingId: 'meeting', chatId: null })
  await pass()
  if (question) await Promise.all([questions.send(question), pass()])
}

// The history has two questions and the screen three. While one is missing from it, no poll may
// replace the messages or end the wait for Q3.
test('a question that follows an answer at once is not wiped by the history of that answer', async () => {
  await open('Q2')
  rows = storedRows('Q1', 'A1', 'Q2', 'A2')
  FakeTransport.latest.answer('A2')
  await pass()
  await Promise.all([questions.send('Q3'), pass(5000)])
  expect(texts()).toEqual(['Q1', 'A1', 'Q2', 'A2', 'Q3'])
  expect(state().awaiting).toBe(true)
})

test('a question and its answer stay on screen while the history lags behind the stream', async () => {
  await open('Q2')
  FakeTransport.latest.answer('A2, whole')
  await pass(2000)
  // The first history lacks both questions. The other two have as many as the screen, but a
  // shorter last answer: none at all, then two characters against the nine of 'A2, whole'.
  for (const lagging of [[], ['Q1', 'A1', 'Q2'], ['Q1', 'A1', 'Q2', 'A2']]) {
    rows = storedRows(...lagging)
    questions.refresh()
    await pass(2000)
    expect([texts(), state().awaiting]).toEqual([['Q1', 'A1', 'Q2', 'A2, whole'], false])
  }
  // The transport, too, brings histories.
  const { hydrationSinks } = FakeTransport.latest.options
  FakeTransport.latest.hydrate(storedRows('Q1', 'A1', 'Q2', 'A2'), hydrationSinks!, {})
  expect(texts().at(-1)).toBe('A2, whole')
})

// Text in the history does not end the wait as long as the room says that it is streaming. Once
// the room says otherwise, the next poll, within 1600 ms, takes the stored answer as whole.
test('an answer that ended before the room was reached comes from the history, but not while it is being written', async () => {
  await open('Q2')
  FakeTransport.status = 'streaming'
  rows = storedRows('Q1', 'A1', 'Q2', 'Let me check.')
  await pass(5000)
  expect(state().awaiting).toBe(true)
  FakeTransport.status = 'not_streaming'
  rows = storedRows('Q1', 'A1', 'Q2', 'Let me check. A2')
  await pass(1600)
  expect([texts().at(-1), state().awaiting, questions.engine.status]).toEqual(['Let me check. A2', false, 'ready'])
})

// No stream may be opened here, so the answer can only have come from polling.
test('without a credential for the room the stored answer shows all the same', async () => {
  queryClient.clear()
  await open()
  rows = storedRows('Q1', 'A1', 'Q2', 'A2')
  await Promise.all([questions.send('Q2'), pass(5000)])
  expect([texts().at(-1), state().awaiting]).toEqual(['A2', false])
  expect(FakeTransport.latest.reconnectToStream).not.toHaveBeenCalled()
})

// The first timeout keeps the turn, and the retry waits on that same turn, so the second timeout
// gives up. The refresh then finds Q2 unanswered in the history, but its count of 2 is the one
// given up on, and no new wait starts.
test('a lost answer times out, and the second time its question is offered again', async () => {
  await open('Q2')
  rows = storedRows('Q1', 'A1', 'Q2')
  await pass(120_000)
  expect(state()).toMatchObject({ timedOut: true, awaiting: false, failedQuestion: null })
  questions.retry()
  await pass(120_010)
  questions.refresh()
  await pass()
  expect(state()).toMatchObject({ timedOut: false, awaiting: false, failedQuestion: 'Q2' })
  expect(await questions.send('Q2')).toBe(true)
})

// The row is made before the time passes, so that much time lies between the question and the
// opening. Below the limit of 120,000 ms the chat waits for the answer, and above it the question
// is offered again.
test.each([
  [5_000, { awaiting: true, failedQuestion: null }],
  [200_000, { awaiting: false, failedQuestion: 'Q1' }]
])('an unanswered question that is %i ms old when the chat opens', async (age, expected) => {
  rows = storedRows('Q1')
  await pass(age)
  await open()
  expect(state()).toMatchObject(expected)
})

test('whoever dismisses a late answer or a failed load can go on asking', async () => {
  await open('Q2')
  rows = storedRows('Q1', 'A1', 'Q2')
  await pass(120_000)
  // Dismissing the late answer ends its turn, which leaves the chat free for Q3.
  questions.clearError()
  expect([state().timedOut, await questions.send('Q3')]).toEqual([false, true])
  rows = undefined
  await pass(1600)
  expect(state().loadError).not.toBeNull()
  // Here the turn for Q3 is still pending, so dismissing only silences the failed reads. Polling
  // goes on, and the answer arrives once the list is back.
  questions.clearError()
  await pass(5000)
  expect(state().loadError).toBeNull()
  // The empty text holds the place of the answer that Q2 never got, so that Q3 is again a
  // question.
  rows = storedRows('Q1', 'A1', 'Q2', '', 'Q3', 'A3')
  await pass(1600)
  expect([state().loadError, state().awaiting, texts().at(-1)]).toEqual([null, false, 'A3'])
})

// The first read takes pages 1 to 3. With 250 rows known, each of the two polls within 3100 ms
// begins at page 3 again. The 251 messages are those rows and the new question, which stay on
// screen when the list fails.
test('polling reads on from the last page, and an answer without a list keeps the conversation', async () => {
  rows = storedRows(...Array.from({ length: 250 }, String))
  await open('Q')
  await pass(3100)
  expect(sent('/_list')).toMatchObject([1, 2, 3, 3, 3].map((page_index) => ({ cursor: { page_index } })))
  rows = undefined
  await pass(1600)
  expect([texts().length, state().loadError?.message]).toEqual([251, "Couldn't load this conversation."])
})

// The question that the room failed on had been accepted, so the state keeps it for a retry. One
// that the backend refuses leaves the screen and goes back into the field.
test("the room's error offers the question again, and a refused one is in its field", async () => {
  await open('Q2')
  FakeTransport.latest.options.onErrorFrame?.('Out of order')
  FakeTransport.latest.stream?.enqueue({ type: 'error', errorText: 'Out of order' })
  await pass()
  expect(state()).toMatchObject({ awaiting: false, failedQuestion: 'Q2', sendError: { message: 'Out of order' } })
  posted = answer(500, { detail: 'Busy' })
  expect(await questions.send('Q3')).toBe(false)
  expect(state()).toMatchObject({ awaiting: false, failedQuestion: null, sendError: { message: 'Busy' } })
  expect([texts().includes('Q3'), readWords('meeting')]).toEqual([false, 'Q3'])
  // A reply can refuse with status 200. It has no message of its own here, so the general wording
  // is used.
  posted = answer(200, { success: false })
  await questions.send('Q3')
  expect(state().sendError?.message).toBe('Could not send your message. Please try again.')
})

// The question is taken off the quick chat and queued for the chat that the hand-off created, and
// no error is shown.
test('a question about a meeting that is gone moves into a full chat', async () => {
  posted = answer(404, { detail: 'No meeting found' })
  await open('Q2')
  expect(useAskKiroaPanelStore.getState().queuedPrompt).toEqual({ text: 'Q2', chatId: 'c1' })
  expect([texts(), state().sendError]).toEqual([['Q1', 'A1'], null])
})

// A 404 for the session on the first page reads as an empty history, so there is no load error and
// a question can be sent.
test('a session that was deleted elsewhere does not block its meeting', async () => {
  isSessionGone = true
  await open()
  expect([state().loadError, await questions.send('Q1')]).toEqual([null, true])
})

test('a conversation that was opened offline says so in plain words, and loads once the connection is back', async () => {
  isOffline = true
  await open()
  expect(state().loadError?.message).toBe("Couldn't load this conversation.")
  isOffline = false
  questions.refresh()
  await pass()
  expect([state().loadError, texts()]).toEqual([null, ['Q1', 'A1']])
})

// The post never settles, and loading the unsent words again stands for a new page. The history
// already holds an older Q1, which must not count as this one; only the second Q1 empties the
// field.
test('a question whose page went before the backend had answered is in its field again until the history has it', async () => {
  loadUnsentWords('acme:ann')
  await open()
  writeWords('meeting', 'Q1 ')
  posted = new Promise(() => {})
  void questions.send(sendWords('meeting'))
  questions.dispose()
  loadUnsentWords('acme:ann')
  await open()
  expect(readWords('meeting')).toBe('Q1')
  rows = storedRows('Q1', 'A1', 'Q1')
  questions.refresh()
  await pass()
  expect(readWords('meeting')).toBe('')
})

// Disposing comes before the reply, yet the accepted question must still be struck from the unsent
// words, or the next page would offer it again.
test('a question that arrives after its chat has gone is not in its field again', async () => {
  loadUnsentWords('acme:ann')
  await open()
  writeWords('meeting', 'Q2')
  const sending = questions.send(sendWords('meeting'))
  questions.dispose()
  await sending
  loadUnsentWords('acme:ann')
  expect(readWords('meeting')).toBe('')
})
