import {
  operations,
  type Answer,
  type Operation,
  type PathValues,
  type QueryValues,
  type RequestBody,
  type ServiceName,
  type Services
} from '#packages/openapi-client/operations/index.ts'
import { orReject, type Client, type RequestValues, type Result, type Success } from './client.ts'
import { methodName, type MethodName } from './method-name.ts'

/** What an operation needs to be carried out, and what may go along with it. */
export type RequestOptions<O extends Operation> = {
  headers?: Record<string, string>
  signal?: AbortSignal
  /** Tells the cached answers of equal requests apart. */
  id?: string
} & (keyof PathValues<O> extends never ? { path?: undefined } : { path: PathValues<O> }) &
  (undefined extends QueryValues<O> ? { query?: undefined } : { query: QueryValues<O> }) &
  (undefined extends RequestBody<O> ? { body?: RequestBody<O> } : { body: RequestBody<O> })

interface CallSettings {
  client?: Client
  /** A failure rejects the call instead of standing in its result. */
  throwOnError?: boolean
}

interface OperationCall<O extends Operation> {
  (options: RequestOptions<O> & CallSettings & { throwOnError: true }): Promise<Success<Answer<O>>>
  (options: RequestOptions<O> & CallSettings): Promise<O extends { rejects: true } ? Success<Answer<O>> : Result<Answer<O>>>
}

/** The operations of a service, for calls that leave the cache alone. */
export type ServiceCalls<S extends ServiceName> = {
  readonly [Name in keyof Services[S] & string as MethodName<Name, OperationOf<S, Name>>]: OperationCall<OperationOf<S, Name>>
}

export type OperationOf<S extends ServiceName, Name extends keyof Services[S]> = Services[S][Name] extends infer O extends Operation
  ? O
  : never

export type AllServiceCalls = { readonly [S in ServiceName]: ServiceCalls<S> }

/** Makes the calls of all services, which go through `defaultClient` unless a call names another. */
export function createServiceCalls(defaultClient: Client): AllServiceCalls {
  const services = Object.entries(operations).map(([service, ownOperations]) => {
    const calls = Object.entries<Operation>(ownOperations).map(([name, operation]) => [
      methodName(name, operation),
      ({ client = defaultClient, throwOnError, ...values }: RequestValues & CallSettings) => {
        const sending = client.send(operation, values)
        return throwOnError || operation.rejects ? orReject(sending) : sending
      }
    ])
    return [service, Object.fromEntries(calls)]
  })
  return Object.fromEntries(services) as AllServiceCalls
}
