/*
 * One test takes a single chat through its life against a started backend: asked, searched, rated,
 * taken over by another owner, and deleted. It reads the stored rows directly for what no answer
 * tells, such as how many messages and files remain.
 */
import { expect, test } from 'vitest'
import { openChat, startChatBackend } from './test-support/chat-page.ts'

test('a chat is found by its text, rated, hidden from others, and deleted with its messages and files', async () => {
  const backend = await startChatBackend()
  const { ask, chatId, client } = openChat(backend)
  await ask('Export the deals to a file.')
  const path = { chat_id: chatId() }
  const kept = () => [backend.records.of('chat_message').all().length, backend.records.of('chat_file').all().length]
  const search = async () => (await client.send('GET', '/api/v1/chat/_search?query=EXPORT')).body
  // The question and its reply are two messages, and the export leaves one file.
  expect(kept()).toEqual([2, 1])
  expect(await search()).toMatchObject([{ id: chatId() }])

  const reply = backend.records.of('chat_message').find(({ role }) => role === 'assistant')!
  const rate = () =>
    client.call('UserFeedbackService', 'upsertFeedback', { body: { entity_id: reply.id, entity_type: 'CHAT_MESSAGE', is_positive: true } })
  await rate()
  expect((await client.call('ChatService', 'listChatMessages', { path, body: {} })).body.list_data[1]?.data.feedback).toBe('positive')

  // Only the chat row changes hands; its messages stay as they are, so access has to follow the
  // chat's owner.
  backend.records.of('chat').change(chatId(), { user_id: 'somebody else' })
  expect(await search()).toEqual([])
  expect((await rate()).status).toBe(404)
  expect((await client.call('ChatService', 'deleteChat', { path })).status).toBe(404)

  backend.records.of('chat').change(chatId(), { user_id: client.userId })
  await client.call('ChatService', 'deleteChat', { path })
  expect(kept()).toEqual([0, 0])
})
