import { randomUUID } from 'node:crypto'
import { buildSettings } from '../core/build-settings.ts'
import { getSession } from '../core/session/stored-session.ts'
import { resolveGatewayUrl } from './gateway-address.ts'
import { GatewayStream } from './gateway-stream.ts'
import type { StreamDescription } from './start-frame.ts'
import { bootstrapTranscriptionSession } from './transcription-session.ts'

/**
 * Opens a stream that takes audio. Each has a session of its own from the backend. When the signal fires, this gives up at once,
 * whatever it is waiting for, and leaves nothing open.
 */
export async function openGatewayStream(stream: Omit<StreamDescription, 'streamId'>, signal: AbortSignal): Promise<GatewayStream> {
  const gatewayUrl = resolveGatewayUrl()
  if (!gatewayUrl) throw new Error('Transcription gateway is not configured for this build')
  const auth = getSession()
  if (!auth) throw new Error('No auth session — user must be logged in to start recording')
  const reply = await bootstrapTranscriptionSession({ baseUrl: buildSettings.webappUrl, auth, signal })
  signal.throwIfAborted()
  if (!reply.success) throw new Error(`Transcription session unavailable (${reply.code})`)
  const opened = new GatewayStream({ ...stream, streamId: `str-${randomUUID()}`, gatewayUrl, sealedSession: reply.session })
  const close = () => opened.close()
  signal.addEventListener('abort', close)
  try {
    await opened.connect()
    signal.throwIfAborted()
    return opened
  } catch (error) {
    opened.close()
    throw error
  } finally {
    signal.removeEventListener('abort', close)
  }
}
