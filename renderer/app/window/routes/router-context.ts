import type { AuthSession } from '#shared/session/auth-session.ts'
import type { SignOut } from '../../base/session/use-auth.ts'

/** What every route's guard and component can ask. */
export interface RouterContext {
  isAuthenticated: boolean
  session: AuthSession | null
  logout: SignOut
}
