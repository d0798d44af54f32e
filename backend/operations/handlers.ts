import type * as z from 'zod'
import type {
  Answer,
  Operation,
  PathValues,
  QueryValues,
  RequestBody,
  ServiceName,
  Services
} from '#packages/openapi-client/operations/index.ts'
import type { UserRecord } from '../storage/object-records.ts'

/** A request as its operation describes it, checked, with the person who made it. */
interface OperationRequest<O extends Operation> {
  user: UserRecord
  path: PathValues<O>
  query: QueryValues<O>
  body: RequestBody<O>
}

/** How the backend answers one operation. */
type OperationHandler<O extends Operation> = {
  answer: (request: OperationRequest<O>) => Answer<O> | Promise<Answer<O>>
} & (O extends { body: unknown } ? { body: z.ZodType<RequestBody<O>> } : { body?: undefined })

/** How the backend answers the operations of one service; those that are missing are not there yet. */
export type ServiceHandlers<Name extends ServiceName> = {
  [Op in keyof Services[Name]]?: Services[Name][Op] extends Operation ? OperationHandler<Services[Name][Op]> : never
}

export type Handlers = { [Name in ServiceName]?: ServiceHandlers<Name> }
