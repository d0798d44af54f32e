import { CONFERENCING_HOSTS } from '#packages/conferencing/index.ts'

/** The conferencing services that a detected call can be told apart by. */
export type CalendarProvider = 'gmeet' | 'zoom' | 'teams' | 'webex'

/** The service on which a calendar event is held, by the calendar's own words or else by the meeting's link. */
export function normalizeCalendarProvider(platform?: string | null, meetingUrl?: string | null): CalendarProvider | undefined {
  return providerFromPlatform(platform?.trim().toLowerCase() ?? '') ?? (meetingUrl ? providerFromUrl(meetingUrl) : undefined)
}

function providerFromPlatform(platform: string): CalendarProvider | undefined {
  if (platform.includes('google') || platform.includes('gmeet') || platform === 'meet') return 'gmeet'
  if (platform.includes('zoom')) return 'zoom'
  if (platform.includes('teams') || platform.includes('microsoft')) return 'teams'
  return platform.includes('webex') ? 'webex' : undefined
}

function providerFromUrl(url: string): CalendarProvider | undefined {
  if (!URL.canParse(url)) return undefined
  const host = new URL(url).hostname
  return (['gmeet', 'zoom', 'teams', 'webex'] as const).find((provider) =>
    CONFERENCING_HOSTS[provider].some((domain) => host === domain || host.endsWith(`.${domain}`))
  )
}
