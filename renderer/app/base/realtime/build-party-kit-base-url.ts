import { pageSettings } from '../page-settings.ts'

/** Where the realtime rooms are. Only a service on this machine is spoken to in the clear. */
export function buildPartyKitBaseUrl(protocol = 'ws'): string {
  const host = pageSettings.realtimeHost
  if (!host) throw new Error('The realtime host setting is not set')
  const secureProtocol = protocol === 'ws' ? 'wss' : 'https'
  return `${host.includes('localhost') ? protocol : secureProtocol}://${host}`
}
