/*
 * Translates the backend's verdict on a conversation into what its row offers: a switch, a badge,
 * a line of explanation, or a place in the group without a contact. The functions are pure and
 * share the reason lists and text tables at the top. A missing verdict means that the check hasn't
 * answered yet, and each function that can receive one handles it apart from a refusal.
 */
import type { ConversationEligibility, EligibilityReason, EligibleConversation } from '#shared/texts/conversations.ts'

export type EligibilityByChatId = ReadonlyMap<string, ConversationEligibility>

const RETRYABLE_ELIGIBILITY_REASONS: EligibilityReason[] = ['check_failed', 'policy_unavailable', 'policy_stale']
/**
 * Besides these, an exclusion by the owner can have a switch too, under the condition in
 * hasSyncToggle.
 */
const TOGGLEABLE_REASONS: EligibilityReason[] = ['eligible', 'not_synced']
const NO_CRM_CONTACT_REASONS: EligibilityReason[] = ['no_eligible_contact', 'no-handle', 'invalid_handle']

/**
 * A reason without an entry gets the general sentence in describeReasonLine.
 */
export const ELIGIBILITY_REASON_COPY: Partial<Record<EligibilityReason, string>> = {
  'no-handle': 'No participant handle available for this conversation.',
  invalid_handle: 'This conversation’s handle isn’t a valid email or phone number.',
  no_eligible_contact: 'No matching CRM contact was found for this conversation.',
  ambiguous_contact: 'This matches more than one CRM contact. Merge the duplicates to sync it.',
  contact_not_editable: 'You don’t have edit access to the matching CRM contact.',
  excluded_by_owner: 'You’ve excluded this contact from iMessage sync.',
  excluded_by_organization: 'This contact can’t sync to Kiroa.',
  owner_inactive: 'Your account is inactive for iMessage sync.',
  connection_revoked: 'This device’s connection has been revoked.',
  policy_stale: 'Sync settings changed somewhere else. Refresh the list, then try again.',
  policy_unavailable: 'Couldn’t check this conversation right now.',
  check_failed: 'Couldn’t check this conversation right now.',
  excluded_list_unavailable: 'Imports are paused because one of your excluded lists can’t be checked.'
}

const BADGE_COPY: Partial<Record<EligibilityReason, string>> = {
  not_synced: 'Off',
  excluded_list_unavailable: 'Paused',
  ambiguous_contact: 'Multiple contacts',
  excluded_by_owner: 'Excluded'
}

/** The check itself has failed, and may succeed later. */
export function isRetryable({ reason }: ConversationEligibility): boolean {
  return RETRYABLE_ELIGIBILITY_REASONS.includes(reason)
}

/**
 * A chat that is merely switched off counts, though its verdict says it isn't eligible. One
 * without a verdict doesn't.
 */
export function isImportable(eligibility: ConversationEligibility | undefined): boolean {
  return eligibility !== undefined && (eligibility.eligible || eligibility.reason === 'not_synced')
}

export function hasSyncToggle({
  eligibility,
  isOn,
  autoSyncEnabled,
  excludedContactIds
}: {
  eligibility: ConversationEligibility | undefined
  isOn: boolean
  autoSyncEnabled: boolean
  excludedContactIds: readonly string[]
}): boolean {
  // With automatic sync there is no switch per chat, not even for one that is on.
  if (autoSyncEnabled) return false
  // A chat that is on keeps its switch whatever the verdict, or it couldn't be turned off. One
  // that is off needs a known contact, so a missing verdict gives false.
  if (isOn || !eligibility?.contactId) return isOn
  // A contact on an excluded list comes back only with the list.
  if (eligibility.reason === 'excluded_by_owner') return excludedContactIds.includes(eligibility.contactId)
  return TOGGLEABLE_REASONS.includes(eligibility.reason)
}

/** What a row without a switch says in its place. */
export function describeEligibilityBadge(
  eligibility: ConversationEligibility | undefined,
  { autoSyncEnabled }: { autoSyncEnabled: boolean }
): { text: string; isWarning?: true } | null {
  if (!eligibility) return { text: 'Checking…' }
  // No badge is needed where the row can have a switch, which is the case without automatic sync.
  if (eligibility.eligible) return autoSyncEnabled ? { text: 'Syncing' } : null
  // This has to come before the table, which has no text for the retryable reasons: they would
  // read "Not eligible".
  if (isRetryable(eligibility)) return { text: 'Couldn’t check', isWarning: true }
  return { text: BADGE_COPY[eligibility.reason] ?? 'Not eligible' }
}

/** Why a row can't sync, unless its badge or the line above the list tells that. */
export function describeReasonLine(eligibility: ConversationEligibility | undefined): string | null {
  if (!eligibility || isImportable(eligibility) || isRetryable(eligibility)) return null
  const { reason } = eligibility
  // The ambiguous contact, for one, gets both the badge "Multiple contacts" and the longer
  // sentence on merging.
  return reason === 'excluded_list_unavailable' ? null : (ELIGIBILITY_REASON_COPY[reason] ?? 'Not eligible for import.')
}

/** Rows that are not checked yet count as matched. */
export function splitByCrmMatch(rows: EligibleConversation[], eligibilityByChatId: EligibilityByChatId) {
  // An unchecked row has an undefined reason, which equals none of the listed ones. It may move to
  // the other group once its verdict arrives.
  const lacksContact = ({ chatId }: EligibleConversation) =>
    NO_CRM_CONTACT_REASONS.some((reason) => reason === eligibilityByChatId.get(chatId)?.reason)
  return { primaryConversations: rows.filter((row) => !lacksContact(row)), withoutContactConversations: rows.filter(lacksContact) }
}
