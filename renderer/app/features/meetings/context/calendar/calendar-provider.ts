/**
 * Derives the provider of a calendar from the host of an event's link and pairs it with a label. A
 * missing or unparsable link ends up as generic, so callers always get something to show.
 */
export type CalendarProvider = 'google' | 'outlook' | 'generic'

interface CalendarPresentation {
  provider: CalendarProvider
  label: string
}

const PRESENTATIONS: Record<CalendarProvider, CalendarPresentation> = {
  google: { provider: 'google', label: 'Google Calendar' },
  outlook: { provider: 'outlook', label: 'Outlook Calendar' },
  generic: { provider: 'generic', label: 'Calendar' }
}

/** Whose calendar an event's link leads to, and what it is called. */
export function resolveCalendarProvider(htmlLink: string | null | undefined): CalendarPresentation {
  return PRESENTATIONS[detectCalendarProvider(htmlLink)]
}

export function detectCalendarProvider(htmlLink: string | null | undefined): CalendarProvider {
  // The check comes first because the URL constructor throws on text it cannot parse.
  const host = htmlLink && URL.canParse(htmlLink) ? new URL(htmlLink).hostname.toLowerCase() : ''
  if (host === 'calendar.google.com' || host === 'www.google.com') return 'google'
  return /(^|\.)outlook\.|\.office(365)?\.com$/.test(host) ? 'outlook' : 'generic'
}
