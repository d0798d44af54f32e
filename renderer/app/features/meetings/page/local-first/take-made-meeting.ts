import { allOf, fieldFilter, standardObject } from '#packages/list-filter/index.ts'
import { MeetingService, shapeApiError } from '#packages/openapi-client/index.ts'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { bindLocalDraftToMeeting, getLocalDraftIdForMeeting } from '../../../notes/drafts/draft-registry.ts'
import { DEFAULT_LOCAL_NOTE_TITLE } from '../../../notes/drafts/draft-title.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { useOwnRecordingsStore } from '../../../recording/state/own-recordings-store.ts'

/** By so much this computer's clock may be ahead of the backend's. */
const CLOCK_SLACK_MS = 60_000

/**
 * The request for a draft's meeting may have arrived though its answer was lost. Then the backend has a meeting that nobody uses, and the draft
 * takes that.
 */
export async function takeMeetingMadeFor(draft: LocalNoteDraft): Promise<string | undefined> {
  const { orgId, ownerId } = draft
  const { createdAt, title: ownTitle } = draft.getSnapshot()
  const meeting = standardObject('meeting')
  const since = new Date(createdAt - CLOCK_SLACK_MS).toISOString()
  const { data, error, response } = await MeetingService.listMeetingsV2ApiV1MeetingsListPost({
    body: {
      use_corvath_db: true,
      filter_spec: {
        primary_object_identifier: meeting,
        filter: allOf(fieldFilter('invitee_user_id_list', 'CONTAINS', ownerId), fieldFilter('starts_at', 'GTE', since))
      },
      sorting_spec: { primary_object_identifier: meeting, ordered_sorters: [{ field: { path: ['starts_at'] }, order: 'asc' }] }
    }
  })
  if (!data) throw response ? shapeApiError(error, response) : error

  const isUnused = ({ id, origin_platform, meeting_url, organizer_user_id, title, ...meeting }: Meeting) =>
    origin_platform === 'DESKTOP' &&
    !meeting_url &&
    organizer_user_id === ownerId &&
    [ownTitle, DEFAULT_LOCAL_NOTE_TITLE].includes(title ?? '') &&
    !meeting.is_recorded &&
    !getLocalDraftIdForMeeting(orgId, ownerId, id) &&
    !useOwnRecordingsStore.getState().byMeetingId[id]
  const made = data.list_data.map((entry) => entry.data).find(isUnused)
  // Another draft may look for its own just now.
  if (made) bindLocalDraftToMeeting(draft, made.id)
  return made?.id
}
