import { getAnalyticsClient, withAnalyticsClientWhenIdle } from './analytics-client.ts'
import { getAnalyticsContext } from './analytics-context.ts'

export type EventProperties = Record<string, unknown>

/** Finds the pattern of the route that a location path leads to, such as "/meetings/$meetingId". */
export type RouteResolver = (path: string) => string | undefined

declare global {
  interface Window {
    /** Takes the events in place of the analytics service. */
    __kiroaAnalyticsSink?: { capture(name: string, properties: EventProperties): void }
  }
}

let resolveRoute: RouteResolver = () => undefined

export function setAnalyticsRouteResolver(resolver: RouteResolver): void {
  resolveRoute = resolver
}

/** Reports to product analytics that `action` happened to `object`, both in lower snake case. It never fails. */
export function reportEvent(object: string, action: string, props?: EventProperties): void {
  if (typeof window === 'undefined') return
  const name = `${object}_${action}`
  const path = attempt(() => resolveRoute(currentPath())) || '/unknown'
  const withContext = () => ({ ...props, path, ...getAnalyticsContext(attempt(() => getAnalyticsClient()?.get_session_id()) || 'unknown') })

  const sink = window.__kiroaAnalyticsSink
  if (sink) return attempt(() => sink.capture(name, withContext()))
  // Without the name of a batch, an event that brings its own time is sent alone.
  const options = { timestamp: new Date(), _batchKey: 'event' }
  withAnalyticsClientWhenIdle((client) => attempt(() => client.capture(name, withContext(), options)))
}

/** The page's routes stand in the hash, where a query and a fragment may follow them. */
function currentPath(): string {
  return window.location.hash.slice(1).split(/[?#]/, 1)[0] || '/'
}

function attempt<Value>(step: () => Value): Value | undefined {
  try {
    return step()
  } catch {
    return undefined
  }
}
