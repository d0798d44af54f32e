/*
 * Puts the open meeting into the recently viewed store, again whenever its id, title or source
 * changes. A null id adds nothing, and a title of blanks only counts as none, so the fallback gets
 * null.
 */
import { useEffect } from 'react'
import type { MeetingSource } from '../../meeting-records/meeting-source.ts'
import { useRecentlyViewedMeetingsStore } from '../../meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'

/** Lists the meeting that is open in the sidebar, under its latest title. */
export function useRememberViewedMeeting(id: string | null, title: string | null | undefined, source: MeetingSource): void {
  const addMeeting = useRecentlyViewedMeetingsStore((store) => store.addMeeting)
  useEffect(() => {
    if (id) addMeeting({ id, title: titleOrFallback(title?.trim() || null), source })
  }, [id, title, source, addMeeting])
}
