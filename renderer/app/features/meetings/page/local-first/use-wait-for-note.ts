/*
 * Polls with a chain of timeouts in which each poll sets the next, and a return of the network
 * runs the same poll early.
 */
import { useEffect } from 'react'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { GrowingDelay } from '../../../../base/time/growing-delay.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'

const NOTE_POLL_INTERVAL_MS = 1_000
const PATIENT_POLLS = 60

type RefetchMeeting = (options: { restartPropagationWindow: boolean }) => Promise<unknown>

/** Asks for a draft's meeting until that shows its note. After a minute the draft knows that something is wrong, and the asking slows. */
export function useWaitForNote(draft: LocalNoteDraft, isWaiting: boolean, refetchMeeting: RefetchMeeting): void {
  useEffect(() => {
    if (!isWaiting) return
    const laterDelay = new GrowingDelay(2 * NOTE_POLL_INTERVAL_MS)
    let polls = 0
    let timer = setTimeout(poll, NOTE_POLL_INTERVAL_MS)

    function poll(): void {
      // The network may come back while a timer is pending. Without this, that timer would go on
      // beside the new one and double the asking.
      clearTimeout(timer)
      detach(refetchMeeting({ restartPropagationWindow: false }), 'look for the note of a new meeting')
      // Equality, not a threshold, so the failure is marked once per wait, at the 60th poll.
      if (++polls === PATIENT_POLLS) draft.sync.markFailed(new Error('The meeting was created, but its note is not ready to sync yet.'))
      timer = setTimeout(poll, polls < PATIENT_POLLS ? NOTE_POLL_INTERVAL_MS : laterDelay.next())
    }

    window.addEventListener('online', poll)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('online', poll)
    }
  }, [draft, isWaiting, refetchMeeting])
}
