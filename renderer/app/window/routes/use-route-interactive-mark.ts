/*
 * Watches the router's status and path and passes each change to the two reporting functions,
 * which decide whether there is anything to report.
 */
import { useRouter, useRouterState } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { findRoutePattern } from './route-pattern.ts'
import { reportRouteInteractiveIfSettled, reportRouteViewedIfSettled, type RouteTiming } from './route-timing.ts'

/** Tells analytics which pages are opened and how quickly. */
export function useRouteInteractiveMark(): void {
  const router = useRouter()
  const status = useRouterState({ select: (state) => state.status })
  const path = useRouterState({ select: (state) => state.location.pathname })
  // What each call returns is the next one's input. Refs keep it between effects without causing
  // another render.
  const timing = useRef<RouteTiming>({})
  const viewedPath = useRef<string>(undefined)

  useEffect(() => {
    const route = findRoutePattern(router, path)
    timing.current = reportRouteInteractiveIfSettled({ status, route, now: performance.now() }, timing.current)
    viewedPath.current = reportRouteViewedIfSettled({ status, path, route }, viewedPath.current)
  }, [router, status, path])
}
