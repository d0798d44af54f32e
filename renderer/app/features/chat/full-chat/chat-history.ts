import { createStore } from 'zustand'
import type { BackendChatMessage, Chat, HydrationSinks, PartyKitChatTransport } from '#packages/chat-core/index.ts'
import { ChatService } from '#packages/openapi-client/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isRunning } from '../../chat-state/chat-instances.ts'
import { askRoom, withChatHydrationTimeout, type RoomStatus } from '../instance/room-access.ts'

const ROOM_RECHECK_MS = 10_000

class ChatGoneError extends Error {}

interface ChatHistoryOptions {
  engine: Chat
  transport: PartyKitChatTransport
  sinks: HydrationSinks
  getChatId: () => string | null
  /** The history is on screen; this is what the room said just before. */
  onLoaded: (room: RoomStatus) => void
  /** The backend no longer has the chat. */
  onGone: (chatId: string) => void
}

/** Loads a chat's stored messages, but never over a turn that is running: then it loads them when the turn has ended. */
export class ChatHistory {
  /** `hydrationFailed` stays until a load has succeeded. */
  readonly state = createStore(() => ({ isLoadingMessages: false, hydrationFailed: false, timesLoaded: 0 }))
  readonly #options: ChatHistoryOptions
  #run = 0
  #isDue = false
  #recheck: ReturnType<typeof setTimeout> | undefined

  constructor(options: ChatHistoryOptions) {
    this.#options = options
    const { engine } = options
    engine['~registerStatusCallback'](() => {
      if (isRunning(engine.status)) this.#yieldToTurn()
      else if (this.#isDue && engine.status === 'ready') this.load()
    })
  }

  readonly load = (): void => {
    const chatId = this.#options.getChatId()
    this.#isDue = isRunning(this.#options.engine.status)
    if (chatId && !this.#isDue) detach(this.#load(chatId), 'load a chat')
  }

  /** Loads, and waits until that or a later load has succeeded. */
  reload(): Promise<void> {
    return new Promise((resolve) => {
      const stop = this.state.subscribe((now, before) => {
        if (now.timesLoaded === before.timesLoaded) return
        stop()
        resolve()
      })
      this.load()
    })
  }

  dispose(): void {
    this.#run++
    this.#isDue = false
    clearTimeout(this.#recheck)
  }

  async #load(chatId: string): Promise<void> {
    const { transport, sinks, onLoaded, onGone } = this.#options
    const run = ++this.#run
    this.state.setState({ isLoadingMessages: true })
    try {
      const room = await askRoom(() => transport.getWebSocketStreamStatus(chatId))
      const rows = await fetchChatMessages(chatId)
      if (run !== this.#run) return
      transport.hydrate(rows, sinks, { streamInFlight: room === 'streaming' })
      this.state.setState(({ timesLoaded }) => ({ isLoadingMessages: false, hydrationFailed: false, timesLoaded: timesLoaded + 1 }))
      if (room === 'unknown' && rows.length > 0) this.#loadOnceRoomAnswers(chatId, run)
      onLoaded(room)
    } catch (error) {
      if (run !== this.#run) return
      this.state.setState({ isLoadingMessages: false, hydrationFailed: true })
      if (error instanceof ChatGoneError) onGone(chatId)
    }
  }

  /** The last answer may be only half, as long as the room has not said otherwise. */
  #loadOnceRoomAnswers(chatId: string, run: number): void {
    const ask = async () => {
      const room = await askRoom(() => this.#options.transport.getWebSocketStreamStatus(chatId))
      if (run !== this.#run) return
      if (room === 'unknown') this.#loadOnceRoomAnswers(chatId, run)
      else this.load()
    }
    clearTimeout(this.#recheck)
    this.#recheck = setTimeout(() => detach(ask(), "ask a chat's room"), ROOM_RECHECK_MS)
  }

  #yieldToTurn(): void {
    if (!this.state.getState().isLoadingMessages) return
    this.#run++
    this.#isDue = true
    this.state.setState({ isLoadingMessages: false })
  }
}

/** Rejects on an answer without a list: taken for an empty one, it would wipe the conversation. */
export async function fetchChatMessages(chatId: string): Promise<BackendChatMessage[]> {
  const request = ChatService.listChatMessagesApiV1ChatChatIdMessagesListPost({ path: { chat_id: chatId }, body: {} })
  const { data, response } = await withChatHydrationTimeout(request)
  if (response?.status === 404) throw new ChatGoneError('The chat no longer exists')
  if (!Array.isArray(data?.list_data)) throw new Error('Failed to load chat messages')
  return data.list_data.map((entry) => entry.data)
}
