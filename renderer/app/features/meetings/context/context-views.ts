import type { CrmEntityType } from '../../../base/records/use-crm-search.ts'
import type { MeetingContextPerson } from './associations/meeting-context-people.ts'

export type ContextView = 'overview' | 'link-calendar' | 'contact-action' | `add-${CrmEntityType}`

/** Where the user is in the popover. */
export interface ContextPlace {
  view: ContextView
  /** The attendee who is being made a contact. */
  contactActionPerson?: MeetingContextPerson
  /** Who was just linked, for the overview to show. */
  addedContactId?: string
}

export const OVERVIEW: ContextPlace = { view: 'overview' }

const VIEW_TITLES = {
  'contact-action': 'Add to contacts',
  'add-account': 'Add account',
  'add-contact': 'Add contact',
  'add-pipeline': 'Add opportunity',
  'link-calendar': 'Link calendar event'
}

const PICKER_ENTITY_TYPES: Partial<Record<ContextView, CrmEntityType>> = {
  'add-account': 'account',
  'add-contact': 'contact',
  'add-pipeline': 'pipeline'
}

/** The type of records that a view searches, if it is a search. */
export function getPickerEntityType(view: ContextView): CrmEntityType | undefined {
  return PICKER_ENTITY_TYPES[view]
}

/** The title of a view and its way back. The overview has neither. */
export function getViewHeader({
  view,
  contactActionPerson
}: ContextPlace): { title: string; backLabel: string; back: ContextPlace } | undefined {
  if (view === 'overview') return undefined
  if (view === 'add-contact' && contactActionPerson)
    return { title: 'Link existing contact', backLabel: 'Back to contact options', back: { view: 'contact-action', contactActionPerson } }
  return { title: VIEW_TITLES[view], backLabel: 'Back to meeting details', back: OVERVIEW }
}
