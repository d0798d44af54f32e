import { randomUUID } from 'node:crypto'
import {
  ChatDataPartType,
  isRequestContent,
  isUnanswered,
  type ChatChunk,
  type DeferredToolAnswer
} from '#packages/chat-core/model/index.ts'
import type { ListParts } from '../lists/list-parts.ts'
import type { UserRecord } from '../storage/object-records.ts'
import type { AnsweredToolCall, Assistant, AssistantTurn } from './assistant-turn.ts'
import type { ChatMessageRecord } from './chat-records.ts'
import { messagesOf, newMessage, outputPath, textOf, titleFor } from './conversations.ts'
import { StoredReply } from './stored-reply.ts'
import { StreamRoom } from './stream-room.ts'

export type Question = Pick<ChatMessageRecord, 'content' | 'page' | 'message_request_id'>

/** Who makes the replies, and at what pace. */
interface Speaker {
  assistant: Assistant
  /** How late a reply begins, which then does not say which it is. */
  lateMs: number
  pause(): Promise<unknown>
}

/** A chat or an agent session while the backend runs: it takes questions and decisions, and has the assistant reply into its room. */
export class Conversation {
  readonly room: StreamRoom
  readonly #parts: ListParts
  readonly #speaker: Speaker
  readonly #id: string
  readonly #kind: AssistantTurn['kind']
  /** Also of questions that wait for their turn and are not stored yet. */
  readonly #requestIds = new Set<string | undefined>()
  #lateBeginning: NodeJS.Timeout | undefined

  constructor(parts: ListParts, speaker: Speaker, kind: AssistantTurn['kind'], id: string) {
    this.#parts = parts
    this.#speaker = speaker
    this.#id = id
    this.#kind = kind
    this.room = new StreamRoom({ isMultiTurn: kind === 'meeting_qa' })
    for (const { message_request_id } of this.#messages()) this.#requestIds.add(message_request_id)
  }

  /** Whether a reply is running, or yet to begin. */
  get isBusy(): boolean {
    return this.room.isStreaming || this.#lateBeginning !== undefined
  }

  /** Starts a reply, unless the request has come before. */
  ask(user: UserRecord, question: Question, { interrupts = false } = {}): 'taken' | 'repeat' {
    const { message_request_id: requestId = randomUUID() } = question
    if (this.#requestIds.has(requestId)) return 'repeat'
    this.#requestIds.add(requestId)
    if (interrupts) this.room.stop()
    this.#enqueue(requestId, (stopped) => {
      this.#refuseWhatWaits()
      this.#store(newMessage(this.#id, 'user', question))
      return this.#reply(user, newMessage(this.#id, 'assistant'), [], stopped)
    })
    return 'taken'
  }

  /** Records what the user said to the calls that wait in the last reply, and has that reply go on. A first answer is final. */
  answer(user: UserRecord, answers: Record<string, DeferredToolAnswer>): 'taken' | 'repeat' | 'unknown' {
    const reply = this.#messages().at(-1)
    const requests = reply?.content.filter(isRequestContent).filter(({ tool_id }) => Object.hasOwn(answers, tool_id)) ?? []
    if (!reply || requests.length === 0) return 'unknown'
    const answered = requests.filter(isUnanswered).flatMap((request): AnsweredToolCall[] => {
      const answer = answers[request.tool_id]
      if (!answer) return []
      if (answer.type === 'external_tool_result') Object.assign(request, { output: answer.output ?? '' })
      else Object.assign(request, { approved: answer.type === 'tool_approved', denial_reason: 'reason' in answer ? answer.reason : null })
      return [{ toolCallId: request.tool_id, toolName: request.tool_name, input: request.args ?? {}, answer }]
    })
    if (answered.length === 0) return 'repeat'
    this.#store(reply)
    this.#enqueue(randomUUID(), (stopped) => this.#reply(user, reply, answered, stopped))
    return 'taken'
  }

  /** Only a stop that names no stream reaches a reply that has not begun. */
  stop(streamId?: string): void {
    if (streamId === undefined) {
      clearTimeout(this.#lateBeginning)
      this.#lateBeginning = undefined
    }
    this.room.stop(streamId)
  }

  /** A change that the user has passed over is not made. Left undecided, it would read in the history like one that was. */
  #refuseWhatWaits(): void {
    const reply = this.#messages().at(-1)
    const waiting = reply?.content.filter(isRequestContent).filter(isUnanswered) ?? []
    for (const request of waiting) request.approved = false
    if (reply && waiting.length > 0) this.#store(reply)
  }

  #enqueue(requestId: string, chunks: Parameters<StreamRoom['enqueue']>[1]): void {
    const { lateMs } = this.#speaker
    const begin = () => {
      this.#lateBeginning = undefined
      this.room.enqueue(this.#kind === 'chat' ? requestId : this.#id, chunks)
    }
    if (lateMs > 0) this.#lateBeginning = setTimeout(begin, lateMs)
    else begin()
  }

  #messages(): ChatMessageRecord[] {
    return messagesOf(this.#parts.records, this.#id)
  }

  /** A chat may be deleted while its reply runs. */
  #store(message: ChatMessageRecord): void {
    const { records } = this.#parts
    if (records.of(this.#kind === 'chat' ? 'chat' : 'agent_session').get(this.#id)) records.of('chat_message').put(message)
  }

  async *#reply(user: UserRecord, row: ChatMessageRecord, answered: AnsweredToolCall[], stopped: AbortSignal): AsyncIterable<ChatChunk> {
    const { records } = this.#parts
    const turn = this.#describeTurn(user, row, answered)
    const stored = new StoredReply(row)
    const isNewlyTitled = this.#touchChat(turn.question)
    yield { type: 'start', messageId: this.#speaker.lateMs > 0 ? undefined : row.id }
    // A user who has been waiting to stop the reply can do so before the assistant does anything.
    await this.#speaker.pause()
    if (isNewlyTitled) yield { type: ChatDataPartType.ChatTitleUpdated, data: {}, transient: true }
    try {
      for await (const chunk of stopped.aborted ? [] : this.#speaker.assistant(turn)) {
        stored.add(chunk)
        // The row grows in place; writing it down for every word would fill the journal.
        if (!chunk.type.endsWith('-delta') && row.content.length > 0) this.#store(row)
        yield chunk
        await this.#speaker.pause()
        if (stopped.aborted) break
      }
    } finally {
      if (row.content.length > 0) this.#store(row)
      await records.saved()
    }
    yield { type: 'finish' }
  }

  /** Moves the chat to the top of the list, and answers whether it got its title. */
  #touchChat(question: string): boolean {
    const chats = this.#parts.records.of('chat')
    const chat = this.#kind === 'chat' ? chats.get(this.#id) : undefined
    if (!chat) return false
    const now = new Date().toISOString()
    chats.change(chat.id, { title: chat.title ?? titleFor(question), last_messaged_at: now, updated_at: now })
    return chat.title === null
  }

  #describeTurn(user: UserRecord, reply: ChatMessageRecord, answered: AnsweredToolCall[]): AssistantTurn {
    const { records } = this.#parts
    const history = this.#messages()
    const question = history.findLast(({ role }) => role === 'user')
    const page = question?.page ?? null
    const meetingOfPage = page?.type === 'meeting' ? page.entity?.id : undefined
    return {
      parts: this.#parts,
      user,
      kind: this.#kind,
      meetingId: (this.#kind === 'chat' ? meetingOfPage : records.of('agent_session').get(this.#id)?.meeting_id) ?? null,
      page,
      question: question ? textOf(question) : '',
      answered,
      history,
      textOffset: Array.from(textOf(reply)).length,
      writeFile: (name, content) => {
        const path = outputPath(name)
        records.of('chat_file').put({ id: this.#id + path, chat_id: this.#id, path, content })
      }
    }
  }
}
