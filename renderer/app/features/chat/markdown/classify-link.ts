/** Where a link in an answer leads. */
export type LinkRoute =
  | { kind: 'inert' }
  | { kind: 'local'; to: '/events' }
  | { kind: 'local'; to: '/meetings/$meetingId'; params: { meetingId: string } }
  | { kind: 'remote'; url: string; entityType?: string }

const HOME_SEGMENTS = ['meetings', 'conversations', 'events']
const ENTITY_TYPES = new Map([
  ['contacts', 'contact'],
  ['accounts', 'account'],
  ['opportunities', 'opportunity'],
  ['tasks', 'task'],
  ['reporting', 'report'],
  ['sequences', 'sequence']
])

export function classifyLink(href: string, webappOrigin: string): LinkRoute {
  if (href === '' || href.startsWith('#')) return { kind: 'inert' }
  if (/^(mailto|tel):/.test(href)) return { kind: 'remote', url: href }
  if (/^https?:\/\//i.test(href)) {
    const url = URL.canParse(href) ? new URL(href) : undefined
    return url?.origin === webappOrigin ? classifyPath(url.pathname + url.search + url.hash, webappOrigin) : { kind: 'remote', url: href }
  }
  return href.startsWith('/') ? classifyPath(href, webappOrigin) : { kind: 'remote', url: `${webappOrigin}/${href}` }
}

function classifyPath(href: string, webappOrigin: string): LinkRoute {
  const [path = '', query] = href.split('#')[0]!.split('?')
  const [first = '', meetingId] = path.split('/').filter(Boolean)
  const url = webappOrigin + href
  // Must precede the next check, or "/meetings/m1?meeting_id=e7" would open m1 locally.
  if (first === 'meetings' && new URLSearchParams(query).get('meeting_id')) return { kind: 'remote', url, entityType: 'upcoming_meeting' }
  if (first === 'meetings' && meetingId) return { kind: 'local', to: '/meetings/$meetingId', params: { meetingId } }
  // "/meetings" without an id ends up here and leads to "/events".
  return HOME_SEGMENTS.includes(first) ? { kind: 'local', to: '/events' } : { kind: 'remote', url, entityType: classifyRemoteEntity(first) }
}

function classifyRemoteEntity(segment: string): string {
  return ENTITY_TYPES.get(segment) ?? 'other'
}
