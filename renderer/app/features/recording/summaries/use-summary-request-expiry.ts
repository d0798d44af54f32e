import { useEffect } from 'react'
import { useSummaryGenerationStore } from './summary-generation-store.ts'

const PATIENCE_MS = 15 * 60_000

/**
 * Gives up a summary on which the backend is not working a quarter of an hour after the request: the app may have quit before
 * it asked. The status is undefined while the meeting is not loaded.
 */
export function useSummaryRequestExpiry(meetingId: string | null | undefined, meetingStatus: string | null | undefined): void {
  const requestedAt = useSummaryGenerationStore((requests) => (meetingId ? requests.requestedAtByMeetingId[meetingId] : undefined))
  const mayBeWriting = meetingStatus === undefined || meetingStatus === 'analyzing'

  useEffect(() => {
    if (!meetingId || requestedAt === undefined || mayBeWriting) return
    const giveUp = () => useSummaryGenerationStore.getState().clearRequested(meetingId, requestedAt)
    const timer = setTimeout(giveUp, requestedAt + PATIENCE_MS - Date.now())
    return () => clearTimeout(timer)
  }, [meetingId, requestedAt, mayBeWriting])
}
