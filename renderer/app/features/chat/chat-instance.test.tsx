/*
 * Checks that a question about a meeting is neither lost nor left standing while its chat loads,
 * fails or has already been answered. The tests drive the chat store and the unsent words
 * directly, draw the chats with `Chats`, and answer requests through `fakeReplies`, whose result
 * tells what was sent to a path. The store outlives a single test, so the meeting chats are
 * cleared before each one.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { answer } from '../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../base/testing/signed-in-page.tsx'
import { useChatInstanceStore } from '../chat-state/chat-instance-store.ts'
import { clearFastMeetingQAChatState } from '../chat-state/clear-fast-meeting-qa-chat-state.ts'
import { setRecordedMeetingCheck } from '../chat-state/meeting-chat-agent.ts'
import { loadUnsentWords, readWords, sendWords, wordsAsked, writeWords } from '../chat-state/unsent-words.ts'
import { DockSlotContext, type DockSlotValue } from '../dock-state/dock-slot-context.ts'
import { ChatInstance } from './chat-instance.tsx'
import './quick-questions/fast-meeting-qa-chat-instance.tsx'
import { storedRows } from './testing/fake-transport.ts'

// Vitest hoists this call above the imports, so `ChatInstance` gets the fake transport when it
// loads. The factory imports the fake itself, because a normal import would not be ready at that
// point. The rest of the module stays real.
vi.mock('#packages/chat-core/index.ts', async (original) => ({
  ...(await original()),
  PartyKitAgentTransport: (await import('./testing/fake-transport.ts')).FakeTransport
}))

beforeEach(() => {
  clearFastMeetingQAChatState()
  setRecordedMeetingCheck(() => true)
})

/**
 * Each chat is drawn as active, because a `ChatInstance` that has never been active loads nothing.
 */
function Chats() {
  const { chatInstances } = useChatInstanceStore()
  return chatInstances.map((chat) => <ChatInstance key={chat.instanceId} {...chat} isActive />)
}

test('what is asked about a new note is asked about its meeting, once that is there', async () => {
  const sent = fakeReplies({
    '/qa/session': () => answer(200, { session_id: null }),
    '/qa': () => answer(200, { success: true }),
    '/meetings/_list': () => answer(200, { list_data: [] })
  })
  useChatInstanceStore.getState().openMeetingChat('new-note-1')
  renderSignedIn(<Chats />)
  fireEvent.change(await screen.findByRole('textbox'), { target: { value: 'Who spoke?' } })
  // The question was typed under the note's id and has to survive the change to the meeting 'm'.
  act(() => useChatInstanceStore.getState().meetingMade('new-note-1', 'm'))
  // Enter is pressed anew on each try, since an early press may come before the question can go
  // out. The array must match in length too, so a question sent twice fails here.
  await vi.waitFor(() => {
    fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
    expect(sent('/qa')).toMatchObject([{ question: 'Who spoke?' }])
  })
})

test('what is asked while the quick questions load is in its field again when they cannot, and Enter sends it once they can', async () => {
  let fail = () => {}
  // The session request hangs until `fail` is called, which holds the chat in its loading state. A
  // promise runs its executor at once, so `fail` is already the real one by the time it is used.
  let session = new Promise<ReturnType<typeof answer>>((resolve) => (fail = () => resolve(answer(500, {}))))
  const sent = fakeReplies({
    '/qa/session': () => session,
    '/qa': () => answer(200, { success: true }),
    '/meetings/_list': () => answer(200, { list_data: [] })
  })
  useChatInstanceStore.getState().openMeetingChat('m')
  renderSignedIn(<Chats />)
  const field = await screen.findByRole<HTMLTextAreaElement>('textbox')
  fireEvent.change(field, { target: { value: 'Who spoke?' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  // Enter takes the words out of the field although the session has not answered yet.
  expect(readWords('m')).toBe('')
  fail()
  await screen.findByText('Retry')
  await vi.waitFor(() => expect(readWords('m')).toBe('Who spoke?'))

  // The reply function reads `session` at each request, so the next one gets this promise and
  // succeeds.
  session = Promise.resolve(answer(200, { session_id: null }))
  fireEvent.keyDown(field, { key: 'Enter' })
  await vi.waitFor(() => expect(sent('/qa')).toMatchObject([{ question: 'Who spoke?' }]))
})

test('a question that had arrived when its page went does not stand in the closed dock', async () => {
  loadUnsentWords('acme:ann')
  writeWords('m', 'Who spoke?')
  wordsAsked('m', sendWords('m'), 's1', 0)
  // Loading the same user's words again plays the part of a page that went away: the question was
  // asked, but nothing has confirmed it, so it is back in its field.
  loadUnsentWords('acme:ann')
  expect(readWords('m')).toBe('Who spoke?')
  fakeReplies({
    '/qa/session': () => answer(200, { session_id: 's1' }),
    '/messages/_list': () => answer(200, { list_data: storedRows('Who spoke?', 'Dana').map((data) => ({ data })) }),
    '/meetings/_list': () => answer(200, { list_data: [] })
  })
  useChatInstanceStore.getState().openMeetingChat('m')
  // A closed dock normally keeps a chat from loading. Here the question that is back in its field
  // makes `ChatInstance` load all the same, since only the history can tell whether it arrived.
  const closedDock = { isChatExpanded: false, composerNode: document.body } as Partial<DockSlotValue> as DockSlotValue
  renderSignedIn(
    <DockSlotContext value={closedDock}>
      <Chats />
    </DockSlotContext>
  )
  // The stored history holds the question with its answer, so the field has to let go of it.
  await vi.waitFor(() => expect(readWords('m')).toBe(''))
})
