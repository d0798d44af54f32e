/*
 * Accepts only a string that matches the shared UUID pattern from end to end, in either case.
 */
import { UUID_REGEX } from '#packages/openapi-client/index.ts'

const UUID_RE = new RegExp(`^${UUID_REGEX.source}$`, 'i')

export function isUuid(value: unknown): value is string {
  return typeof value === 'string' && UUID_RE.test(value)
}
