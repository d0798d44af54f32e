import type { QueryClient, QueryKey } from '@tanstack/react-query'
import { detach } from '../../base/error-reporting/detach.ts'

export const CONNECTION_STATUS_QUERY_KEY = ['desktop', 'imessage-connection-status'] as const
export const PHOTON_READINESS_QUERY_KEY = ['desktop', 'imessage-photon-readiness'] as const
export const ELIGIBLE_CONVERSATIONS_QUERY_KEY = ['desktop', 'imessage-eligible-conversations'] as const
export const HISTORY_IMPORTS_QUERY_KEY = ['desktop', 'imessage-history-imports'] as const
export const PENDING_PROMPTS_QUERY_KEY = ['desktop', 'imessage-pending-prompts'] as const
/** Followed by the list of chat ids. */
export const CONVERSATION_ELIGIBILITY_QUERY_KEY = ['desktop', 'imessage-conversation-eligibility'] as const
/** Followed by the contact's id. */
export const CONTACT_MESSAGES_QUERY_KEY = ['desktop', 'imessage-contact-messages'] as const
/** Followed by the connection's id. */
export const SYNC_POLICY_QUERY_KEY = ['desktop', 'imessage-sync-policy'] as const

const LOCAL_ONLY_QUERY_KEYS: string[] = [CONNECTION_STATUS_QUERY_KEY[1], PHOTON_READINESS_QUERY_KEY[1]]

/** The name of a query of the text sync; any other query has none. */
export function imessageQueryName({ queryKey: [area, name] }: { queryKey: QueryKey }): string | undefined {
  return area === 'desktop' && typeof name === 'string' && name.startsWith('imessage-') ? name : undefined
}

/** Has what stands under these keys read again, without waiting for it. */
export function markStale(queryClient: QueryClient, ...keys: QueryKey[]): void {
  for (const queryKey of keys) detach(queryClient.invalidateQueries({ queryKey }), 'read the text sync again')
}

export function invalidateConnectionDependentImessageQueries(queryClient: QueryClient): void {
  const reading = queryClient.invalidateQueries({
    predicate(query) {
      const name = imessageQueryName(query)
      return name !== undefined && !LOCAL_ONLY_QUERY_KEYS.includes(name)
    }
  })
  detach(reading, 'read the text sync again')
}
