/*
 * Turns the identity that signIns reads from the request headers into either access or a refusal.
 * One middleware guards the handlers behind it, throwing a Problem or passing the user on in the
 * context. The other ends the request itself and answers in its own JSON form, with a new session
 * secret on success. Both take status and message from the same table.
 */
import type { MiddlewareHandler } from 'hono'
import { Problem } from '../http/problem.ts'
import type { BackendParts } from '../backend-parts.ts'
import type { SignedInEnvironment } from './signed-in-environment.ts'

const REFUSALS = {
  missing_authentication: [401, 'Authentication is required for this request.'],
  invalid_authentication: [401, 'Authentication could not be verified.'],
  cross_tenant_mismatch: [403, 'Authentication could not be verified.']
} as const

/** Lets only requests of a signed-in desktop app through. */
export function signedIn({ signIns }: BackendParts): MiddlewareHandler<SignedInEnvironment> {
  return async (context, next) => {
    // Exactly one of the two is set, so user is known to exist once refusal has been ruled out.
    const { user, refusal } = signIns.identify((name) => context.req.header(name))
    if (refusal) {
      const [status, message] = REFUSALS[refusal]
      throw new Problem(status, message)
    }
    // Comes after the identity, so a request that lacks both a token and this header gets 401, not
    // 400.
    if (context.req.header('x-client-type') !== 'desktop') throw new Problem(400, 'The header x-client-type has to be "desktop".')
    // Has to precede next(), because the handlers behind read the user from the context.
    context.set('user', user)
    await next()
  }
}

/** Asks for a pass to the transcription gateway, whose refusals have a form of their own. */
export function transcriptionSession({ signIns, transcriptionSessions, gateway }: BackendParts): MiddlewareHandler {
  return async (context) => {
    const { user, refusal } = signIns.identify((name) => context.req.header(name))
    if (refusal) {
      const [status, message] = REFUSALS[refusal]
      return context.json({ success: false, code: refusal, message }, status)
    }
    const body: unknown = await context.req.json().catch(() => undefined)
    if (!body || typeof body !== 'object' || !('profile' in body) || body.profile !== 'desktop_meeting') {
      return context.json({ success: false, code: 'malformed_request', message: 'The request could not be understood.' }, 400)
    }
    // Asked before issuing, so that a refused request leaves no secret behind.
    if (gateway.refusesSession()) {
      return context.json({ success: false, code: 'session_unavailable', message: 'Session issuance is temporarily unavailable.' }, 503)
    }
    const { secret, expiresAt } = transcriptionSessions.issue({ userId: user.id })
    return context.json({ success: true, session: secret, expiresAt })
  }
}
