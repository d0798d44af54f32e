/*
 * Builds the tree of paths, with guards that run before a page is shown. A guard lets a navigation
 * pass by returning, or sends it elsewhere by throwing a redirect; outer guards run before inner
 * ones, so the sign-in check precedes those of the pages below it. Most pages are loaded on
 * demand, by the name of their export. Routes get their parent twice, in `getParentRoute` and in
 * `addChildren` at the end, and the two have to agree.
 */
import { createRootRouteWithContext, createRoute, lazyRouteComponent, Outlet, redirect } from '@tanstack/react-router'
import { validateMeetingSearch } from '../../features/meetings/meeting-search.ts'
import { legacyMeetingSettingsTarget } from '../../features/settings/legacy-meeting-settings-target.ts'
import { AuthenticatedLayout } from './authenticated-layout.tsx'
import { ConversationsPage } from './conversations-page.tsx'
import { RootComponent } from './root-component.tsx'
import type { RouterContext } from './router-context.ts'

const rootRoute = createRootRouteWithContext<RouterContext>()({
  component: RootComponent,
  // One match means that nothing below the root fits. "/" already gives two and "/events" three,
  // so the redirect can't lead back here. Someone signed out is then sent on from "/events" to
  // "/login".
  beforeLoad({ matches }) {
    // Not even `unknownRoute` takes an address that can't be decoded, such as "/%".
    if (matches.length === 1) throw redirect({ to: '/events', replace: true })
  }
})

const indexRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: '/',
  // There is no component, because this guard throws in either case.
  beforeLoad({ context }) {
    throw redirect({ to: context.isAuthenticated ? '/onboarding' : '/login' })
  }
})

const loginRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: '/login',
  component: lazyRouteComponent(() => import('../../features/sign-in/login-page.tsx'), 'LoginPage')
})

/** Everything that only a signed-in user sees. */
const authenticatedRoute = createRoute({
  // The id adds nothing to the path: "/events" stays "/events". It does appear in route ids, such
  // as "/_authenticated/meetings/$meetingId", by which other modules look up routes and their
  // context, so renaming it means changing them too.
  getParentRoute: () => rootRoute,
  id: '_authenticated',
  beforeLoad({ context }) {
    if (!context.isAuthenticated) throw redirect({ to: '/login' })
  },
  component: AuthenticatedLayout
})

const onboardingRoute = createRoute({
  getParentRoute: () => authenticatedRoute,
  path: '/onboarding',
  component: lazyRouteComponent(() => import('../../features/onboarding/onboarding-flow.tsx'), 'OnboardingFlow')
})

const eventsRoute = createRoute({
  getParentRoute: () => authenticatedRoute,
  path: '/events',
  component: lazyRouteComponent(() => import('../../features/home/upcoming-events-page.tsx'), 'UpcomingEventsPage')
})

const conversationsRoute = createRoute({
  getParentRoute: () => authenticatedRoute,
  path: '/conversations',
  component: ConversationsPage
})

const settingsRoute = createRoute({
  getParentRoute: () => authenticatedRoute,
  path: '/settings',
  beforeLoad({ location }) {
    // This guard also runs for the pages below it. Without the test, "/settings/general" would be
    // redirected to itself again and again; only "/settings" and "/settings/" match.
    if (/^\/settings\/?$/.test(location.pathname)) throw redirect({ to: '/settings/general' })
  },
  component: SettingsLayout
})

/** Only the page itself: the window's frame draws the navigation beside it. */
function SettingsLayout() {
  return <Outlet />
}

/**
 * Paths are relative to the parent, so "/general" is "/settings/general". `as const` keeps the
 * type of each route apart, which the typed paths of links and redirects depend on.
 */
const settingsRoutes = [
  createRoute({
    getParentRoute: () => settingsRoute,
    path: '/general',
    component: lazyRouteComponent(() => import('../../features/settings/pages/settings-general-page.tsx'), 'SettingsGeneralPage')
  }),
  createRoute({
    getParentRoute: () => settingsRoute,
    path: '/recording',
    component: lazyRouteComponent(() => import('../../features/settings/pages/settings-recording-page.tsx'), 'SettingsRecordingPage')
  }),
  createRoute({
    getParentRoute: () => settingsRoute,
    path: '/notifications',
    component: lazyRouteComponent(
      () => import('../../features/settings/pages/settings-notifications-page.tsx'),
      'SettingsNotificationsPage'
    )
  }),
  createRoute({
    getParentRoute: () => settingsRoute,
    path: '/permissions',
    component: lazyRouteComponent(() => import('../../features/settings/pages/settings-permissions-page.tsx'), 'SettingsPermissionsPage')
  }),
  createRoute({
    getParentRoute: () => settingsRoute,
    path: '/transcription',
    component: lazyRouteComponent(
      () => import('../../features/settings/pages/settings-transcription-page.tsx'),
      'SettingsTranscriptionPage'
    )
  }),
  createRoute({
    getParentRoute: () => settingsRoute,
    path: '/imessage',
    component: lazyRouteComponent(() => import('../../features/settings/pages/settings-imessage-page.tsx'), 'SettingsImessagePage')
  }),
  createRoute({ getParentRoute: () => settingsRoute, path: '/meetings', beforeLoad: leaveLegacySettings }),
  createRoute({ getParentRoute: () => settingsRoute, path: '/meeting-preferences', beforeLoad: leaveLegacySettings })
] as const

/** Links of earlier versions name a setting in their fragment; it lives on another page now. */
function leaveLegacySettings({ location }: { location: { hash: string } }): never {
  // Serves both old paths, and the fragment alone decides the target.
  throw redirect(legacyMeetingSettingsTarget(location.hash))
}

const meetingRoute = createRoute({
  getParentRoute: () => authenticatedRoute,
  path: '/meetings/$meetingId',
  validateSearch: validateMeetingSearch,
  beforeLoad: ({ params }) => requireId(params.meetingId),
  component: lazyRouteComponent(() => import('../../features/meetings/page/meeting-detail-route.tsx'), 'MeetingDetailRoute')
})

/**
 * A sibling of the meeting route, not its child: "/meetings/a/prep" replaces the meeting page
 * rather than appearing inside it.
 */
const meetingPrepRoute = createRoute({
  getParentRoute: () => authenticatedRoute,
  path: '/meetings/$meetingId/prep',
  beforeLoad: ({ params }) => requireId(params.meetingId),
  component: lazyRouteComponent(() => import('../../features/meetings/note-page/meeting-prep-route.tsx'), 'MeetingPrepRoute')
})

const noteRoute = createRoute({
  getParentRoute: () => authenticatedRoute,
  path: '/notes/$noteId',
  beforeLoad: ({ params }) => requireId(params.noteId),
  component: lazyRouteComponent(() => import('../../features/meetings/note-page/note-detail-route.tsx'), 'NoteDetailRoute')
})

/** Any other address. As a page of a signed-in user it leaves the frame where it is, and with it what listens to a recording. */
const unknownRoute = createRoute({
  getParentRoute: () => authenticatedRoute,
  path: '$',
  // The "$" takes whatever no other route matches, such as "/settings/nothing". Replacing the
  // history entry keeps the Back button from returning to the bad address and being redirected
  // once more.
  beforeLoad() {
    throw redirect({ to: '/events', replace: true })
  }
})

/**
 * Passes "a" and sends "" home. It checks only that there is an id, not that something with that
 * id exists. It returns nothing, so the guards that return its result add nothing to the route
 * context.
 */
function requireId(id: string): void {
  if (!id) throw redirect({ to: '/events' })
}

/** Which path of the main window shows what. */
export const routeTree = rootRoute.addChildren([
  indexRoute,
  loginRoute,
  authenticatedRoute.addChildren([
    onboardingRoute,
    eventsRoute,
    conversationsRoute,
    settingsRoute.addChildren(settingsRoutes),
    meetingRoute,
    meetingPrepRoute,
    noteRoute,
    unknownRoute
  ])
])
