import { Outlet, useRouteContext, useRouter, useRouterState } from '@tanstack/react-router'
import { useEffect } from 'react'
import { Spinner } from '#packages/ui/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { ErrorBoundary } from '../../base/error-reporting/error-boundary.tsx'
import { Layout } from '../frame/layout.tsx'
import { LoadingWindow } from '../start-up/loading-window.tsx'
import { useReopenImessageSetupAfterRestart } from '../../features/texts/imessage-setup-resume.ts'
import { SessionProvider } from '../../base/session/session-provider.tsx'
import { useInitializeSession } from '../../base/session/use-initialize-session.ts'
import { useMeetingPageAhead } from './use-meeting-page-ahead.ts'

/** The window of a signed-in user, once it is known who that is. */
export function AuthenticatedLayout() {
  const { logout } = useRouteContext({ from: '/_authenticated' })
  // The location changes before the page does, which would only fail once more.
  const shownPath = useRouterState({ select: ({ resolvedLocation }) => resolvedLocation?.pathname })
  const { session, loading } = useInitializeSession(logout)
  const router = useRouter()
  // Most starts lead home. Its script comes while the session is being loaded.
  useEffect(() => detach(router.preloadRoute({ to: '/events' }), 'load the home page ahead'), [router])
  useMeetingPageAhead(!loading && Boolean(session))

  if (loading || !session)
    return (
      <LoadingWindow>
        <Spinner />
      </LoadingWindow>
    )
  return (
    // A second user starts with a frame of their own.
    <SessionProvider key={`${session.organization_id}:${session.user.id}`} session={session}>
      <Layout onLogout={logout}>
        {/* Around the page there are listeners that save what is said: they have to outlive it. */}
        <ErrorBoundary component="page" resetKey={shownPath}>
          <Outlet />
        </ErrorBoundary>
        {/* Last, so that it also leads on from a page that leads on itself. */}
        <ReopenImessageSetup />
      </Layout>
    </SessionProvider>
  )
}

function ReopenImessageSetup() {
  useReopenImessageSetupAfterRestart()
  return null
}
