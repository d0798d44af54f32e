import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import type { ImessageHandle } from '#shared/texts/conversations.ts'

/** The web app's page on which the contacts that share a handle can be merged. */
export function buildContactReviewUrl({ kind, value }: ImessageHandle): string {
  return `${WEBAPP_URL}/contacts?${kind}=${encodeURIComponent(value)}`
}
