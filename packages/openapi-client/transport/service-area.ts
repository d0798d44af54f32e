/**
 * Reduces an address to a name from this list or to `other`. The place of the gateway, of `api`
 * and of a version tells which segment of the path names the resource.
 */
const SERVICE_AREAS = [
  'accounts',
  'activities',
  'ai',
  'auth',
  'billing',
  'chat',
  'contacts',
  'files',
  'imports',
  'meetings',
  'notes',
  'notifications',
  'organizations',
  'recordings',
  'tasks',
  'users'
]

/** The part of the backend that a request goes to, without anything that the path says of its records. */
export function getServiceArea(url: string): string {
  // The made-up host lets a bare path such as `/notes/1` be parsed, too.
  if (!URL.canParse(url, 'https://relative')) return 'other'
  return toServiceArea(resourceOf(new URL(url, 'https://relative').pathname.split('/').filter(Boolean)))
}

function toServiceArea(resource: string | undefined): string {
  return resource && SERVICE_AREAS.includes(resource) ? resource : 'other'
}

function resourceOf(segments: string[]): string | undefined {
  const gateway = segments.indexOf('desktop-bff')
  if (gateway < 0) {
    const api = segments.findIndex((segment, index) => segment === 'api' && segments[index + 1]?.startsWith('v'))
    return segments[api < 0 ? 0 : api + 2]
  }
  const api = segments.indexOf('api', gateway)
  if (api < 0) return segments[gateway + 1]
  // `/api/v1/meetings` has a version to step over, `/api/chat/1` has none.
  return segments[segments[api + 1]?.startsWith('v') ? api + 2 : api + 1]
}
