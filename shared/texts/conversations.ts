/** A phone number or an e-mail address under which someone is texted. */
export interface ImessageHandle {
  kind: 'email' | 'phone'
  value: string
}

/** The default and the largest page of conversations. */
export const CONVERSATION_PAGE_SIZE = 100

export interface ListConversationsRequest {
  offset?: number
  limit?: number
}

export type ConversationPage =
  | { ok: true; conversations: EligibleConversation[]; hasMore: boolean }
  | { ok: false; reason: 'unsupported-platform' | 'permission-required' | 'initialization-error' }

/** A conversation between two people on this computer. */
export interface EligibleConversation {
  chatId: string
  participantHandle: string | null
  displayName: string | null
  lastMessageAt: string | null
  unreadCount: number
}

export interface ConversationToEvaluate {
  chatId: string
  participantHandle: string | null
}

export interface EligibilityRequest {
  conversations: ConversationToEvaluate[]
}

/** Whether a conversation may be synced, and why not. */
export interface ConversationEligibility {
  chatId: string
  eligible: boolean
  reason: EligibilityReason
  contactId: string | null
  /** Absent when the backend was not asked. */
  normalizedHandle?: string | null
  /** The user has said "Not now" about the contact, within the last day. */
  isSnoozed?: boolean
}

export type EligibilityReason =
  | 'eligible'
  | 'not_synced'
  | 'excluded_by_owner'
  | 'excluded_by_organization'
  | 'no_eligible_contact'
  | 'ambiguous_contact'
  | 'contact_not_editable'
  | 'invalid_handle'
  | 'owner_inactive'
  | 'connection_revoked'
  | 'policy_stale'
  | 'policy_unavailable'
  | 'no-handle'
  | 'check_failed'
  | 'excluded_list_unavailable'

/** One page of a contact's texts on the backend. */
export interface ContactMessagesPage {
  contactId: string
  totalCount: number
  nextCursor: string | null
  messages: ContactMessage[]
}

export interface ContactMessage {
  id: string
  activityId: string
  contactId: string
  direction: string
  counterpartyHandle: string
  sentAt: string
  /** Null for a message without text. */
  body: string | null
  ingestSource: string
}
