/** The first words of the error of a refused policy request, by which the page knows it. */
export const MESSAGE_PREFIX = 'iMessage sync policy API request failed'

/** Whether a chat that is turned on also brings its earlier messages. */
export type HistoryMode = 'include_earlier' | 'new_only'

/** Which texts the owner lets the backend have, in the backend's own form. */
export interface OwnerSyncPolicy {
  owner_policy: {
    /** A change names the revision that it was made from. */
    revision: number
    auto_sync_enabled: boolean
    exclusions: SyncExclusion[]
  }
  organization_policy_revision: number
  synced_chats: { handle: string; enabled_at: string }[]
  /** Handles about which the owner does not want to be asked again. */
  dismissed_chats: string[]
}

export interface SyncExclusion {
  subject_type: 'contact' | 'contact_list'
  subject_id: string
  /** Null while it is in force. */
  ended_at: string | null
}
