import type { Operation } from '#packages/openapi-client/operations/index.ts'
import { requestUrl } from './request-url.ts'

export type Fetch = (input: string, init: RequestInit & { timeoutMs?: number | undefined }) => Promise<Response>

/** What goes into one request besides what the operation says. */
export interface RequestValues {
  path?: Record<string, string>
  query?: Record<string, string>
  body?: unknown
  headers?: Record<string, string>
  signal?: AbortSignal
}

export interface Success<Data> {
  data: Data
  error?: undefined
  response: Response
}

export interface Failure {
  data?: undefined
  /** Never empty. */
  error: NonNullable<unknown>
  /** Absent when the backend gave no answer. */
  response?: Response
}

export type Result<Data> = Success<Data> | Failure

export interface ClientSettings {
  baseUrl: string
  fetch?: Fetch
  /** Sees every answer, and may hand on another one. */
  onResponse?: (response: Response) => Response
  /** Makes the error of a call from the content of a refusal. */
  shapeError?: (content: unknown, response: Response) => NonNullable<unknown>
}

/** Carries out the backend's operations. It never fails: a failure is a result. */
export interface Client {
  readonly baseUrl: string
  send(operation: Operation, values: RequestValues): Promise<Result<unknown>>
}

export function createClient({ baseUrl, fetch = globalThis.fetch, onResponse, shapeError = asItCame }: ClientSettings): Client {
  return {
    baseUrl,
    async send(operation, { path, query, body, headers, signal }) {
      let response: Response | undefined
      try {
        response = await fetch(requestUrl(baseUrl, operation.path, path, query), {
          method: operation.verb,
          headers: { ...(operation.body && { 'content-type': 'application/json' }), ...inLowerCase(headers) },
          body: body === undefined ? undefined : JSON.stringify(body),
          signal,
          timeoutMs: operation.timeoutMs
        })
        if (onResponse) response = onResponse(response)
        const text = await response.text()
        if (!response.ok) return { error: shapeError(parseWherePossible(text), response), response }
        // An answer that nobody reads may be anything.
        const read = operation.answer ? (JSON.parse as (text: string) => unknown) : parseWherePossible
        const data = text ? read(text) : null
        return denies(data, operation.expected) ? { error: shapeError(data, response), response } : { data, response }
      } catch (error) {
        return { error: error as Error, response }
      }
    }
  }
}

/** Turns a failure in the result into a rejection. */
export async function orReject<Data>(sending: Promise<Result<Data>>): Promise<Success<Data>> {
  const result = await sending
  if (result.error !== undefined) throw result.error
  return result
}

function asItCame(content: unknown, { status }: Response): NonNullable<unknown> {
  return content || new Error(`The backend answered with status ${status}`)
}

/** An answer that lacks the field denies nothing. */
function denies(data: unknown, expected: Operation['expected'] = {}): boolean {
  return Object.entries(expected).some(([field, value]) => ((data as Record<string, unknown> | null)?.[field] ?? value) !== value)
}

function inLowerCase(headers: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]))
}

function parseWherePossible(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
