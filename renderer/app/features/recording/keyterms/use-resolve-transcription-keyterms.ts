import { useCallback } from 'react'
import { queryClient } from '#packages/openapi-client/index.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { mapOrgCustomWordsToKeyterms, meetingWordsQuery, orgCustomWordsQueryOptions, trackerPhrasesQuery } from './keyterm-queries.ts'
import { startTranscriptionKeytermResolution, type KeytermResolution } from './keyterm-resolution.ts'

/** Gives what a start calls as soon as it knows its meeting, so that the key terms arrive while the session is being opened. */
export function useResolveTranscriptionKeyterms(): (meetingId: string) => KeytermResolution {
  const { organization_id } = useCurrentUser()
  return useCallback((meetingId) => resolveTranscriptionKeyterms(meetingId, organization_id), [organization_id])
}

/** The same outside a component. */
export function resolveTranscriptionKeyterms(meetingId: string, organizationId: string): KeytermResolution {
  return startTranscriptionKeytermResolution({
    meetingId,
    fetchers: {
      meetingWords: (id) => queryClient.fetchQuery(meetingWordsQuery(id)),
      orgCustomWords: () => queryClient.fetchQuery(orgCustomWordsQueryOptions(organizationId)).then(mapOrgCustomWordsToKeyterms),
      trackerPhrases: () => queryClient.fetchQuery(trackerPhrasesQuery(organizationId))
    }
  })
}
