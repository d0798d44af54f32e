import { isRecord } from '../../base/storage/json.ts'

/** Whether the backend has answered that there is no such thing. */
export function isNotFound(failure: unknown): boolean {
  return isRecord(failure) && failure.status === 404
}
