import { pageSettings } from '../page-settings.ts'

/** The service behind all realtime rooms. A build can have none. */
export function realtimeHost(): string {
  if (!pageSettings.realtimeHost) throw new Error('The realtime host setting is not set')
  return pageSettings.realtimeHost
}

/** Where the realtime rooms are. Only a service on this machine is spoken to in the clear. */
export function buildPartyKitBaseUrl(protocol = 'ws'): string {
  const host = realtimeHost()
  const secureProtocol = protocol === 'ws' ? 'wss' : 'https'
  return `${host.includes('localhost') ? protocol : secureProtocol}://${host}`
}
