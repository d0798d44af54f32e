/*
 * Turns a conversation into the texts a person sees and searches. The label, the detail beside it
 * and the search all take the handle from handleOf, so they agree on whose conversation it is.
 */
import type { EligibleConversation } from '#shared/texts/conversations.ts'
import { classifyHandleKind, handleFromChatId } from '#shared/texts/handles.ts'

export const UNKNOWN_CONVERSATION = 'Unknown conversation'
const MIN_SEARCH_DIGITS = 3

const digitsOf = (text: string): string => text.replace(/\D/g, '')
const handleOf = ({ participantHandle, chatId }: EligibleConversation): string | null => participantHandle ?? handleFromChatId(chatId)

/** Writes a North American number as people do there, and leaves any other as it is. */
export function formatPhone(value: string): string {
  // "14155550100" splits into 1, 415, 555 and 0100. With ten digits the optional 1 gives way:
  // "1155550100" has area code 115 and no "+1".
  const found = /^(1?)(\d{3})(\d{3})(\d{4})$/.exec(digitsOf(value))
  return found ? `${found[1] ? '+1 ' : ''}(${found[2]}) ${found[3]}-${found[4]}` : value
}

export function formatHandle(handle: string): string {
  return classifyHandleKind(handle) === 'email' ? handle : formatPhone(handle)
}

export function friendlyConversationLabel(conversation: EligibleConversation, contactName?: string): string {
  // Blank names are skipped like missing ones, hence || and not ??.
  return contactName?.trim() || conversation.displayName?.trim() || formatHandle(handleOf(conversation) ?? '') || UNKNOWN_CONVERSATION
}

/** The handle, unless the label says it already. */
export function conversationHandleDetail(conversation: EligibleConversation, label: string): string | null {
  const detail = formatHandle(handleOf(conversation) ?? '')
  return detail && detail !== label ? detail : null
}

export function matchesConversationSearch(conversation: EligibleConversation, query: string, contactName?: string): boolean {
  const needle = query.trim().toLowerCase()
  const handle = handleOf(conversation) ?? ''
  // A blank query matches every conversation, since the handle is at least an empty text.
  if ([contactName, conversation.displayName, handle].some((text) => text?.toLowerCase().includes(needle))) return true
  // A number is found however it is punctuated.
  const digits = digitsOf(needle)
  // Whatever is left besides digits makes the query a text: "x415555" is not searched as a number,
  // while "(415) 555-01" becomes 41555501.
  const isNumber = digits.length >= MIN_SEARCH_DIGITS && digits === needle.replace(/[\s()+.-]/g, '')
  return isNumber && classifyHandleKind(handle) === 'phone' && digitsOf(handle).includes(digits)
}
