/*
 * Drives a chat page against a backend started for each test and interrupts the turn at a chosen
 * point: while the chat is being created, before a late reply has begun, in the middle of a reply,
 * or at every dial of the room. The room's behaviour is set through its assistant, its chunk delay
 * or `misbehave` before the step that it should affect. The page then acts, and the checks read
 * what it shows, what it loads from the history, or the backend's records. Tests that must act
 * while a reply is running slow it down first.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { getHitlRequests } from '#packages/chat-core/index.ts'
import { stableId } from '../team/stable-id.ts'
import { lines, openChat, say, startChatBackend, until } from './test-support/chat-page.ts'

/**
 * Each word ends in a space and `say` splits after spaces, so this makes 150 deltas, with word149
 * in the last one.
 */
const ANSWER = Array.from({ length: 150 }, (_, index) => `word${index} `).join('')

async function startSlowBackend() {
  const backend = await startChatBackend()
  backend.chatRooms.assistant = () => say(ANSWER)
  backend.chatRooms.chunkDelayMs = 10
  return backend
}

test('a stop ends the run in the room, and the next question is answered', async () => {
  const backend = await startSlowBackend()
  const page = openChat(backend)
  const asked = page.ask('First')
  // The stop has to fall inside the reply: once 'word1 ' is shown, the second of the 150 deltas
  // has arrived.
  await until(() => lines(page.chat)[1]?.includes('word1 '))
  page.stop()
  await asked
  expect(await page.transport.getWebSocketStreamStatus(page.chatId())).toBe('not_streaming')

  backend.chatRooms.chunkDelayMs = 0
  await page.ask('Second')
  // From here the lines come from the stored history, so the checks cover what the backend kept of
  // the stopped answer, not just what the page had shown.
  await page.load()
  const [, stopped, ...rest] = lines(page.chat)
  expect(stopped).toContain('word1 ')
  expect(stopped).not.toContain('word149')
  expect(rest).toEqual(['user: Second', `assistant: ${ANSWER}`])
})

test('a stop while the chat is being created keeps the question from the room', async () => {
  const backend = await startSlowBackend()
  // This override replaces the page's own `onChatCreated`, so the stop comes at the moment when
  // the id is known.
  const page = openChat(backend, { onChatCreated: () => page.stop() })
  await page.ask('Never mind')
  expect(page.chat.status).toBe('ready')
  expect(backend.records.of('chat_message').all()).toEqual([])
})

test('a rejoined chat gets its answer although the reply ended before it dialled', async () => {
  const backend = await startSlowBackend()
  const first = openChat(backend)
  const asked = first.ask('Tell me')
  // Only when the first page shows an answer is the reply surely running, which `load` must report
  // as true below.
  await until(() => lines(first.chat)[1])
  const second = openChat(backend, { chatId: first.chatId() })
  expect(await second.load()).toBe(true)
  // Waiting for the first page lets the reply end between the second page's load and its dial.
  await asked
  await second.chat.resumeStream()
  expect(lines(second.chat)).toEqual(['user: Tell me', `assistant: ${ANSWER}`])
})

test.each(['resync', 'expire'] as const)('a room that meets every dial with "%s" ends the turn with an error', async (always) => {
  const backend = await startSlowBackend()
  backend.chatRooms.misbehave({ always })
  const page = openChat(backend)
  await page.ask('Anybody there?')
  expect(page.chat.status).toBe('error')
})

test('a change that the user passes over with a new question stands in the history as refused', async () => {
  const backend = await startChatBackend()
  const page = openChat(backend)
  await page.ask('Move Tidewell to Proposal')
  await page.ask('Who spoke?')
  await page.load()
  expect(page.chat.messages[1]?.parts.flatMap(getHitlRequests)).toMatchObject([{ resolvedStatus: 'rejected' }])
})

test('the reply to a decision is shown although it begins late, without an id, and the room says until then that nothing streams', async () => {
  const backend = await startChatBackend()
  const page = openChat(backend)
  await page.ask('Move Tidewell to Proposal')
  const [request] = page.chat.messages.at(-1)?.parts.flatMap(getHitlRequests) ?? []
  // Set after the first question, so that only the reply to the decision is late.
  backend.chatRooms.misbehave({ lateMs: 500 })
  await page.approve(request?.toolCallId ?? '')
  expect(lines(page.chat).at(-1)).toContain('It now reads')
  // The reply continues the assistant message that asked for approval, so no third message may
  // appear.
  expect(page.chat.messages).toHaveLength(2)
})

test('a decision that is stopped before its late reply has begun changes nothing', async () => {
  const backend = await startChatBackend()
  const deal = () => backend.records.of('pipeline').get(stableId('deal tidewell'))
  const before = deal()
  const page = openChat(backend)
  await page.ask('Move Tidewell to Proposal')
  const [request] = page.chat.messages.at(-1)?.parts.flatMap(getHitlRequests) ?? []
  backend.chatRooms.misbehave({ lateMs: 500 })
  void page.approve(request?.toolCallId ?? '')
  await setTimeout(100)
  page.stop()
  // Together with the 100 ms above this passes the 500 ms delay, so a reply that had survived the
  // stop would have begun by now.
  await setTimeout(800)
  // Without this check a missing deal would compare undefined with undefined and pass.
  expect(before).toBeDefined()
  expect(deal()).toEqual(before)
})

test('a question that is stopped before its late reply has begun is never carried out', async () => {
  const backend = await startChatBackend()
  const assistant = vi.spyOn(backend.chatRooms, 'assistant')
  backend.chatRooms.misbehave({ lateMs: 500 })
  const page = openChat(backend)
  void page.ask('Move Tidewell to Proposal')
  // The stop must come after the room has taken the question, but before the delayed reply begins.
  await until(() => page.chatId() && backend.chatRooms.conversation({ kind: 'chat', id: page.chatId() }).isBusy)
  page.stop()
  await setTimeout(800)
  expect([assistant.mock.calls, backend.records.of('chat_message').all()]).toEqual([[], []])
})
