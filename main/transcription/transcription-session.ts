import * as z from 'zod'
import type { AuthSession } from '#shared/session/auth-session.ts'
import { instrumentedFetch } from '../core/errors/instrumented-fetch.ts'
import { identityHeaders } from '../core/session/identity-headers.ts'

const TRANSCRIPTION_SESSION_PATH = '/api/desktop-bff/transcription-session'
const SESSION_BOOTSTRAP_TIMEOUT_MS = 15_000

const replySchema = z.discriminatedUnion('success', [
  /** `session` is sealed: an opaque text that admits one stream to the gateway. */
  z.object({ success: z.literal(true), session: z.string(), expiresAt: z.number() }),
  z.object({ success: z.literal(false), code: z.string(), message: z.string().optional() })
])

export type TranscriptionSessionReply = z.infer<typeof replySchema>

/**
 * Asks the backend to admit one stream to the transcription gateway. It never throws: whatever goes wrong is a reply too.
 */
export async function bootstrapTranscriptionSession(request: {
  baseUrl: string
  auth: AuthSession
  signal: AbortSignal
}): Promise<TranscriptionSessionReply> {
  const { baseUrl, auth, signal } = request
  // Node can lose the signal of `AbortSignal.timeout` when it is joined with another, so the limit has a timer of its own.
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(new DOMException('No session in time', 'TimeoutError')), SESSION_BOOTSTRAP_TIMEOUT_MS)
  try {
    const reply = await instrumentedFetch(`${baseUrl.replace(/\/+$/, '')}${TRANSCRIPTION_SESSION_PATH}`, {
      category: 'transcription',
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...identityHeaders(auth) },
      body: JSON.stringify({ profile: 'desktop_meeting' }),
      signal: AbortSignal.any([signal, limit.signal])
    })
    // The body alone decides: a refusal says its reason there, whatever the status.
    return replySchema.parse(await reply.json())
  } catch {
    return { success: false, code: 'session_unavailable', message: 'Session issuance is temporarily unavailable.' }
  } finally {
    clearTimeout(timer)
  }
}
