import { buildSettings } from '../core/build-settings.ts'
import { logger } from '../core/log/logger.ts'

const log = logger.child({ service: 'GatewayConfig' })

/** The origin of this build's transcription gateway, or undefined when the build has none that it may use. */
export function resolveGatewayUrl(): string | undefined {
  const { realtimeHost, mode } = buildSettings
  const url = gatewayUrlForHost({ host: realtimeHost, releaseBuild: mode === 'production' })
  if (!url && realtimeHost.trim() !== '')
    log.warn('Ignoring realtime host %s: not a usable transcription gateway origin for this build', realtimeHost)
  return url
}

export function isGatewayConfigured(): boolean {
  return resolveGatewayUrl() !== undefined
}

/** Only a gateway on this machine is spoken to without encryption, and never by a released build. */
export function gatewayUrlForHost({ host, releaseBuild }: { host: string; releaseBuild: boolean }): string | undefined {
  const address = `ws://${host.trim()}`
  if (!URL.canParse(address)) return undefined
  const url = new URL(address)
  if (url.pathname !== '/' || url.search || url.username || url.password) return undefined
  if (!isLoopback(url.hostname)) return `wss://${url.host}`
  return releaseBuild ? undefined : `ws://${url.host}`
}

/** The address of one stream. It carries the sealed session, so it must not be logged. */
export function buildGatewayUrl(stream: { gatewayUrl: string; streamId: string; sealedSession: string }): string {
  const room = `${stream.gatewayUrl.replace(/\/+$/, '')}/parties/transcription/${encodeURIComponent(stream.streamId)}`
  return `${room}?session=${encodeURIComponent(stream.sealedSession)}`
}

function isLoopback(hostname: string): boolean {
  return hostname === 'localhost' || hostname === '[::1]' || hostname.startsWith('127.')
}
