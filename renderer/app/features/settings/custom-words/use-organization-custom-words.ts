import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import type { CustomWord } from '#packages/openapi-client/operations/index.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { orgCustomWordsQueryOptions, saveOrgCustomWords } from '../../recording/keyterms/keyterm-queries.ts'
import type { CustomWordsChange } from './custom-word-changes.ts'

/** The organisation's words, which the next recording starts with. A change shows at once, and goes again if it is not saved. */
export function useOrganizationCustomWords() {
  const { id: userId, organization_id: organizationId, isAdmin: canEdit } = useCurrentUser()
  const queryClient = useQueryClient()
  const options = orgCustomWordsQueryOptions(organizationId)
  const { queryKey } = options
  // A later read that fails leaves the words and a draft where they are.
  const { data: words = [], isPending: isLoading, isLoadingError: isError, refetch } = useQuery(options)

  const { mutateAsync: save, isPending: isSaving } = useMutation({
    async mutationFn(change: CustomWordsChange): Promise<CustomWord[]> {
      await queryClient.cancelQueries({ queryKey, exact: true })
      let known = queryClient.getQueryData(queryKey) ?? []
      queryClient.setQueryData(queryKey, change(known))
      try {
        return await saveOrgCustomWords({ organizationId, queryClient, change: (present) => change((known = present)) })
      } catch (error) {
        // With what colleagues have done meanwhile, which may be the very reason.
        queryClient.setQueryData(queryKey, known)
        throw error
      }
    }
  })

  return { words, isLoading, isError, refetch, canEdit, userId, save, isSaving }
}
