import { reportEvent, UUID_REGEX } from '#packages/openapi-client/index.ts'

type RouterStatus = 'pending' | 'idle'

/** What a navigation's timing remembers between two looks at the router. */
export interface RouteTiming {
  /** The pattern last reported as interactive. */
  trackedRoute?: string | undefined
  /** When a navigation was last seen under way. */
  navigationStart?: number | undefined
}

/** Reports how long it took until a page of another route could be used. */
export function reportRouteInteractiveIfSettled(
  { status, route, now }: { status: RouterStatus; route: string; now: number },
  { trackedRoute, navigationStart }: RouteTiming
): RouteTiming {
  if (status === 'pending') return { trackedRoute, navigationStart: now }
  if (route === trackedRoute || navigationStart === undefined) return { trackedRoute, navigationStart }
  reportEvent('route', 'interactive', { route: route.replace(UUID_REGEX, '-'), duration_ms: Math.round(now - navigationStart) })
  return { trackedRoute: route }
}

/** Reports each page that was opened, also another one of the same route, and returns the path reported last. */
export function reportRouteViewedIfSettled(
  { status, path, route }: { status: RouterStatus; path: string; route: string },
  viewedPath: string | undefined
): string | undefined {
  if (status !== 'idle' || path === viewedPath) return viewedPath
  reportEvent('route', 'viewed', { route })
  return path
}
