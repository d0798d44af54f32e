import type { ApplicationContext, BackendChatMessage, ChatChunk, FeedbackByMessageId, UIMessage } from '../model/index.ts'
import type { ChatTransportLogger } from '../room/room-log.ts'
import type { ChatTransportHost } from '../room/transport-host.ts'

/** Where a stored history goes once it has been turned into messages. */
export interface HydrationSinks {
  /** With a stream in flight the running reply is left out, since the room sends it again. */
  setMessages: (messages: UIMessage[], streamInFlight: boolean) => void
  setFeedback?: (feedback: FeedbackByMessageId) => void
}

/** What both transports are told. Getters are asked at each use. */
export interface RoomTransportOptions {
  /** The realtime service's host name, without a scheme. */
  getHost: () => string
  /** The realtime session cookie, or an empty text. */
  getAuthToken: () => string
  /** Fetches a fresh credential, within a time limit. A failure counts as none. */
  refreshAuthToken?: () => Promise<string | null | undefined>
  clientType: string
  getAbortSignal?: () => AbortSignal | null | undefined
  getApplicationContext?: () => ApplicationContext
  /** The browser monitoring's session. */
  getClientSessionId?: () => string | undefined
  /** The engine's messages as they are now: a reply that is carried on begins with its earlier parts. */
  getMessages: () => UIMessage[]
  /** Asks the engine to resume, when a resync finds a reply running that is not the turn's own. */
  resumeStream?: () => void
  /** A turn ended normally, or by the user's stop. */
  onStreamingComplete?: () => void
  /** The turn ended before the room showed that the answers to these tool calls had arrived. The stored history tells which did. */
  onDeferredResponseUnconfirmed?: (toolCallIds: string[]) => void
  hydrationSinks?: HydrationSinks
  host?: ChatTransportHost
  logger?: ChatTransportLogger
  /** Other waits than the usual ones. */
  timing?: { heartbeatIntervalMs?: number; redialDelayMs?: number; silenceCheckMs?: number }
}

/** Reads a stored history. It must reject on any failure: an empty answer would wipe the conversation. */
type FetchHistory = (id: string) => Promise<BackendChatMessage[]>

export type BackgroundToolEvent =
  { kind: 'started'; toolCallId: string; toolName: string; input: unknown } | { kind: 'finished'; toolCallId: string }

export interface ChatTransportOptions extends RoomTransportOptions {
  getChatId: () => string | null | undefined
  getChatOriginResource?: () => { type: 'meeting'; id: string } | null | undefined
  onChatCreated?: (chatId: string) => void
  /** Whether to take a stream that began on the idle socket. Who says yes has the engine resume, in a microtask. */
  onUnclaimedStream?: (stream: { streamId: string; firstChunk: ChatChunk | undefined }) => boolean
  /** With it, the late outputs of background tool calls are kept from the engine. */
  onBackgroundToolCall?: (event: BackgroundToolEvent) => void
  /** True when the room has not ended a stopped turn in time: its run may go on. False when that has ended after all. */
  onStopUnconfirmed?: (isUnconfirmed: boolean) => void
  fetchChatMessages?: FetchHistory
  /** Whether a new chat's room is dialled while its first question is being typed. */
  isNewChatPreOpenEnabled?: () => boolean
  wrapCreateChatError?: (error: unknown) => Error
  getChatSourceInfo?: () => { source: string | null; isScheduled: boolean }
  getOrganizationId?: () => string | undefined
}

export interface AgentTransportOptions extends RoomTransportOptions {
  getAgentId: () => string | null | undefined
  getAgentName: () => string | null | undefined
  fetchAgentMessages?: FetchHistory
  /** Gets the text of an error frame, fit to be shown. */
  onErrorFrame?: (errorText: string) => void
  /** One stream id carries all turns, each numbered from 0. */
  multiTurnStream?: boolean
}
