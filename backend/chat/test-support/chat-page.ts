/*
 * Gives tests a backend and pages without a browser. `startChatBackend` comes first, because it
 * sets the globals that stand in for the page's surroundings. Each opener then builds a transport
 * and a `Chat` on top of it; as the transport needs the chat too, it reaches it through a getter
 * that is called only later. Replies stream through the transport, while history is fetched with a
 * `TestClient`, and the end of the test closes both backend and transports.
 */
import { onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import {
  Chat,
  isContinuedReplyStart,
  PartyKitAgentTransport,
  PartyKitChatTransport,
  type ChatChunk,
  type ChatTransportOptions,
  type UIMessage
} from '#packages/chat-core/index.ts'
import { startBackend, type Backend } from '../../start-backend.ts'
import { TestClient } from '../../test-client.ts'

const SHORT_WAITS = { heartbeatIntervalMs: 150, redialDelayMs: 5, silenceCheckMs: 100 }

/**
 * Polls every 5 ms until the check gives a truthy value, and fails the test after 20 seconds.
 */
export const until = (check: () => unknown) => vi.waitUntil(check, { timeout: 20_000, interval: 5 })

/** A backend that answers at full speed, and the two things that a page has and Node lacks: sockets and the way to the backend. */
export async function startChatBackend(): Promise<Backend> {
  const backend = await startBackend()
  backend.chatRooms.chunkDelayMs = 0
  const client = new TestClient(backend)
  vi.stubGlobal('WebSocket', WebSocket)
  vi.stubGlobal('desktopBridge', {
    async apiFetch({ url, method, body }: { url: string; method: string; body?: string }) {
      // The page speaks in JSON text and the client in values, so the body is parsed on the way in
      // and written out again on the way back.
      const reply = await client.send(method, url.replace('/api/desktop-bff', ''), body ? JSON.parse(body) : undefined)
      return { status: reply.status, statusText: '', headers: {}, body: JSON.stringify(reply.body) }
    }
  })
  onTestFinished(() => backend.close())
  return backend
}

/**
 * Splitting behind each space keeps it with its word: 'a b ' becomes 'a ' and 'b ', and the deltas
 * joined give the text again.
 */
export function* say(text: string, id = 'text'): Iterable<ChatChunk> {
  yield { type: 'text-start', id }
  for (const delta of text.split(/(?<= )/)) yield { type: 'text-delta', id, delta }
  yield { type: 'text-end', id }
}

/** Each message as its role and its text. */
export function lines({ messages }: { messages: UIMessage[] }): string[] {
  // Parts other than text count as empty, so a tool call between two texts leaves no trace in the
  // line.
  return messages.map(({ role, parts }) => `${role}: ${parts.map((part) => (part.type === 'text' ? part.text : '')).join('')}`)
}

function pageBasics(backend: Backend, getChat: () => Chat) {
  const client = new TestClient(backend)
  const issueCookie = () => backend.realtimeSessions.issue({ userId: client.userId }).secret
  // An object rather than a plain string, so that a test can swap the cookie and the next
  // `getAuthToken` returns the new one.
  const session = { cookie: issueCookie() }
  const options = {
    getHost: () => new URL(backend.origin).host,
    getAuthToken: () => session.cookie,
    getMessages: () => getChat().messages,
    resumeStream: () => void getChat().resumeStream(),
    hydrationSinks: { setMessages: (messages: UIMessage[]) => void (getChat().messages = messages) },
    timing: SHORT_WAITS
  }
  return { client, session, issueCookie, options }
}

/** The real engine on the real transport, wired as a chat instance wires them. */
export function openChat(backend: Backend, { chatId, ...overrides }: { chatId?: string } & Partial<ChatTransportOptions> = {}) {
  const { client, session, issueCookie, options } = pageBasics(backend, () => chat)
  const history = async (chat_id: string) => {
    const { body } = await client.call('ChatService', 'listChatMessages', { path: { chat_id }, body: {} })
    return body.list_data.map(({ data }) => data)
  }
  const transport = new PartyKitChatTransport({
    ...options,
    clientType: 'chat_ui',
    // Read anew at each call: a page opened without an id gets one when its first question has
    // created the chat.
    getChatId: () => chatId,
    onChatCreated: (id) => (chatId = id),
    fetchChatMessages: history,
    refreshAuthToken: async () => issueCookie(),
    onBackgroundToolCall: () => {},
    onUnclaimedStream: ({ firstChunk }) => {
      const isOurs = chat.status === 'ready' && isContinuedReplyStart({ firstChunk, messages: chat.messages })
      // Resuming waits for a microtask, so that this handler has first returned its claim on the
      // stream.
      if (isOurs) queueMicrotask(options.resumeStream)
      return isOurs
    },
    ...overrides
  })
  const chat: Chat = new Chat({ transport })
  onTestFinished(() => transport.dispose())

  return {
    chat,
    transport,
    client,
    session,
    chatId: () => chatId ?? '',
    ask: (text: string) => chat.sendMessage({ text }),
    // The decision goes out through the transport and not as a message, so the chat has to resume
    // the stream to receive the reply.
    approve(toolCallId: string) {
      const data = { [toolCallId]: { type: 'tool_approved', tool_name: 'update', modified_args: null } as const }
      transport.sendDeferredToolResponse({ type: 'deferred_tool_response', agent_name: 'test', data })
      return chat.resumeStream()
    },
    stop: () => transport.requestUserStop(),
    /** Loads the history, and answers whether a reply is running. */
    async load() {
      // The status is asked before the history. The other way round, a reply that ended in between
      // would leave half an answer in the history and a status that says nothing is left to fetch.
      const streamInFlight = (await transport.getWebSocketStreamStatus(chatId ?? '')) === 'streaming'
      transport.hydrate(await history(chatId ?? ''), options.hydrationSinks, { streamInFlight })
      return streamInFlight
    }
  }
}

/** The same for a meeting's quick questions. */
export function openQuickQuestions(backend: Backend, meeting_id: string) {
  const { client, options } = pageBasics(backend, () => chat)
  // The page makes up the id; the backend creates the session with the first question.
  const session_id = crypto.randomUUID()
  const errors: string[] = []
  const transport = new PartyKitAgentTransport({
    ...options,
    clientType: 'agent_ui',
    getAgentId: () => session_id,
    getAgentName: () => 'MeetingQaAgent',
    multiTurnStream: true,
    onErrorFrame: (text) => errors.push(text),
    fetchAgentMessages: async () => {
      const request = { path: { session_id }, body: { cursor: { page_size: 100 } } }
      return (await client.call('AgentSessionService', 'listAgentSessionMessages', request)).body.list_data.map(({ data }) => data)
    }
  })
  const chat: Chat = new Chat({ transport })
  onTestFinished(() => transport.dispose())
  // The question bypasses the chat engine, so it is added to the messages by hand. This doesn't
  // wait for the answer: the caller has to resume the stream for it.
  const post = async (question: string) => {
    chat.messages = [...chat.messages, { id: crypto.randomUUID(), role: 'user', parts: [{ type: 'text', text: question }] }]
    await client.call('MeetingService', 'askMeetingQa', { path: { meeting_id }, body: { question, session_id } })
  }
  return { chat, transport, client, session_id, errors, post }
}
