/*
 * Hands the loaded session down through React context. useSession reads it and useCurrentUser
 * derives a flat user from it, so both work only below a SessionProvider.
 */
import { createContext, useContext, useMemo, type ReactNode } from 'react'
import type { DesktopSession, SessionUser } from './desktop-session.ts'

const ADMIN_ROLES = ['ADMIN', 'SUPER_ADMIN']

/**
 * Undefined by default, so that useSession can tell a missing provider and throw.
 */
export const SessionContext = createContext<{ session: DesktopSession } | undefined>(undefined)

/** Makes the signed-in user's record known to every page below it. */
export function SessionProvider({ session, children }: { session: DesktopSession; children: ReactNode }) {
  return <SessionContext value={useMemo(() => ({ session }), [session])}>{children}</SessionContext>
}

export function useSession(): { session: DesktopSession } {
  const context = useContext(SessionContext)
  if (!context) throw new Error('useSession must be used within SessionProvider with a valid session')
  return context
}

interface CurrentUser extends SessionUser {
  organization_id: string
  isAdmin: boolean
}

export function useCurrentUser(): CurrentUser {
  const { session } = useSession()
  // The same object is returned until the session changes, so it can stand in dependency lists.
  return useMemo(() => {
    const { user, organization_id } = session
    // A user without an organisation or roles is no admin.
    const isAdmin = (user.user_organization?.roles ?? []).some((role) => ADMIN_ROLES.includes(role))
    return { ...user, organization_id, isAdmin }
  }, [session])
}
