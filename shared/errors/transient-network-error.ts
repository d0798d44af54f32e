/** What went wrong with a request that may well succeed when it is tried again. */
export type TransientNetworkCategory = 'offline' | 'dns' | 'connection' | 'timeout' | 'fetch_failed'

/** The part of an error report that tells what was thrown. */
export interface ReportedFailure {
  message?: string
  exception?: { values?: { type?: string; value?: string }[] }
}

/** Chromium's names for network failures; the first one found in a text decides. */
const CHROMIUM_NET_ERRORS: [string, TransientNetworkCategory][] = [
  ['net::ERR_INTERNET_DISCONNECTED', 'offline'],
  ['net::ERR_NETWORK_CHANGED', 'offline'],
  ['net::ERR_NETWORK_IO_SUSPENDED', 'offline'],
  ['net::ERR_NAME_NOT_RESOLVED', 'dns'],
  ['net::ERR_NAME_RESOLUTION_FAILED', 'dns'],
  ['net::ERR_CONNECTION_RESET', 'connection'],
  ['net::ERR_CONNECTION_CLOSED', 'connection'],
  ['net::ERR_CONNECTION_REFUSED', 'connection'],
  ['net::ERR_ADDRESS_UNREACHABLE', 'connection'],
  ['net::ERR_CONNECTION_TIMED_OUT', 'timeout'],
  ['net::ERR_TIMED_OUT', 'timeout']
]

/** The category of a failure known by its type and text, or undefined when it is no passing network failure. */
export function classifyText(type: string | undefined, value: string | undefined): TransientNetworkCategory | undefined {
  const text = `${type ?? ''} ${value ?? ''}`
  const known = CHROMIUM_NET_ERRORS.find(([name]) => text.includes(name))
  if (known) return known[1]
  if (type === 'TimeoutError' || value?.startsWith('TimeoutError:')) return 'timeout'
  if (type === 'TypeError' && value?.trim() === 'fetch failed') return 'fetch_failed'
  return undefined
}

/** The category of an error report that is about to be sent. */
export function classifyTransientNetworkEvent(event: ReportedFailure): TransientNetworkCategory | undefined {
  for (const { type, value } of event.exception?.values ?? []) {
    const category = classifyText(type, value)
    if (category) return category
  }
  return event.message ? classifyText(undefined, event.message) : undefined
}
