import { useSearch } from '@tanstack/react-router'
import { useMemo } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useRelativeTime } from '../../../base/time/use-relative-time.ts'
import { MEETING_NOTE_RELATIONSHIP_FIELDS } from '../../meeting-records/meeting-relationship-fields.ts'
import { useCurrentRouteMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { useActiveLocalSession } from '../../meeting-records/use-active-local-session.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { useIsMeetingOpen } from '../../notes/drafts/use-is-meeting-open.ts'
import type { ActiveRecording } from '../../recording/state/active-recording-store.ts'
import { isNativeCaptureActive } from '../../recording/state/native-capture.ts'
import { useOwnRecordingsStore } from '../../recording/state/own-recordings-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { useShownRecording } from '../../recording/state/use-shown-recording.ts'
import { resolveWidgetState, type RecordingWidgetState } from './widget-state.ts'

/** What the widget shows for the meeting of the open page, as a live value. */
export function useRecordingWidgetState(): RecordingWidgetState {
  const currentUserId = useCurrentUser().id
  const routeId = useCurrentRouteMeetingId()
  const nowMs = useRelativeTime()
  const isOpen = useIsMeetingOpen()
  const activeRecording = useActiveRecording(isOpen)
  // A new note's page gets its meeting's address a moment later than the recording does.
  const routeMeetingId = (isOpen(activeRecording.meetingId) && activeRecording.meetingId) || routeId
  const pausedMeetingId = useRecordingStore((recording) => recording.pausedMeetingId)
  const wasRecordedHere = useOwnRecordingsStore(({ byMeetingId }) => byMeetingId[routeMeetingId ?? '']?.userId === currentUserId)
  const freshlyCreated = useSearch({ strict: false, select: (search) => search.freshlyCreated === true })
  const { record: routeMeeting } = useMeeting(routeMeetingId, { freshlyCreated, relationships: MEETING_NOTE_RELATIONSHIP_FIELDS })
  const activeLocalSession = useActiveLocalSession(routeMeetingId).data
  return useMemo(
    () =>
      resolveWidgetState({
        routeMeetingId,
        routeMeeting,
        nowMs,
        activeRecording,
        pausedMeetingId,
        wasRecordedHere,
        activeLocalSession,
        currentUserId
      }),
    [routeMeetingId, routeMeeting, nowMs, activeRecording, pausedMeetingId, wasRecordedHere, activeLocalSession, currentUserId]
  )
}

/** The recording of the open page. What the main process captures counts before what is to follow it. */
function useActiveRecording(isOpen: (meetingId: string | null) => boolean): ActiveRecording {
  const shown = useShownRecording()
  const captured = useRecordingStore(
    useShallow((recording): ActiveRecording | null => {
      const { meetingId, meetingTitle: title, startedAt } = recording
      return meetingId && isNativeCaptureActive(recording)
        ? { status: 'recording', meetingId, title, startedAt, startingAction: null }
        : null
    })
  )
  // The open meeting's recording may still end while the next one starts.
  return captured && isOpen(captured.meetingId) ? captured : shown
}
