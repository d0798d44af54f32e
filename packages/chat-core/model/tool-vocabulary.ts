import { isObject, listOf } from './values.ts'

/** What the knowledge-base tool can search. */
export const KnowledgeBaseEntity = { ChatMessage: 'chat_message', OrganizationProfile: 'organization_profile', Note: 'note' } as const

/** The integrity operations on CRM records, each with the phrase that names it in a tool's label. */
export const OPERATION_ACTION_LABEL = {
  TRANSFER_CONTACT_TO_ACCOUNT: 'contact transfer to account',
  LINK_CONTACT_TO_ACCOUNT: 'linking contact to account',
  UNLINK_CONTACT_FROM_ACCOUNT: 'unlinking contact from account',
  TRANSFER_CONTACT_TO_OPPORTUNITY: 'contact transfer to opportunity',
  LINK_CONTACT_TO_OPPORTUNITY: 'linking contact to opportunity',
  UNLINK_CONTACT_FROM_OPPORTUNITY: 'unlinking contact from opportunity',
  MOVE_CONTACT_EMAIL_TO_CONTACT: 'contact email transfer',
  REMOVE_CONTACT_EMAIL_FROM_CONTACT: 'contact email removal',
  MOVE_CONTACT_EMAIL_TO_ACCOUNT: 'contact email transfer to account',
  REMOVE_CONTACT_EMAIL_FROM_ACCOUNT: 'contact email removal from account',
  MERGE_CONTACTS: 'contact merge',
  ARCHIVE_CONTACT: 'contact archival',
  MERGE_ACCOUNTS: 'account merge',
  ARCHIVE_ACCOUNT: 'account archival'
} as const

export function isAgentIntegrityOperation(value: unknown): value is keyof typeof OPERATION_ACTION_LABEL {
  return typeof value === 'string' && Object.hasOwn(OPERATION_ACTION_LABEL, value)
}

/** The label of a call that applies integrity actions, such as "Applied contact merge". */
export function formatIntegrityActionsSummary(verb: string, input: unknown): string {
  const items = listOf(isObject(input) && input.items)
  const named = items.map((item) => isObject(item) && isObject(item.action) && item.action.operation)
  const [operation, ...others] = new Set(named.filter(isAgentIntegrityOperation))
  if (operation && others.length === 0) return `${verb} ${OPERATION_ACTION_LABEL[operation]}`
  return items.length > 1 ? `${verb} ${items.length} integrity actions` : `${verb} integrity action`
}
