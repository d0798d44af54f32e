// What the backend says of text sync. Only the main process asks, so the operations are not in the pages' table.
import type { KnownText } from './known-text.ts'

/** One Mac's part in syncing an account's texts. */
export interface ImessageConnection {
  id: string
  status: KnownText<'unverified' | 'active' | 'revoked'>
  lease_generation: number
  lease_expires_at: string | null
  last_heartbeat_at: string | null
  device_key_algorithm: string | null
  device_key_verified_at: string | null
  sync_enabled: boolean
  verified_at: string | null
  /** Only a status read tells. */
  offline?: boolean
}

export interface ImessageChallenge {
  challenge_id: string
  lease_generation: number
  nonce: string
  expires_at: string
  signed_message_prefix: string
}

export interface ImessageEligibility {
  eligible: boolean
  reason: string
  contact_id: string | null
  normalized_value: string | null
  /** Earlier messages are not taken live. */
  live_eligible_from: string | null
}

export interface ImessageEligibilityAnswer {
  /** In the order of the handles. */
  results: ImessageEligibility[]
  owner_policy_revision: number
  organization_policy_revision: number
  auto_sync_enabled: boolean
  capabilities: { contact_list_membership: KnownText<'available' | 'unavailable'> }
}

export interface ImessageWireMessage {
  source_guid: string
  direction: 'OUTBOUND' | 'INBOUND'
  counterparty_handle: string
  sent_at: string
  body: string | null
}

/** What became of one message. */
export interface ImessageMessageResult {
  source_guid: string
  outcome: KnownText<'accepted' | 'replayed' | 'rejected'>
  rejection: string | null
  eligibility_reason: string | null
  imessage_message_id: string | null
  activity_id: string | null
  /** Where it differs from a stored message with the same source id. */
  conflicting_fields: string[]
}

export interface ImessageIngestAnswer {
  connection_id: string
  owner_policy_revision: number
  organization_policy_revision: number
  results: ImessageMessageResult[]
}

export interface ImessageHistoryImport {
  id: string
  connection_id: string
  counterparty_handle: string
  contact_id: string | null
  trigger: 'manual' | 'automatic'
  trigger_imessage_message_id: string | null
  range_start: string | null
  range_end: string | null
  status: KnownText<'active' | 'completed' | 'cancelled' | 'revoked'>
  status_reason: string | null
  owner_policy_revision: number
  organization_policy_revision: number
  last_batch_sequence: number
  accepted_count: number
  replayed_count: number
  rejected_count: number
  last_source_sent_at: string | null
  created_at: string
  finished_at: string | null
}

export interface ImessageBatchAnswer {
  history_import: ImessageHistoryImport
  progress_recorded: boolean
  results: ImessageMessageResult[]
}

export interface ImessageContactMessage extends Omit<ImessageWireMessage, 'source_guid'> {
  id: string
  activity_id: string
  contact_id: string
  ingest_source: KnownText<'live' | 'history_import'>
}

/** Newest first. */
export interface ImessageContactMessagesPage {
  contact_id: string
  total_count: number
  next_cursor: string | null
  messages: ImessageContactMessage[]
}
