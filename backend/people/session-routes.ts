import { Hono } from 'hono'
import type { BackendParts, SignedInEnvironment } from '../backend-parts.ts'

/** The signed-in person, and the pass that lets this person's pages into the realtime rooms. */
export function sessionRoutes({ signIns, realtimeSessions }: BackendParts): Hono<SignedInEnvironment> {
  return new Hono<SignedInEnvironment>()
    .get('/session', (context) => {
      const { roles, ...user } = context.get('user')
      return context.json({ user: { ...user, user_organization: { roles } }, organization_id: signIns.organization.id })
    })
    .get('/realtime-session', (context) => {
      const { secret } = realtimeSessions.issue({ userId: context.get('user').id })
      return context.json({ success: true, realtimeSessionCookie: secret })
    })
}
