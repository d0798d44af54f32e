import { fieldFilter, type FilterSpec } from '#packages/list-filter/index.ts'
import type { ImessageEligibilityAnswer, ImessageIngestAnswer } from '#packages/openapi-client/operations/index.ts'
import type { Lease } from '../connection/epoch.ts'
import { LiveIngestApiError } from '../requests/api-errors.ts'
import { connectionPath } from '../requests/paths.ts'
import { requestJson, type RequestArea } from '../requests/request-json.ts'
import { toMessageResult, toWireMessage, type MessageResult, type SourceMessage } from '../requests/wire-message.ts'

const LIVE_INGEST: RequestArea = { category: 'imessage-history-import', RefusalError: LiveIngestApiError }

/** Sends messages under the revisions by which they were found eligible. */
export async function ingestLiveMessages(
  lease: Lease,
  known: ImessageEligibilityAnswer,
  messages: SourceMessage[]
): Promise<MessageResult[]> {
  const { results } = await requestJson<ImessageIngestAnswer>(LIVE_INGEST, {
    operation: 'ingest_live_messages',
    path: connectionPath(lease.connectionId, 'messages/_ingest'),
    body: {
      lease_generation: lease.leaseGeneration,
      known_owner_policy_revision: known.owner_policy_revision,
      known_organization_policy_revision: known.organization_policy_revision,
      messages: messages.map(toWireMessage)
    }
  })
  return results.map(toMessageResult)
}

/** Null when there is no name to be had, for whatever reason. */
export async function getContactDisplayName(contactId: string): Promise<string | null> {
  const filter: FilterSpec = {
    primary_object_identifier: { object_kind: 'STANDARD', object_name: 'contact' },
    filter: fieldFilter('id', 'IN', [contactId])
  }
  try {
    const { list_data: contacts } = await requestJson<{ list_data: { data: { display_name?: unknown } }[] }>(LIVE_INGEST, {
      operation: 'list_contacts',
      path: 'contacts/_list',
      body: { cursor: { page_size: 1 }, filter_spec: filter }
    })
    const name = contacts[0]?.data.display_name
    return typeof name === 'string' && name.trim() ? name : null
  } catch {
    return null
  }
}
