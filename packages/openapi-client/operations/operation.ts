/** One operation of the backend, as the table of operations describes it. */
export interface Operation {
  verb: 'GET' | 'POST' | 'PATCH' | 'DELETE'
  /** With its parameters in braces. */
  path: `/api/v${string}`
  query?: Json<Record<string, string>>
  /** Present when the operation takes a JSON body. */
  body?: Json<object | undefined>
  /** Absent where no caller reads the answer. */
  answer?: Json<unknown>
  /** What the answer says, if it says anything of it, when the operation was carried out. Any other value is a failure, whatever the status. */
  expected?: Record<string, string | boolean>
  /** How long its answer may take, where that is more than usual. */
  timeoutMs?: number
  /** A direct call always rejects on a failure, which as a result would pass for an empty answer. */
  rejects?: true
  /** How the page caches what the operation reads. Without `read` and `write` the operation is only called directly. */
  read?: CachedRead
  write?: CachedWrite
}

export interface CachedRead {
  /** The type of the records read; a write that names it makes the cached answer stale. */
  resource?: string
  op?: 'list' | 'detail'
  /** The body decides between a list and, with `record_id`, one record. */
  v2?: true
}

export interface CachedWrite {
  /** The types of the records that the write changes. */
  resources?: readonly string[]
}

/** Stands in the table for a type, which has no value of its own. */
export interface Json<T> {
  carries?: T
}

export const json = <T>(): Json<T> => ({})

type ParameterName<Path extends string> = Path extends `${string}{${infer Name}}${infer Rest}` ? Name | ParameterName<Rest> : never

/** The values of the parameters in an operation's path, by name. */
export type PathValues<O extends Operation> = Record<ParameterName<O['path']>, string>

export type QueryValues<O extends Operation> = O['query'] extends Json<infer Query> ? Query : undefined

export type RequestBody<O extends Operation> = O['body'] extends Json<infer Body> ? Body : undefined

export type Answer<O extends Operation> = O['answer'] extends Json<infer Content> ? Content : unknown
