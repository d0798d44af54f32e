import { setImmediate, setTimeout } from 'node:timers/promises'
import { WebSocketServer, type WebSocket } from 'ws'
import { REQUEST_COMPLETED_RESYNC_REASON } from '#packages/chat-core/model/index.ts'
import { assistant } from '../assistant/assistant.ts'
import type { ListParts } from '../lists/list-parts.ts'
import type { RoomRequest } from '../realtime/room-request.ts'
import type { Secrets } from '../sign-in/secrets.ts'
import type { UserRecord } from '../storage/object-records.ts'
import { unattended } from '../unattended.ts'
import type { Assistant, AssistantTurn } from './assistant-turn.ts'
import type { ChatTroubleOrder, Trouble } from './chat-trouble.ts'
import { ClientFrame } from './client-frames.ts'
import { Conversation } from './conversation.ts'
import { Visitor } from './visitor.ts'

const AGENT_ROOM_PREFIX = 'agent.MeetingQaAgent.'

/** A conversation as the address of a room names it. */
interface Address {
  kind: AssistantTurn['kind']
  id: string
}

export function addressOf(party: string, room: string): Address | undefined {
  if (party === 'chat') return { kind: 'chat', id: room }
  return party === 'agent' && room.startsWith(AGENT_ROOM_PREFIX)
    ? { kind: 'meeting_qa', id: room.slice(AGENT_ROOM_PREFIX.length) }
    : undefined
}

/** The door of the chat rooms and the agent rooms: a conversation is open to its owner only, for as long as the cookie is valid. */
export class ChatRooms {
  /** Tests put in one of their own. */
  assistant: Assistant = assistant
  /** The time between two chunks of a reply. */
  chunkDelayMs = 12
  readonly #parts: ListParts
  readonly #realtimeSessions: Secrets<{ userId: string }>
  readonly #webSockets = new WebSocketServer({ noServer: true })
  readonly #conversations = new Map<string, Conversation>()
  #trouble: ChatTroubleOrder = {}

  constructor(parts: ListParts, realtimeSessions: Secrets<{ userId: string }>) {
    this.#parts = parts
    this.#realtimeSessions = realtimeSessions
  }

  conversation({ kind, id }: Address): Conversation {
    const key = `${kind} ${id}`
    const conversation = this.#conversations.get(key) ?? new Conversation(this.#parts, this, kind, id)
    this.#conversations.set(key, conversation)
    return conversation
  }

  userOf(cookie: string): UserRecord | undefined {
    const { records } = this.#parts
    return records.of('user').get(this.#realtimeSessions.read(cookie)?.userId ?? '')
  }

  /** Undefined for a conversation that does not exist, or not yet. */
  ownerOf({ kind, id }: Address): string | undefined {
    const { records } = this.#parts
    return records.of(kind === 'chat' ? 'chat' : 'agent_session').get(id)?.user_id
  }

  connect(party: string, { request, socket, head, room, query }: RoomRequest): void {
    const address = addressOf(party, decodeURIComponent(room))
    const cookie = query.get('session') ?? ''
    const user = this.userOf(cookie)
    // The room of a chat may be dialled while its first question is typed, before there is a chat.
    if (!address || (user && (this.ownerOf(address) ?? user.id) !== user.id)) return void socket.end('HTTP/1.1 404 Not Found\r\n\r\n')
    if (this.#trouble.always === 'drop') return void socket.destroy()
    this.#webSockets.handleUpgrade(request, socket, head, (webSocket) => {
      // A connection that breaks is closed too, and that is all there is to do.
      webSocket.on('error', () => {})
      const visitor = new Visitor(webSocket, cookie, {
        troubleAt: (seq) => this.#takeCut(seq),
        revoke: (revoked) => this.#realtimeSessions.take(revoked)
      })
      if (!user) return visitor.refuseCredential()
      if (this.#trouble.always) visitor.suffer(this.#trouble.always)
      this.#admit(webSocket, visitor, user, address)
      this.conversation(address).room.join(visitor, {
        streamId: query.get('last_stream_id') ?? '',
        seq: Number(query.get('last_seq') ?? -1)
      })
    })
  }

  /** Makes trouble, for tests of how the app bears it. Without arguments it ends the trouble. */
  misbehave(order: ChatTroubleOrder = {}): void {
    this.#trouble = structuredClone(order)
  }

  /** How many of the ordered cuts have not happened yet. */
  get cutsLeft(): number {
    return this.#trouble.cuts?.length ?? 0
  }

  get lateMs(): number {
    return this.#trouble.lateMs ?? 0
  }

  pause(): Promise<void> {
    return this.chunkDelayMs > 0 ? setTimeout(this.chunkDelayMs) : setImmediate()
  }

  stopAll(): void {
    for (const { room } of this.#conversations.values()) room.stop()
  }

  #takeCut(seq: number): Trouble | undefined {
    const { cuts = [] } = this.#trouble
    const index = cuts.findIndex(({ atSeq }) => atSeq === seq)
    return index < 0 ? undefined : cuts.splice(index, 1)[0]?.trouble
  }

  #admit(webSocket: WebSocket, visitor: Visitor, user: UserRecord, address: Address): void {
    webSocket.on('close', () => this.conversation(address).room.leave(visitor))
    webSocket.on('message', (data: Buffer) => {
      if (!visitor.isServed) return
      const text = data.toString()
      if (text === 'ping') return visitor.send('pong')
      const frame = readFrame(text)
      if (!frame) return visitor.sendError('The message could not be understood.')
      if (frame.type === 'session:refresh') visitor.cookie = frame.sessionCookie
      if (this.userOf(visitor.cookie)?.id !== user.id) return visitor.refuseCredential()
      if (frame.type === 'session:refresh') return
      if (this.ownerOf(address) !== user.id) return visitor.sendError('This conversation no longer exists.')
      unattended('take a message in a chat', () => this.#carryOut(frame, visitor, user, this.conversation(address)))
    })
  }

  #carryOut(
    frame: Exclude<ClientFrame, { type: 'session:refresh' }>,
    visitor: Visitor,
    user: UserRecord,
    conversation: Conversation
  ): void {
    if (frame.type === 'stop') return conversation.stop(frame.stream_id)
    let result
    if (frame.type === 'deferred_tool_response') result = conversation.answer(user, frame.data)
    else {
      const { messages, application_context, message_request_id, mid_turn } = frame.payload
      const question = { content: messages[0].content, page: application_context?.page, message_request_id }
      result = conversation.ask(user, question, { interrupts: mid_turn })
    }
    if (result === 'unknown') visitor.sendError('Nothing waits for this answer any more.')
    // Who asks again after the reply has ended would wait for ever.
    if (result === 'repeat' && !conversation.isBusy && !visitor.hasHeardStream) visitor.askToResync(REQUEST_COMPLETED_RESYNC_REASON)
  }
}

function readFrame(text: string): ClientFrame | undefined {
  try {
    return ClientFrame.parse(JSON.parse(text))
  } catch {
    return undefined
  }
}
