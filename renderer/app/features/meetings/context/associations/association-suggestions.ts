/*
 * Fetches the accepted association suggestions of a meeting and reduces them to the ids of the
 * accounts and contacts they linked. A suggestion joins two records and the meeting may be either
 * one, so the grouping first finds the end that is not the meeting and then sorts by that end's
 * type. The grouping is a plain function, usable on records from elsewhere.
 */
import { apiClient } from '#packages/openapi-client/index.ts'
import type { AiRecFilter, AiRecommendation, RecommendedRecord } from '#packages/openapi-client/operations/index.ts'

/**
 * Serves both as the key in the request filter and as the type that an end must have to count as
 * the meeting.
 */
const MEETING_OBJECT_NAME = 'meeting'

interface AssociationSuggestion {
  rec: AiRecommendation
  /** The record that the meeting is to be linked to. */
  otherEnd: RecommendedRecord
  objectName: string
}

export type AcceptedSuggestionIds = Record<'account' | 'contact', ReadonlySet<string>>

/** Which of a meeting's accounts and contacts were linked because the backend suggested them. */
export function useMeetingAcceptedAssociationIds({ meetingId, enabled }: { meetingId: string; enabled: boolean }): AcceptedSuggestionIds {
  const { data } = apiClient.ObjectMetadataService.useListAiRecsByRecords({
    requestOptions: { body: { filter: buildMeetingAssociationSuggestionsFilter(meetingId, ['ACCEPTED']) } },
    queryOptions: { enabled }
  })
  // Until the answer arrives there are no records, so both sets are empty. They are built anew on
  // each render and should not be relied on to keep their identity.
  const { account, contact } = groupMeetingAssociationSuggestions({ records: data?.records ?? [], meetingId })
  const idsOf = (suggestions: AssociationSuggestion[]) => new Set(suggestions.map(({ otherEnd }) => otherEnd.record_id))
  return { account: idsOf(account), contact: idsOf(contact) }
}

function buildMeetingAssociationSuggestionsFilter(meetingId: string, statuses: string[]): AiRecFilter {
  return { record_ids_by_identifier: { [MEETING_OBJECT_NAME]: [meetingId] }, statuses, operations: ['ASSOCIATE'] }
}

/** The suggestions to link this meeting to an account, and those to link it to a contact. */
export function groupMeetingAssociationSuggestions({
  records,
  meetingId
}: {
  records: { recommendations: AiRecommendation[] }[]
  meetingId: string
}): Record<'account' | 'contact', AssociationSuggestion[]> {
  // Flattened across records first, because one record can carry several recommendations. A
  // suggestion in which neither end is this meeting is dropped here.
  const suggestions = records
    .flatMap(({ recommendations }) => recommendations ?? [])
    .filter(isAssociateRec)
    .flatMap((rec) => {
      const otherEnd = getOtherEnd(rec, meetingId, MEETING_OBJECT_NAME)
      return otherEnd ? [{ rec, otherEnd, objectName: objectNameOf(otherEnd) }] : []
    })
  // Other types, such as a pipeline, match neither call and so fall out of the result.
  const ofType = (name: string) => suggestions.filter(({ objectName }) => objectName === name)
  return { account: ofType('account'), contact: ofType('contact') }
}

/**
 * The request already asks for this operation, but the grouping checks it too, since it accepts
 * records that did not come through that filter.
 */
function isAssociateRec({ kind }: AiRecommendation): boolean {
  return kind.operation === 'ASSOCIATE'
}

function getOtherEnd({ source_record: source, target_record: target }: AiRecommendation, recordId: string, objectName: string) {
  // The source is tried first. For contact:dana to meeting:m it does not match, so the target is
  // tested and the source, dana, is returned.
  if (isSameEnd(source, recordId, objectName)) return target
  return isSameEnd(target, recordId, objectName) ? source : undefined
}

/**
 * An id alone is not enough: a note with the id m is not the meeting m.
 */
function isSameEnd(end: RecommendedRecord | null | undefined, recordId: string, objectName: string): boolean {
  return end?.record_id === recordId && objectNameOf(end) === objectName
}

function objectNameOf({ identifier }: RecommendedRecord): string {
  // Not every identifier has an object_name, so its presence is tested before it is read.
  return 'object_name' in identifier ? identifier.object_name : ''
}
