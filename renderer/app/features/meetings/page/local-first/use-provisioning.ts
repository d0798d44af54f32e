import { useEffect, useEffectEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { RecordingInterruption } from '#shared/recording/recording-events.ts'
import { dismissToast, generateToastId, useFollowingState } from '#packages/ui/index.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { meetingRouteIdForLocalDraft } from '../../../notes/drafts/draft-route.ts'
import type { DraftFacts } from '../../../notes/drafts/use-draft-facts.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { typeInto } from '../../../notes/editing/type-ahead.ts'
import { interruptionOf } from '../../../recording/state/native-capture.ts'
import { useCaptureState } from '../../../recording/state/use-capture-state.ts'
import { useRecordingStore } from '../../../recording/state/recording-store.ts'
import { tellFailure } from '../../../recording/tell-failure.ts'
import { pressForDraft, provisionDraft, recordWhenProvisioned } from './provision-draft.ts'

const failureToastAttemptByDraft = new WeakMap<LocalNoteDraft, number>()

export interface Provisioning {
  /** The user has just pressed the button for a new note, and its recording is on its way. */
  hasJustBegun: boolean
  /** What its recording, or what was said for it, waits for. */
  interruption: RecordingInterruption | undefined
  /** No meeting has come of it, or not yet, and nothing is to be recorded. */
  hasFailed: boolean
  retry(): void
}

/** Provisions the draft that a page shows. The run belongs to the draft, and goes on when the page is left. */
export function useProvisioning(draft: LocalNoteDraft, snapshot: DraftFacts): Provisioning {
  const { meetingId, isHydrated, hydrationFailed, provisioningAttempt } = snapshot
  const [isRunning, setRunning] = useFollowingState(`${draft.draftId}:${provisioningAttempt}`, () => !meetingId)
  const routeId = meetingRouteIdForLocalDraft(draft.draftId)
  const { isStarting } = useCaptureState(meetingId ?? routeId)
  const interruption = useRecordingStore((recording) => interruptionOf(routeId, recording))
  const isPostponed = interruption !== undefined && !interruption.isOver
  const mayRun = isHydrated && !hydrationFailed

  function retry(): void {
    if (isRunning) return detach(recordWhenProvisioned(draft), 'record a note after all')
    // The page joins a run that the main process has asked for, and tells of its failure.
    if (!draft.provisioning.isProvisioningInFlight) draft.provisioning.markRetryable()
    pressForDraft(draft)
    typeInto(draft.draftId)
    draft.provisioning.requestRetry()
  }

  const retryFromToast = useEffectEvent(retry)
  useEffect(() => {
    if (!mayRun) return
    let isCurrent = true
    // The toast's offer holds for one press, and only while the page is there to take it up.
    let isTaken = false
    const takeOffer = () => {
      if (isCurrent && !isTaken) retryFromToast()
      isTaken = true
    }
    provisionDraft(draft)
      .catch((error: unknown) => tellOnce(draft, provisioningAttempt, error, isCurrent ? takeOffer : undefined))
      .finally(() => {
        if (isCurrent) setRunning(false)
      })
    return () => {
      isCurrent = false
      dismissToast(failureToastId(draft, provisioningAttempt))
    }
  }, [draft, mayRun, provisioningAttempt, setRunning])

  return {
    hasJustBegun: isRunning && isStarting && !isPostponed,
    interruption: meetingId ? undefined : interruption,
    // Who has only just stopped it may want it after all.
    hasFailed: !meetingId && !isStarting && !isPostponed && (!isRunning || draft.createdLocallyThisSession),
    retry
  }
}

function failureToastId(draft: LocalNoteDraft, attempt: number): string {
  return generateToastId('provisioning-failed', `${draft.draftId}:${attempt}`)
}

/** Once for each attempt, however many pages have joined it. */
function tellOnce(draft: LocalNoteDraft, attempt: number, error: unknown, onRetry: (() => void) | undefined): void {
  if (failureToastAttemptByDraft.get(draft) === attempt) return
  failureToastAttemptByDraft.set(draft, attempt)
  tellFailure(translate('desktop:recording.transcriptionFailed', 'Failed to start transcription'), error, undefined, {
    id: failureToastId(draft, attempt),
    action: onRetry && { label: translate('shared:tryAgain', 'Try again'), onClick: onRetry }
  })
}
