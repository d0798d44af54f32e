/*
 * Records questions about a meeting under an agent session and hands out the session's messages in
 * pages. The page chooses the session id, and the first question under it creates the record.
 * Asking and listing both go through `findAgentSession`, which ties a session to its user.
 */
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { conflict, notFound } from '../http/problem.ts'
import { findMeeting } from '../meetings/find-meeting.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'
import type { UserRecord } from '../storage/object-records.ts'
import type { AgentSessionRecord } from './chat-records.ts'
import { messagesOf } from './conversations.ts'

/**
 * A missing session and another user's session end in the same error, because `undefined` differs
 * from the user's id too.
 */
export function findAgentSession({ records }: BackendParts, user: UserRecord, id: string): AgentSessionRecord {
  const session = records.of('agent_session').get(id)
  if (session?.user_id !== user.id) throw notFound('Agent session not found')
  return session
}

/** The quick questions about a meeting. They come by request; their answers stream in the session's room. */
export function meetingQuestionService(parts: BackendParts): ServiceHandlers<'MeetingService'> {
  const sessions = parts.records.of('agent_session')
  return {
    getMeetingQaSession: {
      answer: ({ user, path }) => {
        const meeting = findMeeting(parts, user, path.meeting_id)
        return {
          session_id: sessions.all().findLast(({ user_id, meeting_id }) => user_id === user.id && meeting_id === meeting.id)?.id ?? null
        }
      }
    },

    askMeetingQa: {
      body: z.strictObject({ question: z.string().trim().min(1), session_id: z.uuid() }),
      answer: ({ user, path, body: { question, session_id: id } }) => {
        const meeting = findMeeting(parts, user, path.meeting_id)
        // `messagesOf` is given an id without a kind, so chats and sessions must not share one.
        if (parts.records.of('chat').get(id)) throw conflict('This is the id of a chat')
        if (!sessions.get(id)) sessions.put({ id, user_id: user.id, meeting_id: meeting.id })
        // Runs for new and existing sessions alike, and before `ask`, so a refused question never
        // reaches the conversation.
        if (findAgentSession(parts, user, id).meeting_id !== meeting.id) throw conflict('This session belongs to another meeting')
        parts.chatRooms.conversation({ kind: 'meeting_qa', id }).ask(user, { content: [{ type: 'TEXT', text: question }] })
        return { success: true }
      }
    }
  }
}

export function agentSessionService(parts: BackendParts): ServiceHandlers<'AgentSessionService'> {
  return {
    listAgentSessionMessages: {
      body: z.strictObject({ cursor: z.strictObject({ page_index: z.int().min(1).optional(), page_size: z.int().min(1) }) }),
      answer: ({ user, path, body: { cursor } }) => {
        const messages = messagesOf(parts.records, findAgentSession(parts, user, path.session_id).id)
        const { page_index = 1, page_size } = cursor
        // Pages count from 1: 250 messages at size 100 make 3 pages, and page 3 holds indexes 200
        // to 249 with `has_more` false. An empty session still has one page.
        const total_page_number = Math.max(1, Math.ceil(messages.length / page_size))
        return {
          list_data: messages.slice((page_index - 1) * page_size, page_index * page_size).map((data) => ({ data })),
          cursor: { page_index, has_more: page_index < total_page_number, total_page_number }
        }
      }
    }
  }
}
