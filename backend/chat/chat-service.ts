/*
 * Answers the requests about stored chats, their messages and their ratings, working on the shared
 * records. A handler that is given a chat's id goes through `findChat` first, so a chat of
 * somebody else ends in a 404 before anything is read or changed. Messages and files hang on a
 * chat only by its id, so deleting and handing over have to walk them too. Replies are made in the
 * chat rooms; deletion reaches in there to stop one.
 */
import { randomUUID } from 'node:crypto'
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { conflict, notFound } from '../http/problem.ts'
import { findObject, listObjects } from '../lists/list-objects.ts'
import { ListRequestSchema } from '../lists/list-request-schema.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'
import type { UserRecord } from '../storage/object-records.ts'
import type { ChatRecord } from './chat-records.ts'
import { addChat, messagesOf, textOf, titleFor } from './conversations.ts'
import { findAgentSession } from './meeting-questions.ts'

const MAX_SEARCH_RESULTS = 50
const EXCERPT_BEFORE = 40
const EXCERPT_LENGTH = 160

/** A chat of this person; another's is missing like one that doesn't exist. */
export function findChat(parts: BackendParts, user: UserRecord, id: string): ChatRecord {
  const chat = findObject(parts, user, 'chat', id)
  if (!chat) throw notFound('Chat not found')
  return chat
}

export function chatService(parts: BackendParts): ServiceHandlers<'ChatService'> {
  const { records, chatRooms } = parts
  return {
    createChat: {
      body: z
        .strictObject({
          origin_resource: z.strictObject({ type: z.literal('meeting'), id: z.string() }).optional(),
          chat_id: z.uuid().optional()
        })
        .optional(),
      answer: ({ user, body: { origin_resource: origin, chat_id: id = randomUUID() } = {} }) => {
        // Messages name their conversation by id alone, whether it is a chat or an agent session.
        // An id used by both would make `messagesOf` mix the two, so either one blocks it.
        if (records.of('chat').get(id) || records.of('agent_session').get(id)) throw conflict('There is a chat with this id already')
        addChat(records, user.id, { id, origin_resource_type: origin?.type ?? null, origin_resource_id: origin?.id ?? null })
        return { chat_id: id }
      }
    },

    listChats: {
      body: ListRequestSchema,
      answer: ({ user, body }) => listObjects(parts, user, 'chat', body)
    },

    searchChats: {
      answer: ({ user, query }) => {
        // A missing or blank query finds nothing: `isFound` needs a wanted text, since every
        // string includes the empty one.
        const wanted = (query.query ?? '').trim().toLowerCase()
        const chats = records
          .of('chat')
          .all()
          .filter(({ user_id }) => user_id === user.id)
        const found = chats.flatMap(({ id, title, last_messaged_at: timestamp }) => {
          // The oldest matching message gives the excerpt. When only the title matches, the chat
          // is found without a `message`.
          const text = messagesOf(records, id)
            .map(textOf)
            .find((each) => each.toLowerCase().includes(wanted))
          const isFound = wanted && (text !== undefined || title?.toLowerCase().includes(wanted))
          return isFound ? [{ id, title, timestamp, message: text && excerptAround(text, wanted) }] : []
        })
        // ISO timestamps from `toISOString` sort by time as plain text. Sorting comes before the
        // cut, so that the limit drops the chats that were quiet longest.
        return found.toSorted((one, other) => other.timestamp.localeCompare(one.timestamp)).slice(0, MAX_SEARCH_RESULTS)
      }
    },

    updateChat: {
      body: z.union([
        z.strictObject({ status: z.literal('read') }),
        z.strictObject({ title: z.string().trim().min(1) }),
        z.strictObject({ starred: z.boolean() })
      ]),
      answer: ({ user, path, body }) => {
        // The body holds exactly one of the three changes. `last_messaged_at` stays, so renaming
        // or starring doesn't move a chat up in the search results.
        records.of('chat').change(findChat(parts, user, path.chat_id).id, { ...body, updated_at: new Date().toISOString() })
      }
    },

    deleteChat: {
      answer: ({ user, path }) => {
        const { id } = findChat(parts, user, path.chat_id)
        // The order matters: a stopped reply still tries to store its row as it winds up, and
        // `Conversation` does so only while the chat's own row exists. With that row gone first,
        // no message comes back after the loop below.
        chatRooms.conversation({ kind: 'chat', id }).room.stop()
        records.of('chat').delete(id)
        for (const message of messagesOf(records, id)) records.of('chat_message').delete(message.id)
        for (const file of records.of('chat_file').all()) if (file.chat_id === id) records.of('chat_file').delete(file.id)
      }
    },

    listChatMessages: {
      body: z.strictObject({}),
      answer: ({ user, path }) => ({ list_data: messagesOf(records, findChat(parts, user, path.chat_id).id).map((data) => ({ data })) })
    },

    handoffToChat: {
      body: z.strictObject({ source_agent_session_id: z.string() }),
      answer: ({ user, body }) => {
        const session = findAgentSession(parts, user, body.source_agent_session_id)
        const messages = messagesOf(records, session.id)
        // Messages come oldest first, so the title is taken from the first question. Without
        // messages it stays null, and the first question asked in the chat names it.
        const title = messages[0] ? titleFor(textOf(messages[0])) : null
        const chat = addChat(records, user.id, { title, origin_resource_type: 'meeting', origin_resource_id: session.meeting_id })
        // The session keeps its messages. New ids keep the copies from replacing them, and the
        // clone keeps a later change to nested content, such as an answered request, from showing
        // in both.
        for (const message of messages)
          records.of('chat_message').put({ ...structuredClone(message), id: randomUUID(), conversation_id: chat.id })
        return { chat_id: chat.id }
      }
    }
  }
}

/** This backend keeps no schedules. */
export const chatScheduleService: ServiceHandlers<'ChatScheduleService'> = {
  createChatScheduleTestRun: {
    answer: () => {
      throw notFound('Chat schedule not found')
    }
  }
}

export function userFeedbackService({ records }: BackendParts): ServiceHandlers<'UserFeedbackService'> {
  return {
    upsertFeedback: {
      body: z.strictObject({ entity_id: z.string(), entity_type: z.literal('CHAT_MESSAGE'), is_positive: z.boolean() }),
      answer: ({ user, body }) => {
        const message = records.of('chat_message').get(body.entity_id)
        const id = message?.conversation_id ?? ''
        // Replies in chats and in quick questions can both be rated, by the owner of the
        // conversation.
        const conversation = records.of('chat').get(id) ?? records.of('agent_session').get(id)
        if (!message || conversation?.user_id !== user.id) throw notFound('Chat message not found')
        // In place, since a reply that goes on holds this very row.
        records.of('chat_message').put(Object.assign(message, { feedback: body.is_positive ? 'positive' : 'negative' }))
      }
    }
  }
}

/**
 * Expects `wanted` in lower case. With a match at 100 in a text of 200 characters, the excerpt
 * runs from 60 to the end, with "…" in front only; with a match at 10 it starts at 0 and is cut at
 * 160, with "…" behind only.
 */
function excerptAround(text: string, wanted: string): string {
  const start = Math.max(0, text.toLowerCase().indexOf(wanted) - EXCERPT_BEFORE)
  const end = start + EXCERPT_LENGTH
  return `${start > 0 ? '…' : ''}${text.slice(start, end)}${end < text.length ? '…' : ''}`
}
