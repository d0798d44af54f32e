import type {
  ImessageConnection,
  ImessageContactMessage,
  ImessageHistoryImport,
  ImessageMessageResult
} from '#packages/openapi-client/operations/index.ts'

export interface ConnectionRecord extends Omit<ImessageConnection, 'offline'> {
  user_id: string
  device_id: string
  /** SPKI DER in base64. */
  public_key: string | null
}

/** What a person lets the backend have, whichever Mac sends it. Its id is the user's. */
export interface OwnerPolicyRecord {
  id: string
  revision: number
  /** Null while automatic sync is off. */
  auto_sync_since: string | null
  exclusions: Exclusion[]
  synced_chats: { handle: string; enabled_at: string }[]
  dismissed_chats: string[]
}

export interface Exclusion {
  subject_type: 'contact' | 'contact_list'
  subject_id: string
  ended_at: string | null
}

/** What holds above every person's policy. Its id is the organization's. */
export interface OrganizationPolicyRecord {
  id: string
  revision: number
  excluded_contact_ids: string[]
  /** False plays a policy that cannot be evaluated just now. */
  is_available: boolean
}

export interface HistoryImportRecord extends ImessageHistoryImport {
  /** Kept to answer a repeat of it alike. */
  last_batch: { digest: string; results: ImessageMessageResult[] } | null
}

/** Its id is made of its owner's and its source id, so that it can stand here only once. */
export interface TextMessageRecord extends ImessageContactMessage {
  user_id: string
  source_guid: string
}

export interface TextRecords {
  imessage_connection: ConnectionRecord
  imessage_policy: OwnerPolicyRecord
  imessage_organization_policy: OrganizationPolicyRecord
  imessage_history_import: HistoryImportRecord
  imessage_message: TextMessageRecord
}
