/*
 * Reads one meeting through two lookups and hands back a single result. The followed lookup
 * supplies the record, its status and whatever else is spread out; the other adds only related
 * records and a loading flag. While `processing` holds, one delayed refetch of both runs beside
 * the polling of the followed one.
 */
import { useCallback, useEffect, useMemo } from 'react'
import { detach } from '../../../../base/error-reporting/detach.ts'
import {
  MEETING_NOTE_RELATIONSHIP_FIELDS,
  MEETING_SECONDARY_RELATIONSHIP_FIELDS
} from '../../../meeting-records/meeting-relationship-fields.ts'
import { useMeeting } from '../../../meeting-records/use-meeting.ts'
import { useFollowedMeeting } from '../use-followed-meeting.ts'

const PROCESSING_REFETCH_DELAY_MS = 1_000

/** A meeting in two requests: a light one with its note, which may be repeated, and one with its people and CRM records. */
export function usePersistedMeeting(meetingId: string, { freshlyCreated, processing }: { freshlyCreated: boolean; processing: boolean }) {
  const shell = useFollowedMeeting(meetingId, { freshlyCreated, processing, relationships: MEETING_NOTE_RELATIONSHIP_FIELDS })
  const relationships = useMeeting(meetingId, { relationships: MEETING_SECONDARY_RELATIONSHIP_FIELDS })

  // Taken out of the lookup objects so that `refetch` changes only with these functions; a changed
  // `refetch` restarts the timer below.
  const [refetchShell, refetchRelationships] = [shell.refetch, relationships.refetch]
  const refetch = useCallback(
    () => detach(Promise.all([refetchShell(), refetchRelationships()]), 'load the meeting'),
    [refetchShell, refetchRelationships]
  )

  useEffect(() => {
    if (!processing) return
    const timer = setTimeout(refetch, PROCESSING_REFETCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [processing, refetch])

  const [own, others] = [shell.record?.related_records, relationships.record?.related_records]
  // Where both have a key, the secondary lookup wins. Either may still be undefined, which spreads
  // to nothing.
  const relatedRecords = useMemo(() => ({ ...own, ...others }), [own, others])
  return { ...shell, relatedRecords, areRelationshipsLoading: relationships.isLoading, refetch }
}
