import {
  useMutation,
  useQuery,
  type QueryClient,
  type UseMutationOptions,
  type UseMutationResult,
  type UseQueryOptions,
  type UseQueryResult
} from '@tanstack/react-query'
import type { CachedRead } from '#packages/openapi-client/operations/index.ts'
import type { ApiFailure } from '../client/api-failure.ts'
import type { Client, RequestValues } from '../client/client.ts'
import {
  buildErrorHandler,
  buildSuccessHandler,
  tagsOf,
  type DisplayToast,
  type LogError,
  type MutationHookContext,
  type MutationHookOptions
} from './mutation-handlers.ts'
import { createQueryKey } from './query-key.ts'

/** What a read hook says about its operation: its name, and where its answers stand in the cache. */
export interface QueryHookContext extends CachedRead {
  id: string
}

export type QueryOptions<Data, Selected = Data> = Partial<UseQueryOptions<Data, ApiFailure, Selected>>

export type MutationOptions<Data, Variables, Started = unknown> = Omit<
  UseMutationOptions<Data, ApiFailure, Variables, Started>,
  'mutationFn' | 'onSuccess' | 'onError'
> &
  MutationHookOptions<Data, ApiFailure, Variables, Started>

export interface HookDependencies {
  queryClient: QueryClient
  client: Client
  displayToast: DisplayToast
  logError: LogError
}

export interface BoundHooks {
  /** Reads through the cache. */
  useKiroaQuery<Data, Selected = Data>(query: {
    ctx: QueryHookContext
    queryFn: (context: { signal: AbortSignal }) => Promise<Data>
    requestOptions?: RequestValues & { id?: string }
    queryOptions?: QueryOptions<Data, Selected>
  }): UseQueryResult<Selected, ApiFailure>
  /** Writes, and makes what the cache holds of the changed records stale. */
  useKiroaMutation<Data, Variables, Started>(
    ctx: MutationHookContext,
    mutationFn: (variables: Variables) => Promise<Data>,
    options?: MutationOptions<Data, Variables, Started>
  ): UseMutationResult<Data, ApiFailure, Variables, Started>
}

export function createBoundKiroaHooks({ queryClient, client, displayToast, logError }: HookDependencies): BoundHooks {
  return {
    useKiroaQuery({ ctx, queryFn, requestOptions, queryOptions }) {
      const { id, resource, op, v2 } = ctx
      const prefix = resource ? [resource, ...(op && !v2 ? [op] : [])] : []
      const queryKey = [...prefix, ...createQueryKey(client, { id, options: requestOptions, v2 })]
      return useQuery({ queryKey, queryFn, ...queryOptions }, queryClient)
    },

    useKiroaMutation(ctx, mutationFn, options = {}) {
      const succeeded = buildSuccessHandler({ ctx, queryClient, displayToast, options })
      const failed = buildErrorHandler({ ctx, displayToast, logError, options })
      return useMutation(
        {
          ...options,
          mutationFn,
          // Handlers look for what `onMutate` returned in the third place or in the fourth.
          onSuccess: (data, variables, started) => contain(() => succeeded(data, variables, started, started)),
          onError: (error, variables, started) => contain(() => failed(error, variables, started, started))
        },
        queryClient
      )

      /** A handler that fails must not turn a successful write into a failed one. Nothing waits for what it starts. */
      function contain(handle: () => unknown): void {
        void (async () => handle())().catch((error: unknown) => logError(error, { tags: tagsOf(ctx) }))
      }
    }
  }
}
