import { randomUUID } from 'node:crypto'
import type { ChannelCount } from '#packages/transcription-protocol/index.ts'
import { buildSettings } from '../core/build-settings.ts'
import { getSession } from '../core/session/stored-session.ts'
import { resolveGatewayUrl } from './gateway-address.ts'
import { GatewayFailure } from './gateway-failure.ts'
import { GatewayStream } from './gateway-stream.ts'
import type { StreamDescription } from './start-frame.ts'
import { bootstrapTranscriptionSession } from './transcription-session.ts'

/** Refusals of a session that the same user would get each time. */
const HOPELESS_REFUSALS = ['malformed_request', 'cross_tenant_mismatch']

/** A stream to open. The number of its channels may come while the backend is asked for a session. */
type StreamToOpen = Omit<StreamDescription, 'streamId' | 'channels'> & { channels: ChannelCount | Promise<ChannelCount> }

/**
 * Opens a stream that takes audio. Each has a session of its own from the backend. `listenTo` gets the stream before it connects,
 * since the first segments can come in one piece with the gateway's answer. When the signal fires, this gives up at once, whatever
 * it is waiting for, and leaves nothing open.
 */
export async function openGatewayStream(
  stream: StreamToOpen,
  listenTo: (stream: GatewayStream) => void,
  signal: AbortSignal
): Promise<GatewayStream> {
  const gatewayUrl = resolveGatewayUrl()
  if (!gatewayUrl) throw new Error('Transcription gateway is not configured for this build')
  const auth = getSession()
  if (!auth) throw new Error('No auth session — user must be logged in to start recording')
  const session = bootstrapTranscriptionSession({ baseUrl: buildSettings.webappUrl, auth, signal })
  const [reply, channels] = await Promise.all([session, stream.channels])
  signal.throwIfAborted()
  if (!reply.success) throw refusal(reply.code)
  const opened = new GatewayStream({ ...stream, channels, streamId: mintStreamId(), gatewayUrl, sealedSession: reply.session })
  listenTo(opened)
  const close = () => opened.close()
  signal.addEventListener('abort', close)
  try {
    await opened.connect()
    return opened
  } catch (error) {
    opened.close()
    throw error
  } finally {
    signal.removeEventListener('abort', close)
  }
}

function refusal(code: string): Error {
  const message = `Transcription session unavailable (${code})`
  return HOPELESS_REFUSALS.includes(code) ? new GatewayFailure(code, message, false) : new Error(message)
}

function mintStreamId(): string {
  return `str-${randomUUID()}`
}
