/*
 * Opens a calendar event's meeting and asks for its recording in one go, without waiting for
 * either. The page change is detached and the start is left to the replacement store, so the
 * returned promise says nothing about whether recording began. The same meeting id ties together
 * the typing target, the route and the request.
 */
import { useNavigate } from '@tanstack/react-router'
import { useCallback } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { typeInto } from '../../notes/editing/type-ahead.ts'
import type { RecordingEntryPoint } from '../analytics/recording-events.ts'
import { useResolveTranscriptionKeyterms } from '../keyterms/use-resolve-transcription-keyterms.ts'
import { beginRecordingActivationAttempt } from '../state/recording-activation.ts'
import { useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { startCalendarEventRecording } from './start-flows.ts'

/** Opens the meeting of a calendar event and records it. The call settles with the request; the start tells of its own failure. */
export function useStartCalendarEventRecording() {
  const navigate = useNavigate()
  const { id: userId } = useCurrentUser()
  const resolveKeyterms = useResolveTranscriptionKeyterms()

  const startRecordingAndNavigate = useCallback(
    async (meetingId: string, meetingTitle: string | null | undefined, entryPoint: RecordingEntryPoint) => {
      const title = titleOrFallback(meetingTitle)
      typeInto(meetingId)
      // Taken at the press and passed along with the request, so the attempt exists before the
      // store decides when to run the start.
      const lifecycleToken = beginRecordingActivationAttempt('calendar_event', entryPoint)
      detach(navigate({ to: '/meetings/$meetingId', params: { meetingId }, search: {} }), 'open the meeting')
      useRecordingReplacementStore.getState().requestStart({
        targetMeetingId: meetingId,
        targetTitle: title,
        mode: 'calendar_event',
        lifecycleToken,
        // Runs only when the store calls it, so the key terms are those of that moment, while the
        // title is the one fixed at the press.
        start: () => startCalendarEventRecording({ meetingId, userId, title, keyterms: resolveKeyterms(meetingId) })
      })
    },
    [navigate, resolveKeyterms, userId]
  )

  return { startRecordingAndNavigate }
}
