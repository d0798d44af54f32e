import { useNavigate } from '@tanstack/react-router'
import { useEffect, useEffectEvent, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { toast, dismissToast, generateToastId } from '#packages/ui/index.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { useOnlineStatus } from '../../../../base/network/use-online-status.ts'
import { meetingRouteIdForLocalDraft } from '../../../notes/drafts/draft-route.ts'
import type { DraftFacts } from '../../../notes/drafts/use-draft-facts.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { continueInNewLocalNoteDraft } from '../../../notes/drafts/open-draft.ts'
import { typeInto } from '../../../notes/editing/type-ahead.ts'
import { failureText } from '../../../../base/error-reporting/failure-text.ts'
import { provisionDraft } from './provision-draft.ts'

/** By then the user wonders whether anything is being recorded. */
const PATIENCE_MS = 10_000

const failureToastAttemptByDraft = new WeakMap<LocalNoteDraft, number>()

export interface Provisioning {
  /** Nothing has been sent, and nothing is until the network is back. */
  isWaitingForNetwork: boolean
  /** The backend has not answered yet. The recording starts when it does. */
  isWaitingForBackend: boolean
  /** No meeting has come of it. */
  hasFailed: boolean
  retry(): void
}

/** Provisions the draft that a page shows. The run belongs to the draft, and goes on when the page is left. */
export function useProvisioning(draft: LocalNoteDraft, snapshot: DraftFacts): Provisioning {
  const { meetingId, meetingCreateAttempted, isHydrated, hydrationFailed, provisioningAttempt, provisioningBlocked } = snapshot
  const navigate = useNavigate()
  const [isWaitingForBackend, setIsWaitingForBackend] = useState(false)
  const isWaitingForNetwork = !useOnlineStatus() && !meetingId && !meetingCreateAttempted
  const mayRun = isHydrated && !hydrationFailed && !isWaitingForNetwork

  function retry(): void {
    if (meetingId || (draft.createdLocallyThisSession && !meetingCreateAttempted)) {
      draft.markProvisioningRetryable()
      typeInto(draft.draftId)
      return draft.requestProvisioningRetry()
    }
    // A draft that may have made a meeting never asks for another, so its text goes on in a new one.
    dismissToast(failureToastId(draft, provisioningAttempt))
    const { draftId } = continueInNewLocalNoteDraft(draft)
    typeInto(draftId)
    const params = { meetingId: meetingRouteIdForLocalDraft(draftId) }
    detach(navigate({ to: '/meetings/$meetingId', params, replace: true }), 'open a new note')
  }

  const retryFromToast = useEffectEvent(retry)
  useEffect(() => {
    if (!mayRun) return
    // The toast's offer holds for one press, and only while the page is there to take it up.
    let isOffered = true
    const takeOffer = () => {
      if (isOffered) retryFromToast()
      isOffered = false
    }
    const patience = setTimeout(() => setIsWaitingForBackend(true), PATIENCE_MS)
    const stopWaiting = () => {
      clearTimeout(patience)
      setIsWaitingForBackend(false)
    }
    draft
      .beginProvisioning(() => provisionDraft(draft))
      .catch((error: unknown) => tellFailure(draft, provisioningAttempt, error, isOffered ? takeOffer : undefined))
      .finally(stopWaiting)
    return () => {
      isOffered = false
      stopWaiting()
      dismissToast(failureToastId(draft, provisioningAttempt))
    }
  }, [draft, mayRun, provisioningAttempt])

  return { isWaitingForNetwork, isWaitingForBackend, hasFailed: provisioningBlocked && !meetingId, retry }
}

function failureToastId(draft: LocalNoteDraft, attempt: number): string {
  return generateToastId('provisioning-failed', `${draft.draftId}:${attempt}`)
}

/** Once for each attempt, however many pages have joined it. */
function tellFailure(draft: LocalNoteDraft, attempt: number, error: unknown, onRetry: (() => void) | undefined): void {
  if (failureToastAttemptByDraft.get(draft) === attempt) return
  failureToastAttemptByDraft.set(draft, attempt)
  toast({
    id: failureToastId(draft, attempt),
    variant: 'destructive',
    title: translate('desktop:meeting.provisioningFailed', 'Failed to start transcription'),
    description: failureText(error, translate('desktop:meeting.provisioningFailedDetail', 'Something went wrong. Please try again.')),
    action: onRetry && { label: translate('shared:tryAgain', 'Try again'), onClick: onRetry }
  })
}
