/*
 * Turns the table of operations into React hooks, grouped by service. At run time a loop over the
 * table makes a read hook where an entry has `read` and a write hook where it has `write`; the
 * types above it derive the same names and kinds from the table's type. The two are joined by a
 * cast, so a change to the naming or to the choice of hook has to be made in both. Each hook sends
 * its operation through the shared client and turns a failure into a rejection, which the query
 * library needs to report an error.
 */
import type { UseMutationResult, UseQueryResult } from '@tanstack/react-query'
import { operations, type Answer, type Operation, type ServiceName, type Services } from '#packages/openapi-client/operations/index.ts'
import type { ApiFailure } from '../client/api-failure.ts'
import { orReject, type RequestValues } from '../client/client.ts'
import { capitalize, methodName } from '../client/method-name.ts'
import type { OperationOf, RequestOptions } from '../client/operation-call.ts'
import type { MutationOptions, QueryOptions } from './bound-hooks.ts'
import { createBoundClientContext, type BoundClientContext, type BoundClientSettings } from './bound-client-context.ts'

/**
 * `requestOptions` may be left out only where an empty object would satisfy the operation's
 * options. `getTranscripts` has `meeting_id` in its path, so its hook requires them. `Selected`
 * differs from the answer when a `select` in `queryOptions` reshapes it.
 */
type ReadHook<O extends Operation> = <Selected = Answer<O>>(
  options: { queryOptions?: QueryOptions<Answer<O>, Selected> } & (Record<never, never> extends RequestOptions<O>
    ? { requestOptions?: RequestOptions<O> }
    : { requestOptions: RequestOptions<O> })
) => UseQueryResult<Selected, ApiFailure>

/**
 * `Given` is inferred from the `requestOptions` passed to the hook and decides what a call may
 * still leave out. With `path` given to `usePatchMeeting`, a call needs only `body`, though it may
 * bring another `path`.
 */
type WriteHook<O extends Operation> = <Given extends Partial<RequestOptions<O>> = Record<never, never>, Started = unknown>(options?: {
  /** Goes into every call of the hook; what a call brings itself takes its place. */
  requestOptions?: Given
  mutationOptions?: MutationOptions<Answer<O>, Variables<O, Given>, Started>
}) => UseMutationResult<Answer<O>, ApiFailure, Variables<O, Given>, Started>

/** What each call of a write hook has to bring: whatever the hook wasn't given. */
type Variables<O extends Operation, Given> = OrNothing<Omit<RequestOptions<O>, keyof Given> & Partial<RequestOptions<O>>>

/**
 * Adding void lets `mutate()` be called without an argument when nothing is left to bring, as for
 * `deleteCalendarEvent` once the hook has its path.
 */
type OrNothing<Values> = Record<never, never> extends Values ? Values | void : Values

/**
 * `read` is looked at before `write`, in the same order as in `createServiceHooks`.
 */
type OperationHook<O extends Operation> = O extends { read: object } ? ReadHook<O> : WriteHook<O>

/** The hooks of a service, one for each operation that goes through the cache. */
export type ServiceHooks<S extends ServiceName> = {
  /**
   * Mapping a name to never removes it. `getMeetingTranscriptionHintWords` has neither `read` nor
   * `write`, so its service has no hook for it, while `getTranscripts` becomes
   * `useGetTranscripts`.
   */
  readonly [
    Name in keyof Services[S] & string as Services[S][Name] extends { read: object } | { write: object } ? `use${Capitalize<Name>}` : never
  ]: OperationHook<OperationOf<S, Name>>
}

export type ApiClient = { readonly [S in ServiceName]: ServiceHooks<S> }

/** Makes the hooks of all services, which share one client and one cache. */
export function createApiClient(settings: BoundClientSettings): ApiClient {
  // Made once, outside the loop: hooks with a client or cache of their own could not make each
  // other's answers stale.
  const context = createBoundClientContext(settings)
  const services = Object.entries(operations).map(([service, own]) => [service, createServiceHooks(context, service, own)])
  // `Object.fromEntries` forgets which name goes with which hook, so the compiler takes the cast
  // on trust.
  return Object.fromEntries(services) as ApiClient
}

function createServiceHooks(context: BoundClientContext, service: string, ownOperations: Record<string, Operation>) {
  const hooks: Record<string, unknown> = {}
  for (const [name, operation] of Object.entries(ownOperations)) {
    // Must give the same name as the template in `ServiceHooks`; otherwise a hook that type-checks
    // would be undefined when called.
    const hookName = `use${capitalize(name)}`
    // An empty object is truthy, so `read: {}` is enough to get a hook, even without a resource to
    // file the answer under.
    if (operation.read) hooks[hookName] = createReadHook(context, name, operation)
    else if (operation.write) hooks[hookName] = createWriteHook(context, service, name, operation)
  }
  return hooks
}

/**
 * The operation's name serves as the id in the query key, so two operations with equal parameters
 * don't share an answer.
 */
function createReadHook({ client, useKiroaQuery }: BoundClientContext, id: string, operation: Operation) {
  return function useOperation({ requestOptions, queryOptions }: { requestOptions?: RequestValues; queryOptions?: QueryOptions<unknown> }) {
    return useKiroaQuery({
      ctx: { id, ...operation.read },
      // The query's signal comes last and so replaces any signal in `requestOptions`, which lets
      // the cache cancel a request that it no longer needs. `orReject` makes a failure reject;
      // without it the query would count as successful.
      queryFn: async ({ signal }) => (await orReject(client.send(operation, { ...requestOptions, signal }))).data,
      requestOptions,
      queryOptions
    })
  }
}

function createWriteHook({ client, useKiroaMutation }: BoundClientContext, service: string, name: string, operation: Operation) {
  // Built once for each operation rather than at every render. Its names become the tags of a
  // logged failure, and `resources` tells the success handler what to make stale.
  const ctx = { operation: name, service, method: methodName(name, operation), ...operation.write }
  // The default lets a write hook be called with no argument at all. A read hook has none and
  // needs at least an empty object.
  return function useOperation({
    requestOptions,
    mutationOptions
  }: { requestOptions?: RequestValues; mutationOptions?: MutationOptions<unknown, RequestValues | void> } = {}) {
    // The merge is shallow: a `path` or `body` from the call replaces the hook's whole one, and
    // the two are not combined field by field. Spreading undefined adds nothing, so a call without
    // variables uses the hook's values alone.
    return useKiroaMutation(
      ctx,
      async (variables) => (await orReject(client.send(operation, { ...requestOptions, ...variables }))).data,
      mutationOptions
    )
  }
}
