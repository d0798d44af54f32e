import type { AnyRouter } from '@tanstack/react-router'

/** The pattern of the route that a location path leads to, such as "/meetings/$meetingId". It holds no ids, so it may leave the machine. */
export function findRoutePattern(router: AnyRouter, path: string): string {
  const [, , route] = router.getMatchedRoutes(path)
  return route?.fullPath ?? '/unknown'
}
