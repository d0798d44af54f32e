import type { ChatChunk } from './messages.ts'

export const WSMessageType = {
  ASSISTANT_DELTA: 'assistant_delta',
  ASSISTANT_DONE: 'assistant_done',
  ERROR: 'error',
  STOP: 'stop',
  START: 'start',
  RESYNC_REQUIRED: 'resync_required'
} as const

export const AGENT_WS_MESSAGE_TYPE = {
  USER_MESSAGE: 'user_message',
  APPROVALS: 'approvals',
  DEFERRED_TOOL_RESPONSE: 'deferred_tool_response',
  STOP: 'stop'
} as const

export const WS_CLOSE_CODES = { ABNORMAL: 1006, RESYNC_REQUIRED: 4409 } as const

/** The reason that marks an abort as the user's stop. */
export const ABORT_REASON_USER_TERMINATED = 'user_terminated'

export const CHAT_SOURCE = { AskKiroaInput: 'ask_kiroa_input' } as const

/** The code of the error with which a room says that the credential has run out. */
export const AUTH_TOKEN_EXPIRED = 'AUTH_TOKEN_EXPIRED'

/** The request has finished already, and its answer is in the history. */
export const REQUEST_COMPLETED_RESYNC_REASON = 'request_completed'

const REPLAY_EXPECTED_REASONS = ['gap_detected', 'stream_mismatch']

/** Whether a room that asks for a resync with this reason means to send the running stream again. */
export function resyncReplayExpected(reason: string): boolean {
  return REPLAY_EXPECTED_REASONS.includes(reason)
}

/** The kinds of page that a question can be asked on. */
export const ViewContextType = {
  Meeting: 'meeting',
  Unknown: 'unknown',
  Contact: 'contact',
  Account: 'account',
  Opportunity: 'opportunity',
  Sequence: 'sequence',
  Prospecting: 'prospecting',
  Task: 'task',
  Note: 'note',
  Home: 'home',
  Report: 'report',
  ContactList: 'contact_list',
  AccountList: 'account_list',
  Workflow: 'workflow',
  PipelineSettings: 'pipeline'
} as const
export type ViewContextType = (typeof ViewContextType)[keyof typeof ViewContextType]

export interface PageContext {
  type: ViewContextType
  entity: { id: string; display_name: string } | null
}

/** What the user is looking at; it goes along with each question. */
export interface ApplicationContext {
  context: { page: PageContext | null; components: object; client_type: 'desktop' }
  bindings: object
}

/** What a chat room or an agent room sends. */
export interface ChatRoomFrame {
  type: (typeof WSMessageType)[keyof typeof WSMessageType]
  /** The id of the request that started the stream. */
  stream_id?: string
  /** Counts a stream's frames from 0, without gaps. */
  seq?: number
  data?: ChatChunk
  message_request_id?: string
  reason?: string
}

export interface UserMessageFrame {
  type: 'user_message'
  payload: {
    chat_id?: string
    /** Only the new message, in the engine's model form: the backend holds the earlier ones. */
    messages: object[]
    application_context: ApplicationContext['context'] | null
    application_bindings?: object | null
    message_request_id: string
    mid_turn?: true
    chat_source?: string
  }
}

export interface StopFrame {
  type: 'stop'
  /** The stream to be ended. Without it, whatever the chat is doing ends, also while no reply streams. */
  stream_id?: string
}

/** What the user said to one tool call that waited. */
export type DeferredToolAnswer =
  | { type: 'tool_approved'; tool_name: string; modified_args: Record<string, unknown> | null }
  | { type: 'tool_denied'; tool_name: string; reason: string | null }
  | { type: 'external_tool_result'; tool_name: string; output: unknown }

/** The answers to a group of waiting tool calls, by call id. The transport adds the ids of stream and request. */
export interface DeferredToolResponse {
  type: 'deferred_tool_response'
  data: Record<string, DeferredToolAnswer>
  agent_name: string
}
