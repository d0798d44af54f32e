import { createHashHistory, createRouter } from '@tanstack/react-router'
import { setAnalyticsRouteResolver } from '#packages/openapi-client/index.ts'
import { initDatadogRum } from '../../base/monitoring/monitoring.ts'
import { parseMeetingIdFromPathname } from '../../features/meeting-records/meeting-route-id.ts'
import type { MeetingSearch } from '../../features/meetings/meeting-search.ts'
import { draftIdOfRoute } from '../../features/notes/drafts/draft-route.ts'
import { turnToNotes, typeIntoOpened } from '../../features/notes/editing/type-ahead.ts'
import { findRoutePattern } from './route-pattern.ts'
import { routeTree } from './route-tree.tsx'

/** The window's one router. Its location stands in the hash of the page's address. */
export const router = createRouter({
  routeTree,
  history: createHashHistory(),
  scrollRestoration: true,
  // Each user finds home as they left it, by whichever way they come back; any other page only through the history.
  getScrollRestorationKey: ({ pathname, state, href }): string =>
    pathname === '/events' ? `${router.options.context.session?.userId} ${pathname}` : (state.__TSR_key ?? href),
  // What opens begins at its top: the frame's part for the page, and the page's own, where it scrolls by itself.
  scrollToTopSelectors: ['main', 'main .overflow-y-auto'],
  // Until the sign-in state is known; `AppWithRouter` hands over the live values.
  context: { isAuthenticated: false, session: null, logout: () => Promise.resolve() },
  // The page has its own boundaries, which also report what they catch.
  disableGlobalCatchBoundary: true
})

declare module '@tanstack/react-router' {
  interface Register {
    router: typeof router
  }
}

export function routePatternFor(path: string): string {
  return findRoutePattern(router, path)
}

// All ways to a note lead through here, and whoever has taken one may type before the page has changed.
router.subscribe('onBeforeNavigate', ({ toLocation, pathChanged }) => {
  // Whoever turns back on the way to a page leaves that, though the one that is shown stays.
  if (!pathChanged && toLocation.pathname === router.state.location.pathname) return
  const meetingId = parseMeetingIdFromPathname(toLocation.pathname)
  const noteOf = meetingId && (draftIdOfRoute(meetingId) ?? meetingId)
  // A new note keeps its page when it gets its meeting's address.
  const { draft } = toLocation.search as MeetingSearch
  turnToNotes(noteOf, draft)
  if (noteOf) typeIntoOpened(noteOf)
})

setAnalyticsRouteResolver(routePatternFor)
initDatadogRum({
  initialPathname: router.latestLocation.pathname,
  getViewName: routePatternFor,
  subscribeToNavigation: (callback) => router.subscribe('onResolved', ({ toLocation }) => callback(toLocation.pathname))
})
