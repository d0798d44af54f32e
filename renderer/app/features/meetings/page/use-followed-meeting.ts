import { useState } from 'react'
import type { RelatedObjectField } from '#packages/list-filter/index.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { useSummaryRequest } from '../summary/use-meeting-summary.ts'

interface FollowOptions {
  freshlyCreated: boolean
  /** The backend is said to be working on the meeting, though its record may not show that yet. */
  processing?: boolean
  relationships?: RelatedObjectField[]
}

/** A meeting that is asked for again and again while its summary is awaited or the backend works on it. */
export function useFollowedMeeting(meetingId: string | null, { processing = false, ...options }: FollowOptions) {
  const [pollsForStatus, setPollsForStatus] = useState(processing)
  const isSummaryRequested = useSummaryRequest(meetingId) !== undefined
  const lookup = useMeeting(meetingId, { ...options, pollingEnabled: pollsForStatus || isSummaryRequested })

  const isAnalyzing = lookup.meeting?.meeting_status === 'analyzing'
  const isRecorded = lookup.meeting?.is_recorded === true
  const shouldPoll = isAnalyzing || ((pollsForStatus || processing) && !isRecorded)
  if (shouldPoll !== pollsForStatus) setPollsForStatus(shouldPoll)

  return lookup
}
