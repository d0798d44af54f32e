import type { Client, RequestValues } from '../client/client.ts'

/** The last element of every key: what was asked of the backend. */
export interface QueryKeyParams extends Pick<RequestValues, 'path' | 'query' | 'body' | 'headers'> {
  /** The operation's name. */
  _id: string
  baseUrl: string
}

interface KeyedRequest {
  id: string
  options?: RequestValues & { id?: string }
  /** The body decides between a list and one record. */
  v2?: boolean
}

/** The part of a cached answer's key that follows the type of its records. */
export function createQueryKey(client: Client, { id, options = {}, v2 }: KeyedRequest): unknown[] {
  const { body, headers, path, query } = options
  const params: QueryKeyParams = {
    _id: id,
    baseUrl: client.baseUrl,
    ...(body ? { body } : {}),
    ...(headers && { headers }),
    ...(path && { path }),
    ...(query && { query })
  }
  return [...(v2 ? listOrRecord(body) : []), ...(options.id ? [options.id] : []), params]
}

function listOrRecord(body: unknown): unknown[] {
  if (typeof body !== 'object' || body === null) return []
  return 'record_id' in body ? ['detail', body.record_id] : ['list']
}
