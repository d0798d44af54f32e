import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { DEFAULT_LOCAL_NOTE_TITLE } from '../../../notes/drafts/draft-title.ts'

const EXISTING_CONTENT_REASON = 'Already captured'

/** Why an event can't be taken from the meeting that it is linked to, if it can't. */
export function getCalendarEventAssociationDisabledReason(meeting: Meeting | undefined): string | undefined {
  if (!meeting) return undefined
  const { is_recorded, has_transcript, pre_signed_media_url, pre_signed_vtt_url, meeting_status } = meeting
  const hasContent = is_recorded || has_transcript || pre_signed_media_url || pre_signed_vtt_url || meeting_status === 'analyzing'
  return hasContent ? EXISTING_CONTENT_REASON : undefined
}

/** The title that a meeting takes from the event it is linked to: none, once somebody has named it. */
export function getCalendarEventTitleUpdate(
  currentTitle: string | null | undefined,
  eventTitle: string | null | undefined
): string | undefined {
  const isNamed = (currentTitle?.trim() || DEFAULT_LOCAL_NOTE_TITLE) !== DEFAULT_LOCAL_NOTE_TITLE
  return (!isNamed && eventTitle?.trim()) || undefined
}
