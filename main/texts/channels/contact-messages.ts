/*
 * Fetches one page of a contact's messages and renames the backend's snake_case fields to the
 * names used in the app. To walk through all pages, a caller starts with a null cursor and passes
 * each nextCursor back in.
 */
import type { ImessageContactMessagesPage } from '#packages/openapi-client/operations/index.ts'
import type { ContactMessagesPage } from '#shared/texts/conversations.ts'
import { ContactMessagesApiError } from '../requests/api-errors.ts'
import { pathSegment } from '../requests/paths.ts'
import { requestJson, type RequestArea } from '../requests/request-json.ts'

const CONTACT_MESSAGES: RequestArea = { category: 'imessage-history-import', RefusalError: ContactMessagesApiError }

/** One page of what the backend holds of the texts with a contact, the newest first. */
export async function getContactMessages(contactId: string, cursor: string | null): Promise<ContactMessagesPage> {
  // Null and an empty string both ask for the first page. A cursor is escaped, so 'a+b=' is sent
  // as ?cursor=a%2Bb%3D and not misread as a space.
  const query = cursor ? `?${new URLSearchParams({ cursor }).toString()}` : ''
  const page = await requestJson<ImessageContactMessagesPage>(CONTACT_MESSAGES, {
    operation: 'list_contact_messages',
    path: `imessage_contacts/${pathSegment(contactId)}/messages${query}`
  })
  // Copied field by field, so whatever else the backend adds does not reach the page.
  return {
    contactId: page.contact_id,
    totalCount: page.total_count,
    nextCursor: page.next_cursor,
    messages: page.messages.map((message) => ({
      id: message.id,
      activityId: message.activity_id,
      contactId: message.contact_id,
      direction: message.direction,
      counterpartyHandle: message.counterparty_handle,
      sentAt: message.sent_at,
      body: message.body,
      ingestSource: message.ingest_source
    }))
  }
}
