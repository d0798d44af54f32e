import { Hono } from 'hono'
import type { BackendParts } from '../backend-parts.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import { planCalendar } from '../team/calendar-events.ts'

/** The signed-in person, and the pass that lets this person's pages into the realtime rooms. */
export function sessionRoutes({ records, signIns, realtimeSessions }: BackendParts): Hono<SignedInEnvironment> {
  return new Hono<SignedInEnvironment>()
    .get('/session', (context) => {
      // The app asks for this at its start, which may be days after that of the backend.
      planCalendar(records)
      const { roles, ...user } = context.get('user')
      return context.json({ user: { ...user, user_organization: { roles } }, organization_id: signIns.organization.id })
    })
    .get('/realtime-session', (context) => {
      const { secret } = realtimeSessions.issue({ userId: context.get('user').id })
      return context.json({ success: true, realtimeSessionCookie: secret })
    })
}
