/*
 * Finds the link of an event's video call and the name to show for it. Both exported functions
 * read the link through `readConferencingUrl`, so they agree on what counts as one.
 */
import { resolveConferencingProvider } from '#packages/conferencing/index.ts'
import { translate } from '#packages/i18n/index.ts'
import type { CalendarEvent } from '#packages/openapi-client/operations/index.ts'

/**
 * The order decides: the first key with a non-blank string wins. With a `url` of " " and a filled
 * `join_url`, the latter is taken.
 */
const CONFERENCING_URL_KEYS = ['url', 'join_url', 'joinUrl', 'link', 'entry_point']

/** What to call the service on which an event takes place, if it has one. */
export function formatEventConferencing(event: CalendarEvent): string | undefined {
  const link = readConferencingUrl(event.conferencing_details)
  const { provider, label } = resolveConferencingProvider(event.conferencing_provider, link)
  if (provider !== 'generic') return label
  return link && translate('desktop:home.videoCall', 'Video call')
}

export function hasConferencingLink(event: CalendarEvent): boolean {
  return readConferencingUrl(event.conferencing_details) !== undefined
}

function readConferencingUrl(details: CalendarEvent['conferencing_details']): string | undefined {
  return CONFERENCING_URL_KEYS.map((key) => details?.[key]).find(
    (value): value is string => typeof value === 'string' && value.trim() !== ''
  )
}
