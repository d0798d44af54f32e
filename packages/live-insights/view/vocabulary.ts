export const ITEM_STATES = ['confirmed', 'inferred', 'buyer_unknown', 'declined'] as const
export type ItemState = (typeof ITEM_STATES)[number]
/** A slot that tracks states is "missing" until it has an item. */
export type SlotState = ItemState | 'missing'

/** The states that count as covered in a checklist's progress. */
export const SETTLED: readonly SlotState[] = ['confirmed', 'declined', 'buyer_unknown']
export const STATE_RANK: Record<ItemState, number> = { confirmed: 2, inferred: 1, buyer_unknown: 0, declined: 0 }

export const REVIEW_STATUSES = ['open', 'resolved', 'dismissed'] as const
export type ReviewStatus = (typeof REVIEW_STATUSES)[number]

export const ITEM_ACTIONS = ['resolve', 'reopen', 'dismiss', 'restore'] as const
export type ItemAction = (typeof ITEM_ACTIONS)[number]
export const ACTION_TARGET: Record<ItemAction, ReviewStatus> = {
  resolve: 'resolved',
  reopen: 'open',
  dismiss: 'dismissed',
  restore: 'open'
}

export const AGENT_STATUSES = ['not_started', 'active', 'failed'] as const
export type AgentStatus = (typeof AGENT_STATUSES)[number]

export const FIELD_KINDS = ['text', 'date', 'person', 'agreement'] as const
export type FieldKind = (typeof FIELD_KINDS)[number]

export const AGREED_VALUES = ['agreed', 'yes', 'true', 'accepted']
export const NOT_AGREED_VALUES = ['not agreed', 'no', 'false']

/** The value, if it is one of these. A newer backend may know more words than the app does. */
export function oneOf<Word extends string>(words: readonly Word[], value: string | null): Word | null {
  return words.find((word) => word === value) ?? null
}
