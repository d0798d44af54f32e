/*
 * Shows a status line when some conversations could not be judged, either because an excluded list
 * is unavailable or because their check can be tried again. The verdicts are boiled down to a
 * count and a flag. The flag wins: only then are the lists named and a button offered that leads
 * to the exclusions. Trying again asks the model for the verdicts anew.
 */
import { Button } from '#packages/ui/index.ts'
import type { ConversationEligibility } from '#shared/texts/conversations.ts'
import { useConnectionId } from '../connection/use-connection-status.ts'
import { isRetryable } from '../conversations/eligibility.ts'
import type { ChatSyncListModel } from '../conversations/use-chat-sync-list.ts'
import { InlineNotice } from '../notices.tsx'
import { plural } from '../plural.ts'
import { exclusionsInForce, useExcludedListProblems, useExclusionSubjectNames } from '../policy/exclusions.ts'
import { useSyncPolicy } from '../policy/sync-policy-query.ts'
import { describeExcludedListPause } from './import-texts.ts'

/** Says what kept the backend from judging conversations. */
export function EligibilityProblems({ model }: { model: ChatSyncListModel }) {
  const { retryableCount, hasUnavailableList } = summarizeEligibilityProblems(model.eligibilityResults ?? [])
  const pausingLists = usePausingExcludedLists(hasUnavailableList)
  if (!hasUnavailableList && retryableCount === 0) return null
  return (
    <div role="status" className="flex items-center gap-2">
      <InlineNotice>
        {hasUnavailableList
          ? describeExcludedListPause(pausingLists)
          : `Couldn’t check ${plural(retryableCount, 'conversation')} right now.`}
      </InlineNotice>
      {hasUnavailableList && (
        <Button variant="ghost" size="sm" onClick={showExclusions}>
          Review exclusions
        </Button>
      )}
      <Button variant="outline" size="sm" isLoading={model.isCheckingEligibility} onClick={model.refetchEligibility}>
        Try again
      </Button>
    </div>
  )
}

function summarizeEligibilityProblems(results: ConversationEligibility[]) {
  return {
    retryableCount: results.filter(isRetryable).length,
    hasUnavailableList: results.some(({ reason }) => reason === 'excluded_list_unavailable')
  }
}

function usePausingExcludedLists(isPaused: boolean): { name: string | undefined }[] {
  const connectionId = useConnectionId()
  // Hooks have to run on every render, so the flag comes in as an argument, and the connection id
  // is handed on only while a list is unavailable.
  const { data: policy } = useSyncPolicy(isPaused ? connectionId : undefined)
  const lists = exclusionsInForce(policy).filter(({ subject_type }) => subject_type === 'contact_list')
  const names = useExclusionSubjectNames(lists)
  // A list whose name is not found stays in with an undefined name, which the notice words as a
  // list that no longer exists.
  return [...useExcludedListProblems(lists).keys()].map((id) => ({ name: names.get(id) }))
}

function showExclusions(): void {
  const section = document.getElementById('imessageExclusions')
  section?.scrollIntoView({ block: 'start' })
  // Without preventScroll the focus could move the page again, away from where the line above put
  // it.
  section?.focus({ preventScroll: true })
}
