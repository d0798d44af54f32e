/** A word that speech recognition should know. */
export interface CustomWord {
  word: string
  description?: string | null
  created_user_id?: string | null
}

export interface Organization {
  id?: string
  display_name?: string | null
  organization_profile?: { custom_words?: CustomWord[] | null } | null
}

/** The whole new list takes the place of the old one. */
export interface PatchOrganizationBody {
  custom_words: CustomWord[]
}

/** What is listened for in meetings. */
export interface Tracker {
  phrases?: string[] | null
}

export interface UsageDetailsBody {
  current_billing_cycle: boolean
  resource_names: string[]
}

export interface UsageDetail {
  resource_name: string
  access?: string | null
  next_step_actions?: unknown[] | null
}

export interface UsageDetails {
  /** By group. */
  usage_records: Record<string, UsageDetail[]>
}
