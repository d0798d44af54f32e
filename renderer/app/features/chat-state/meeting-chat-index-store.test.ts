/*
 * Checks the meeting chat index together with its stored form in localStorage: adopting the
 * earlier form, dropping damaged entries, and keeping a chat in step across meetings. Each test
 * goes through the store's actions and compares the state in memory, the stored JSON or both.
 */
import { beforeEach, expect, it } from 'vitest'
import { useMeetingChatIndexStore } from './meeting-chat-index-store.ts'
import { MEETING_CHAT_AFFINITY_STORAGE_KEY as KEY } from './stored-meeting-chat-index.ts'

/**
 * Taken once, which is enough for the actions, as they read the state through get(). The meetings
 * are replaced on each change and need a fresh read.
 */
const index = useMeetingChatIndexStore.getState()
const meetings = () => useMeetingChatIndexStore.getState().meetings
const stored = (): unknown => JSON.parse(localStorage.getItem(KEY)!)
const thread = (chatId: string, lastMessagedAt: string | null, title = chatId) => ({ chatId, title, lastMessagedAt })

beforeEach(() => {
  localStorage.clear()
  useMeetingChatIndexStore.setState(useMeetingChatIndexStore.getInitialState())
})

it("gives an earlier version's chats to the first user alone", () => {
  // The earlier form maps meeting ids to chat ids. The 5 is no string, so 'other' is dropped.
  localStorage.setItem(KEY, JSON.stringify({ m: 'c', other: 5 }))
  index.initializeIdentity('acme:ann')
  const adopted = { m: { lastChatId: 'c', threads: [thread('c', null, 'Previous chat')] } }
  expect(meetings()).toEqual(adopted)
  // Ann's load has already moved the old entry to her own key, so Bob starts empty and his save
  // leaves hers in place.
  index.initializeIdentity('acme:bob')
  index.upsertThread('n', thread('d', null))
  const bobs = { n: { lastChatId: 'd', threads: [thread('d', null)] } }
  expect(stored()).toEqual({ version: 2, identities: { 'acme:ann': { meetings: adopted }, 'acme:bob': { meetings: bobs } } })
})

it('reads what is sound of a damaged index', () => {
  // Of the two 'a' the later one wins. 'c' has an unknown agent, 'd' lacks lastMessagedAt, and the
  // last two have no usable id.
  const threads = [
    thread('a', null, 'first'),
    { ...thread('b', '2026-01'), agent: 'meeting-qa' },
    thread('a', null, 'second'),
    { ...thread('c', '2026-02'), agent: 'other' },
    { chatId: 'd', title: '' },
    thread('', null),
    null
  ]
  localStorage.setItem(
    KEY,
    JSON.stringify({ version: 2, identities: { ann: { meetings: { m: { lastChatId: 'c', threads }, n: {}, o: [] } } } })
  )
  index.initializeIdentity('ann')
  // The stored last chat 'c' is gone, so the newest valid thread, 'b', takes its place.
  expect(meetings()).toEqual({
    m: { lastChatId: 'b', threads: [{ ...thread('b', '2026-01'), agent: 'fastMeetingQAChat' }, thread('a', null, 'second')] },
    n: { lastChatId: null, threads: [] }
  })
  localStorage.setItem(KEY, '{')
  index.initializeIdentity('ann')
  expect(meetings()).toEqual({})
})

it('follows a chat through all its meetings, once it is known whose it is', () => {
  index.upsertThread('m', thread('a', '2026-01'))
  expect([meetings(), stored()]).toEqual([{}, null])

  index.initializeIdentity('ann')
  index.upsertThread('m', { ...thread('a', '2026-01'), agent: 'fastMeetingQAChat' })
  // An undefined agent must not erase the one stored just before.
  index.upsertThread('m', { ...thread('a', '2026-01'), agent: undefined })
  index.upsertThread('m', thread('b', '2026-02'))
  index.upsertThread('n', thread('a', '2026-01'))
  index.updateThreadTitle('a', 'Pricing')
  index.touchThread('a', '2026-03')
  const touched = thread('a', '2026-03', 'Pricing')
  expect(meetings()).toEqual({
    m: { lastChatId: 'a', threads: [{ ...touched, agent: 'fastMeetingQAChat' }, thread('b', '2026-02')] },
    n: { lastChatId: 'a', threads: [touched] }
  })
  // 'n' loses its only thread and disappears; 'm' falls back to 'b'.
  index.removeChat('a')
  expect(stored()).toEqual({ version: 2, identities: { ann: { meetings: { m: { lastChatId: 'b', threads: [thread('b', '2026-02')] } } } } })
})
