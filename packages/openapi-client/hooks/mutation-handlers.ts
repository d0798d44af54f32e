import type { QueryClient } from '@tanstack/react-query'

/** What a write hook says about its operation. */
export interface MutationHookContext {
  operation: string
  service: string
  method: string
  /** The types of the records that the write changes: their cached answers become stale. */
  resources?: readonly string[]
  /** Finds the changed record's id where neither the call nor the answer has it in `id`. */
  resolveId?: (data: unknown, variables: unknown) => unknown
}

export interface NotificationRecord {
  error?: unknown
  [detail: string]: unknown
}

type Handler<Outcome, Variables, Started> = (outcome: Outcome, variables: Variables, started: Started, context: Started) => unknown

interface SuccessOptions<Data, Variables, Started> {
  successNotification?: NotificationRecord
  onSuccess?: Handler<Data, Variables, Started>
}

interface ErrorOptions<Failure, Variables, Started> {
  /** False keeps a failure out of the log. */
  errorReporting?: boolean
  /** False keeps a failure quiet; a record takes the place of the usual notification. */
  errorNotification?: false | NotificationRecord | null
  onError?: Handler<Failure, Variables, Started | undefined>
}

/** What a caller may say about a write, besides the options of the query cache. */
export interface MutationHookOptions<Data, Failure, Variables, Started>
  extends SuccessOptions<Data, Variables, Started>, ErrorOptions<Failure, Variables, Started> {}

export type DisplayToast = (notification: NotificationRecord) => void

export type LogError = (error: unknown, context: { payload?: unknown; tags: Record<string, string> }) => void

/** Makes what runs after a successful write. It returns what the caller's own handler returns. */
export function buildSuccessHandler<Data, Variables, Started>({
  ctx,
  queryClient,
  displayToast,
  options
}: {
  ctx: MutationHookContext
  queryClient: QueryClient
  displayToast: DisplayToast
  options: SuccessOptions<Data, Variables, Started>
}): Handler<Data, Variables, Started> {
  return (data, variables, started, context) => {
    if (ctx.resources?.length) invalidateChanged(queryClient, ctx, pickId(ctx, data, variables))
    if (options.successNotification) displayToast(options.successNotification)
    return options.onSuccess?.(data, variables, started, context)
  }
}

/** Makes what runs after a failed write. It returns what the caller's own handler returns. */
export function buildErrorHandler<Failure, Variables, Started>({
  ctx,
  displayToast,
  logError,
  options
}: {
  ctx: MutationHookContext
  displayToast: DisplayToast
  logError: LogError
  options: ErrorOptions<Failure, Variables, Started>
}): Handler<Failure, Variables, Started | undefined> {
  return (error, variables, started, context) => {
    if (options.errorReporting !== false) logError(error, { payload: variables, tags: tagsOf(ctx) })
    if (options.errorNotification) displayToast({ ...options.errorNotification })
    else if (options.errorNotification !== false) displayToast({ error })
    return options.onError?.(error, variables, started, context)
  }
}

export function tagsOf({ operation, service, method }: MutationHookContext): Record<string, string> {
  return { operation, service, method, instrumentation: 'api-client-hooks' }
}

/** The changed record's id. A write may have been called without values, and may come back without an answer. */
export function pickId(ctx: MutationHookContext, data: unknown, variables: unknown): unknown {
  if (ctx.resolveId) return ctx.resolveId(data, variables)
  return idOf(variables) ?? idOf(data)
}

function idOf(value: unknown): unknown {
  return (value as { id?: unknown } | null | undefined)?.id
}

function invalidateChanged(queryClient: QueryClient, { resources = [], resolveId }: MutationHookContext, id: unknown): void {
  // A refetch that fails shows in its own query; these promises never reject.
  for (const resource of resources) {
    void queryClient.invalidateQueries({ queryKey: [resource, 'list'] })
    if (id || !resolveId) void queryClient.invalidateQueries({ queryKey: [resource, 'detail'] })
    // The refetch that the line before has started is new enough: it isn't started again.
    if (id) void queryClient.invalidateQueries({ queryKey: [resource, 'detail', id] }, { cancelRefetch: false })
  }
}
