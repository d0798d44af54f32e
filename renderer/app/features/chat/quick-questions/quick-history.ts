import type { BackendChatMessage } from '#packages/chat-core/model/index.ts'
import { AgentSessionService } from '#packages/openapi-client/index.ts'
import { isUnanswered } from '../../../base/session/is-network-error.ts'
import { isRecord } from '../../../base/storage/json.ts'
import { LOAD_FAILURE } from '../instance/load-states.tsx'

const PAGE_SIZE = 100
const MAX_PAGES = 100

interface HistoryOptions {
  /** The backend makes a session only with its first question, and makes one anew that was deleted elsewhere. */
  allowMissingSession?: boolean
  /** What an earlier call answered: only its last page can have changed, so reading goes on from there. */
  known?: BackendChatMessage[]
}

/** The stored rows of a meeting's quick questions, the oldest first. */
export async function fetchFastMeetingQAChatHistory(sessionId: string, { allowMissingSession, known = [] }: HistoryOptions = {}) {
  const firstPage = Math.max(1, Math.ceil(known.length / PAGE_SIZE))
  const rows = known.slice(0, (firstPage - 1) * PAGE_SIZE)
  for (let page = firstPage; page < firstPage + MAX_PAGES; page++) {
    const { data, error, response } = await AgentSessionService.listAgentSessionMessagesApiV1AgentSessionSessionIdMessagesListPost({
      path: { session_id: sessionId },
      body: { cursor: { page_size: PAGE_SIZE, page_index: page } }
    })
    if (allowMissingSession && page === 1 && response?.status === 404 && isMissingSession(error)) return []
    if (error) throw error
    if (!Array.isArray(data?.list_data)) throw new Error(LOAD_FAILURE)
    rows.push(...data.list_data.map((entry) => entry.data))
    if (page >= (data.cursor?.total_page_number ?? page)) break
  }
  return rows
}

/** Whether the last question has no answer after it. */
export function hasPendingFastMeetingQAChatQuestion(rows: BackendChatMessage[]): boolean {
  const asked = rows.findLastIndex(({ role }) => role === 'user')
  return asked >= 0 && !rows.slice(asked + 1).some(isAnswerRow)
}

export function toFastMeetingQAChatError(failure: unknown, fallback = 'Could not send your message.'): Error {
  // Its text is the browser's or a timer's, and says nothing to the user.
  if (isUnanswered(failure)) return new Error(fallback, { cause: failure })
  if (failure instanceof Error) return failure
  const { message, detail, success } = isRecord(failure) ? failure : {}
  const refusal = success === false && 'Could not send your message. Please try again.'
  return new Error([message, detail, refusal].find((text) => typeof text === 'string') ?? fallback)
}

function isAnswerRow({ role, content }: BackendChatMessage): boolean {
  const hasText = (part: unknown) => isRecord(part) && typeof part.text === 'string' && part.text.trim() !== ''
  return role === 'assistant' && Array.isArray(content) && content.some(hasText)
}

function isMissingSession(error: unknown): boolean {
  return isRecord(error) && error.detail === 'Agent session not found'
}
