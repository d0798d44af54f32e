import { isObject } from '../model/index.ts'

const STATUS_TIMEOUT_MS = 10_000

export type StreamStatus = 'streaming' | 'not_streaming'

/** Only a service on this machine is reached without TLS. */
export function isLocalHost(host: string): boolean {
  return host.includes('localhost')
}

/** Asks a room whether a reply is running. A rejection means that nobody knows. */
export async function fetchRoomStatus(
  room: { host: string; party: string; id: string },
  token: string,
  signal?: AbortSignal
): Promise<StreamStatus> {
  const url = `${isLocalHost(room.host) ? 'http' : 'https'}://${room.host}/parties/${room.party}/${encodeURIComponent(room.id)}/status`
  const response = await fetch(url, {
    headers: { Authorization: `Bearer ${token}` },
    signal: signal ?? AbortSignal.timeout(STATUS_TIMEOUT_MS)
  })
  const { ok, status } = response
  if (status === 404) return 'not_streaming'
  if (!ok) throw Object.assign(new Error(`Status check failed: ${status}`), { status })
  const body: unknown = await response.json()
  if (!isObject(body) || typeof body.is_streaming !== 'boolean') throw new Error('Invalid stream status')
  return body.is_streaming ? 'streaming' : 'not_streaming'
}
