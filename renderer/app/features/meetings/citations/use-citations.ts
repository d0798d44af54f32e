import { useMemo } from 'react'
import { apiClient } from '#packages/openapi-client/index.ts'
import type { ListCitationsBody, NoteView } from '#packages/openapi-client/operations/index.ts'
import { toCitationMap, transformCitationToRefData, transformPreMeetingPrepCitation, type CitationMap } from './citation-map.ts'

const TRANSFORMS = { MEETING_SUMMARY: transformCitationToRefData, PRE_MEETING_PREP: transformPreMeetingPrepCitation }

/** The citations of a summary. They wait until it is ready to be seen, so they never hold it up. */
export function useMeetingSummaryCitations(view: NoteView | undefined, { isReady = true } = {}): { citations: CitationMap } {
  return useCitations('MEETING_SUMMARY', view, isReady)
}

export function usePreMeetingPrepCitations(view: NoteView | undefined): { citations: CitationMap } {
  return useCitations('PRE_MEETING_PREP', view, true)
}

function useCitations(type: ListCitationsBody['for_object_type'], view: NoteView | undefined, isReady: boolean) {
  const { data } = apiClient.CitationService.useListCitationsByForObject({
    // A text that is written anew has other sentences behind the same numbers.
    requestOptions: { body: { for_object_id: view?.id ?? '', for_object_type: type }, id: view?.current_history_id ?? undefined },
    queryOptions: { enabled: Boolean(view?.id) && isReady }
  })
  return { citations: useMemo(() => toCitationMap(data?.list_data ?? [], TRANSFORMS[type]), [data, type]) }
}
