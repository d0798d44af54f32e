import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import type { PendingSyncPrompt, PromptAnswer } from '#shared/texts/sync-prompts.ts'
import {
  CONVERSATION_ELIGIBILITY_QUERY_KEY,
  HISTORY_IMPORTS_QUERY_KEY,
  markStale,
  PENDING_PROMPTS_QUERY_KEY,
  SYNC_POLICY_QUERY_KEY
} from '../query-keys.ts'

/** The contacts who have texted and about whom the user has not decided yet. */
export function usePendingPrompts({ enabled }: { enabled: boolean }) {
  const queryClient = useQueryClient()
  const { data: prompts = [] } = useQuery({
    queryKey: PENDING_PROMPTS_QUERY_KEY,
    queryFn: () => window.desktopBridge.imessage.listPendingPrompts(),
    enabled
  })
  useEffect(() => {
    if (!enabled) return
    return window.desktopBridge.imessage.onPendingPromptsChanged((changed) => queryClient.setQueryData(PENDING_PROMPTS_QUERY_KEY, changed))
  }, [enabled, queryClient])
  const answer = useMutation({
    mutationFn: (request: PromptAnswer) => window.desktopBridge.imessage.answerPrompt(request),
    // An answer that failed may have turned a chat on all the same.
    onSettled: () => markStale(queryClient, SYNC_POLICY_QUERY_KEY, CONVERSATION_ELIGIBILITY_QUERY_KEY, HISTORY_IMPORTS_QUERY_KEY)
  })
  return { prompts, answer }
}

/** The toast that asks the same as a prompt's card. */
export function toastIdOf({ handle }: PendingSyncPrompt): string {
  return `imessage-sync-prompt-${handle}`
}

export function nameOf({ contactName, handle }: PendingSyncPrompt): string {
  return contactName ?? handle
}

export function describePrompt(prompt: PendingSyncPrompt) {
  return { title: `Sync texts with ${nameOf(prompt)}?`, description: 'New messages will sync to Kiroa.' }
}
