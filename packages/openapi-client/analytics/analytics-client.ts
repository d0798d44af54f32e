import type { PostHog } from 'posthog-js'

type Use = (client: PostHog) => void

let client: PostHog | undefined
/** What wants to reach a client that is still to come, the oldest first. */
let waiting: Use[] | undefined = []

/** The page's one client of the product-analytics service. It is loaded after the first page shows, and not at all in a build without analytics. */
export function getAnalyticsClient(): PostHog | undefined {
  return client
}

/** Runs with the client now or once it is there, always in the order of the calls. */
export function withAnalyticsClient(use: Use): void {
  if (client) use(client)
  else waiting?.push(use)
}

/** Hands over the client; none means that there will be none. */
export function setAnalyticsClient(loaded: PostHog | undefined): void {
  client = loaded
  const uses = waiting ?? []
  waiting = undefined
  if (loaded) for (const use of uses) use(loaded)
}
