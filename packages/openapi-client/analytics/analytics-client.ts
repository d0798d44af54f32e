import type { PostHog } from 'posthog-js'

type Use = (client: PostHog) => void

const GATHERING_MS = 10_000
const LONGEST_WAIT_MS = 1_000

let client: PostHog | undefined
/** What has still to reach the client, the oldest first; no list once it is known that none will come. */
let waiting: Use[] | undefined = []

/** The page's one client of the product-analytics service. It is loaded after the first page shows, and not at all in a build without analytics. */
export function getAnalyticsClient(): PostHog | undefined {
  return client
}

/** Runs with the client now or once it is there, always in the order of the calls. */
export function withAnalyticsClient(use: Use): void {
  waiting?.push(use)
  serveWaiting()
}

/**
 * The same a little later, once the page has nothing else to do: an event takes the client several milliseconds, and mostly follows
 * a press. Those of a while go to the service together, since each trip there costs as much again.
 */
export function withAnalyticsClientWhenIdle(use: Use): void {
  if (waiting?.push(use) !== 1 || !client) return
  setTimeout(() => requestIdleCallback(serveWaiting, { timeout: LONGEST_WAIT_MS }), GATHERING_MS)
  // Before the client sends its last batch.
  window.addEventListener('pagehide', serveWaiting, { capture: true })
}

/** Hands over the client; none means that there will be none. */
export function setAnalyticsClient(loaded: PostHog | undefined): void {
  client = loaded
  waiting = loaded && (waiting ?? [])
  serveWaiting()
}

function serveWaiting(): void {
  while (client && waiting?.length) waiting.shift()?.(client)
}
