/*
 * Asks the desktop bridge for verdicts on a list of conversations and asks again on a timer while
 * some verdict is retryable. The query is keyed by the chat ids in their order, so a reordered
 * list is a new check.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { ConversationEligibility, ConversationToEvaluate } from '#shared/texts/conversations.ts'
import { CONVERSATION_ELIGIBILITY_QUERY_KEY } from '../query-keys.ts'
import { isRetryable } from './eligibility.ts'

const ELIGIBILITY_RECHECK_INTERVAL_MS = 15_000

/** The backend's verdict on each conversation. The last verdicts stay while another list is checked, and if that fails. */
export function useConversationEligibility(conversations: ConversationToEvaluate[]) {
  const enabled = conversations.length > 0
  const { data, isFetching, refetch } = useQuery({
    queryKey: [...CONVERSATION_ELIGIBILITY_QUERY_KEY, conversations.map(({ chatId }) => chatId)],
    queryFn: () =>
      window.desktopBridge.imessage.evaluateEligibility(
        conversations.map(({ chatId, participantHandle }) => ({ chatId, participantHandle }))
      ),
    enabled,
    staleTime: 0,
    refetchOnWindowFocus: false,
    refetchInterval: ({ state }) => eligibilityRecheckInterval(state.data)
  })
  const [latest, setLatest] = useState(data)
  // Setting state during render makes React render again at once. The comparison ends that after
  // one round.
  if (data && data !== latest) setLatest(data)
  // An empty list gets no verdicts, even if some are remembered from before.
  return { data: enabled ? latest : undefined, isFetching, refetch }
}

/**
 * One "check_failed" among many settled verdicts is enough for another check of the whole list in
 * 15 seconds. With none, or before the first answer, the timer is off.
 */
export function eligibilityRecheckInterval(results: ConversationEligibility[] | undefined): number | false {
  return results?.some(isRetryable) ? ELIGIBILITY_RECHECK_INTERVAL_MS : false
}
