import { ChatScheduleService, ChatService } from '#packages/openapi-client/index.ts'
import type { RoomConnection } from '../room/room-connection.ts'
import type { ChatTransportLogger } from '../room/room-log.ts'
import type { ChatTransportOptions } from './transport-options.ts'

const DRAFT_SOCKET_IDLE_MS = 60_000
const DRAFT_REDIAL_MIN_MS = 5000

interface NewChatOwner {
  options: ChatTransportOptions
  connection: RoomConnection
  log: ChatTransportLogger
  onCreated(chatId: string): void
  /** Nobody has typed for a while, and the draft's socket is still there. */
  onDraftUnused(): void
}

/** A chat that the backend does not have yet. Its room can be dialled ahead, under an id that is picked here. */
export class NewChat {
  readonly #owner: NewChatOwner
  #draft: { draftChatId: string; draftDialedAt: number; draftIdleTimer?: ReturnType<typeof setTimeout> } | undefined
  #creating: Promise<string> | undefined

  constructor(owner: NewChatOwner) {
    this.#owner = owner
  }

  /** Dials the room while the first question is being typed. */
  prepare(): void {
    const { connection, onDraftUnused } = this.#owner
    const draft = (this.#draft ??= { draftChatId: crypto.randomUUID(), draftDialedAt: -Infinity })
    if (!connection.hasSocketFor(draft.draftChatId) && Date.now() - draft.draftDialedAt >= DRAFT_REDIAL_MIN_MS) {
      draft.draftDialedAt = Date.now()
      // The first question dials for itself if this fails.
      connection.connectWebSocket(draft.draftChatId).catch(() => {})
    }
    clearTimeout(draft.draftIdleTimer)
    draft.draftIdleTimer = setTimeout(() => {
      if (connection.hasSocketFor(this.takeDraftId() ?? null)) onDraftUnused()
    }, DRAFT_SOCKET_IDLE_MS)
  }

  takeDraftId(): string | undefined {
    const draft = this.#draft
    clearTimeout(draft?.draftIdleTimer)
    this.#draft = undefined
    return draft?.draftChatId
  }

  /** Answers the new chat's id. A question that follows a stopped one joins the creation that is still under way. */
  create(scheduleTestRunId: string | undefined): Promise<string> {
    return (this.#creating ??= this.#createChat(scheduleTestRunId, this.takeDraftId()).finally(() => (this.#creating = undefined)))
  }

  async #createChat(scheduleTestRunId: string | undefined, draftId: string | undefined): Promise<string> {
    const { options, log, onCreated } = this.#owner
    const origin = options.getChatOriginResource?.() ?? undefined
    const { data, error } = scheduleTestRunId
      ? await ChatScheduleService.createChatScheduleTestRunApiV1ChatSchedulesScheduleIdTestRunPost({
          path: { schedule_id: scheduleTestRunId }
        })
      : await ChatService.createChatApiV1ChatPost({ body: origin || draftId ? { origin_resource: origin, chat_id: draftId } : undefined })
    if (!data?.chat_id) {
      log.error('Chat create failed')
      throw options.wrapCreateChatError?.(error) ?? new Error('Failed to create chat')
    }
    log.info('Chat created', { chatId: data.chat_id })
    onCreated(data.chat_id)
    return data.chat_id
  }
}
