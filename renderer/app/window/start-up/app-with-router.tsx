import { RouterProvider } from '@tanstack/react-router'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { identifyAnalyticsUser } from '../../base/analytics/analytics.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { setDatadogRumUser } from '../../base/monitoring/monitoring.ts'
import { router } from '../routes/router.ts'
import { useAuth } from '../../base/session/use-auth.ts'
import { performAuthReset } from '../sign-out/auth-reset.ts'
import { finishWork } from '../sign-out/finish-work.ts'
import { LoadingWindow } from './loading-window.tsx'

/** Shows the routed pages once it is known whether somebody is signed in, and leads on when that changes. */
export function AppWithRouter() {
  const { isAuthenticated, isLoading, session, logout } = useAuth({ finishWork, performAuthReset })
  const wasAuthenticated = useRef<boolean>(undefined)

  useLayoutEffect(() => {
    if (!session) return
    setDatadogRumUser({ id: session.userId, email: session.userEmail, orgId: session.orgId })
    identifyAnalyticsUser(session)
  }, [session])

  useEffect(() => {
    if (isLoading) return
    const isSignedInNow = isAuthenticated && wasAuthenticated.current === false
    const isSignedOutNow = !isAuthenticated && wasAuthenticated.current === true
    wasAuthenticated.current = isAuthenticated
    // The sign-in page has no guard, so a signed-in user could get stuck there, as after a reload while the browser signs in.
    const isStranded = isAuthenticated && router.history.location.pathname === '/login'
    if (isSignedInNow || isStranded) detach(router.navigate({ to: '/onboarding' }), 'lead in')
    else if (isSignedOutNow) detach(router.navigate({ to: '/login' }), 'lead out')
  }, [isAuthenticated, isLoading, session])

  if (isLoading) return <LoadingWindow>{translate('desktop:app.loading', 'Loading...')}</LoadingWindow>
  return <RouterProvider router={router} context={{ isAuthenticated, session, logout }} />
}
