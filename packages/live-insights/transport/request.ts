/**
 * Builds the URL and the JSON POST that the transports share; the meeting id is encoded, so "m/1"
 * stays one path segment, "m%2F1".
 */
export interface TransportOptions {
  baseUrl: string
  fetch?: (url: string, init: RequestInit) => Promise<Response>
}

export function meetingUrl(baseUrl: string, meetingId: string): string {
  return `${baseUrl}/api/v1/live_insight_agents/meetings/${encodeURIComponent(meetingId)}`
}

export function postOf(body: object): RequestInit {
  return { method: 'POST', headers: { Accept: 'application/json', 'Content-Type': 'application/json' }, body: JSON.stringify(body) }
}
