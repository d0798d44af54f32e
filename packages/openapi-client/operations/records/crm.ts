import type { KnownText } from './known-text.ts'

/** A company that the user sells to. */
export interface Account {
  id: string
  display_name?: string | null
  official_website?: string | null
}

/** An opportunity. */
export interface Pipeline {
  id: string
  display_name?: string | null
  primary_email?: string | null
}

/** A record of a type that the organisation has defined. */
export interface CustomObjectRecord {
  id: string
  display_name?: string | null
  name?: string | null
}

export interface Team {
  id: string
  name?: string | null
}

/** A role. */
export interface PermissionSetGroup {
  id: string
  name?: string | null
  display_name?: string | null
}

/** A list of contacts or of accounts. */
export interface DomainObjectList {
  id: string
  name?: string | null
  item_type?: 'CONTACT' | 'ACCOUNT'
  processing_status?: KnownText<'INACTIVE'> | null
}

export interface Sequence {
  id: string
  name?: string | null
}

export interface EventSchedule {
  id: string
  scheduler_title?: string | null
}

/** How a link between a record and a CRM record came about. */
export interface CrmAssociationBody {
  attribution_state: 'PROCESSED_SELECTED'
  attribution_source: 'USER_SELECTION'
}
