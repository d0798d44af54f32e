export const CONNECTIONS_PATH = 'imessage_connections'

export function connectionPath(connectionId: string, rest: string): string {
  return `${CONNECTIONS_PATH}/${pathSegment(connectionId)}/${rest}`
}

/** An id as one segment of a path. No encoding keeps dots alone from leading to another operation. */
export function pathSegment(id: string): string {
  if (id === '.' || id === '..') throw new Error('An id must not be "." or ".."')
  return encodeURIComponent(id)
}
