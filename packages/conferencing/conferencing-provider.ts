import { CONFERENCING_HOSTS } from './conferencing-hosts.ts'

export type ConferencingProvider = 'gmeet' | 'zoom' | 'teams' | 'slack' | 'generic'

export interface ConferencingPresentation {
  provider: ConferencingProvider
  label: string
}

const PRESENTATIONS: Record<ConferencingProvider, ConferencingPresentation> = {
  gmeet: { provider: 'gmeet', label: 'Google Meet' },
  zoom: { provider: 'zoom', label: 'Zoom' },
  teams: { provider: 'teams', label: 'Microsoft Teams' },
  slack: { provider: 'slack', label: 'Slack' },
  // In lower case, for use inside a sentence.
  generic: { provider: 'generic', label: 'meeting' }
}

/** The conferencing service of a meeting and what it is called. */
export function resolveConferencingProvider(platform?: string | null, meetingUrl?: string | null): ConferencingPresentation {
  return PRESENTATIONS[detectConferencingProvider(platform, meetingUrl)]
}

/** Finds out the conferencing service from the free text of a calendar or the backend, and from the meeting's link. */
export function detectConferencingProvider(platform?: string | null, meetingUrl?: string | null): ConferencingProvider {
  const text = platform?.trim().toLowerCase() ?? ''
  const host = hostOf(meetingUrl)
  if (text.includes('google') || text.includes('gmeet') || text === 'meet' || isOneOf(CONFERENCING_HOSTS.gmeet, host)) return 'gmeet'
  if (text.includes('zoom') || CONFERENCING_HOSTS.zoom.some((domain) => host === domain || host.endsWith(`.${domain}`))) return 'zoom'
  if (text.includes('slack')) return 'slack'
  if (text.includes('teams') || text.includes('microsoft') || isOneOf(CONFERENCING_HOSTS.teams, host)) return 'teams'
  return 'generic'
}

function hostOf(url: string | null | undefined): string {
  return url && URL.canParse(url) ? new URL(url).hostname : ''
}

function isOneOf(hosts: readonly string[], host: string): boolean {
  return hosts.includes(host)
}
