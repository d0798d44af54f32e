/** The domains on which each conferencing service holds its meetings. */
export const CONFERENCING_HOSTS = {
  zoom: ['zoom.us', 'zoom.com', 'zoomgov.com'],
  gmeet: ['meet.google.com'],
  teams: ['teams.microsoft.com', 'teams.live.com'],
  webex: ['webex.com'],
  goto: ['gotomeeting.com', 'goto.com'],
  whereby: ['whereby.com'],
  chime: ['chime.aws'],
  bluejeans: ['bluejeans.com']
} as const

const ALL_HOSTS: readonly string[] = Object.values(CONFERENCING_HOSTS).flat()

/** Whether a URL's host, with or without a port, belongs to a conferencing service. */
export function isConferencingHost(host: string): boolean {
  const name = host.toLowerCase().replace(/:\d+$/, '')
  return ALL_HOSTS.some((domain) => name === domain || name.endsWith(`.${domain}`))
}
