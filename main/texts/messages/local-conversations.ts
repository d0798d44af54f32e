/*
 * Reads conversations from the local Messages database, either a page of them or the one chat of a
 * handle. Both ways check readiness first, then open a reader for this call alone and close it
 * afterwards. The listing draws on a generator that reads chats in batches, so it can stop as soon
 * as its page is decided.
 */
import type { LocalChat, MessagesReader } from '#native/messages/messages-reader.ts'
import {
  CONVERSATION_PAGE_SIZE,
  type ConversationPage,
  type EligibleConversation,
  type ListConversationsRequest
} from '#shared/texts/conversations.ts'
import { handleFromChatId, normalizeImportHandle } from '#shared/texts/handles.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { logger } from '../../core/log/logger.ts'
import { closeReader, openReader } from './open-reader.ts'
import { checkPhotonReadiness } from './photon-readiness.ts'

/**
 * Chats read at a time. This is independent of the page size, since skipped chats do not fill a
 * page.
 */
const CHAT_SCAN_BATCH = 200

const log = logger.child({ service: 'ConversationPicker' })

/** One page of this Mac's one-to-one conversations, the latest first. Hidden and empty chats do not count. Never fails. */
export async function listEligibleConversations({
  offset = 0,
  limit = CONVERSATION_PAGE_SIZE
}: ListConversationsRequest = {}): Promise<ConversationPage> {
  const { state } = await checkPhotonReadiness()
  if (state !== 'ready') return { ok: false, reason: state }
  try {
    // Awaited inside the try, so that a failed read ends in the catch below and not at the caller.
    return await withReader(async (reader) => {
      const conversations: EligibleConversation[] = []
      // Counts conversations that passed the filters. The offset can't be handed to the database,
      // which would count the hidden and empty chats too.
      let seen = 0
      for await (const conversation of scanConversations(reader)) {
        if (++seen <= offset) continue
        // Only a further conversation proves that there is more. With a limit of 2, a third one
        // ends the scan unreturned; if there is none, the loop runs out and hasMore is false.
        if (conversations.length === limit) return { ok: true, conversations, hasMore: true }
        conversations.push(conversation)
      }
      return { ok: true, conversations, hasMore: false }
    })
  } catch (error) {
    log.warn('Eligible-conversation listing failed: %s', errorName(error))
    return { ok: false, reason: 'initialization-error' }
  }
}

/** The chat with this handle, hidden or not, and the handle as the chat spells it. */
export async function findLocalChatForHandle(wanted: string): Promise<{ chatId: string; handle: string } | null> {
  const { state } = await checkPhotonReadiness()
  if (state !== 'ready') throw new Error(`Messages can't be read (${state})`)
  // The search only narrows the candidates; the comparison of normalized handles below decides.
  for (const { chatId } of await withReader((reader) => reader.listChats({ search: wanted.trim() }))) {
    const handle = handleFromChatId(chatId)
    if (handle && normalizeImportHandle(handle) === normalizeImportHandle(wanted)) return { chatId, handle }
  }
  return null
}

async function* scanConversations(reader: MessagesReader): AsyncGenerator<EligibleConversation> {
  // A batch that is not full is the last. With 400 chats it takes a third, empty read to find the
  // end.
  for (let offset = 0; ; offset += CHAT_SCAN_BATCH) {
    const chats = await reader.listChats({ limit: CHAT_SCAN_BATCH, offset })
    for (const chat of chats) {
      if (chat.isFiltered || chat.dropsIncomingMessages) continue
      // The newest message serves twice: it shows that the chat is not empty, and it may name the
      // participant.
      const [newest] = await reader.getMessages({ chatId: chat.chatId, limit: 1 })
      if (newest) yield toConversation(chat, newest.handle)
    }
    if (chats.length < CHAT_SCAN_BATCH) return
  }
}

function toConversation({ chatId, name, lastMessageAt, unreadCount }: LocalChat, sender: string | null): EligibleConversation {
  return {
    chatId,
    participantHandle: sender || handleFromChatId(chatId),
    displayName: name,
    lastMessageAt: lastMessageAt?.toISOString() ?? null,
    unreadCount
  }
}

async function withReader<T>(read: (reader: MessagesReader) => Promise<T>): Promise<T> {
  const reader = await openReader()
  try {
    // The await keeps the reader open until the read has settled; without it the finally block
    // would close it too early.
    return await read(reader)
  } finally {
    await closeReader(reader, log, 'Conversation-picker')
  }
}
