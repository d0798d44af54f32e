import type { KnownText } from './known-text.ts'

/** Names the list of one sales pipeline's stages. */
export interface StageListSummary {
  id: string
  /** The pipeline's name. */
  display_name?: string | null
  /** Every other status counts as in use. */
  status?: KnownText<'INACTIVE' | 'DELETED'> | null
}

export interface StageList {
  values: {
    id: string
    display_value?: string | null
    /** Every other status counts as in use. */
    status?: KnownText<'INACTIVE' | 'DELETED'> | null
  }[]
}

export interface SelectList {
  select_list_values: {
    id: string
    display_value?: string | null
    /** No other value is offered. */
    status?: KnownText<'ACTIVE'> | null
  }[]
}
