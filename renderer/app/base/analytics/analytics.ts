import type { PostHogConfig, PostHogInterface } from 'posthog-js'
import { getAnalyticsStaticContext, setAnalyticsClient, withAnalyticsClient } from '#packages/openapi-client/index.ts'
import type { AuthSession } from '#shared/session/auth-session.ts'
import { detach } from '../error-reporting/detach.ts'
import { followFeatureFlags, goOnWithoutFeatureFlags, requestFeatureFlags } from '../feature-flags/feature-flag-values.ts'
import { pageSettings } from '../page-settings.ts'
import { pageShown } from '../time/page-shown.ts'
import { sanitizeSdkCapture } from './sanitize-capture.ts'

const UI_HOST = 'https://us.posthog.com'
const FLAG_REFRESH_INTERVAL_MS = 30_000

declare global {
  interface Window {
    /** For a look at the client from the developer tools. */
    __kiroaAnalytics?: PostHogInterface
  }
}

let isInitialized = false

/**
 * Starts product analytics, where the build has it. The client is as large as the rest of the page, so it is loaded after the
 * first page shows; what is reported until then waits for it.
 */
export function initPostHog(): void {
  if (isInitialized) return
  isInitialized = true
  const { analyticsKey, analyticsHost } = pageSettings
  if (!analyticsKey || !analyticsHost) return goOnWithoutClient()
  detach(loadClient(analyticsKey, analyticsHost), 'start product analytics')
}

/** The page runs without analytics when this fails. */
async function loadClient(key: string, host: string): Promise<void> {
  await pageShown()
  try {
    const { posthog } = await import('posthog-js')
    // Registers itself with the client, which would otherwise download it.
    await import('posthog-js/dist/web-vitals')
    posthog.init(key, clientSettings(host))
    followFeatureFlags(posthog)
    setAnalyticsClient(posthog)
  } catch (error) {
    console.warn('Product analytics could not be started:', error)
    goOnWithoutClient()
  }
}

function goOnWithoutClient(): void {
  setAnalyticsClient(undefined)
  goOnWithoutFeatureFlags()
}

function clientSettings(host: string): Partial<PostHogConfig> {
  return {
    api_host: host,
    ui_host: UI_HOST,
    defaults: '2025-05-24',
    // Else it reads a cookie at every event, for which the page, and a key just pressed, waits on another process.
    persistence: 'localStorage',
    autocapture: true,
    capture_performance: { web_vitals: true },
    capture_exceptions: false,
    disable_session_recording: true,
    disable_external_dependency_loading: true,
    // The browser is steered by the main process, which the client takes for the sign of a robot.
    opt_out_useragent_filter: true,
    // It lets 100 events through and 10 more each second. The page hands it those of ten seconds at once.
    rate_limiting: { events_burst_limit: 200 },
    mask_all_text: true,
    mask_all_element_attributes: true,
    before_send(capture) {
      const clean = sanitizeSdkCapture(capture)
      return clean && { ...clean, properties: { ...clean.properties, ...getAnalyticsStaticContext() } }
    },
    loaded(client) {
      client.register(getAnalyticsStaticContext())
      window.__kiroaAnalytics = client
    }
  }
}

/** Counts all later events for this user, and asks for the user's own feature flags. */
export function identifyAnalyticsUser({ userId, orgId, userEmail }: AuthSession): void {
  registerAuthenticatedPostHogContext()
  withAnalyticsClient((client) => {
    const isKnown = client.get_distinct_id() === userId && client.getGroups().organization === orgId
    client.identify(userId, { email: userEmail, organization_id: orgId, environment: 'production', app: 'desktop' })
    client.group('organization', orgId)
    client.setPersonPropertiesForFlags({ email: userEmail })
    if (!isKnown) requestFeatureFlags(client)
  })
}

function registerAuthenticatedPostHogContext(): void {
  withAnalyticsClient((client) => {
    try {
      client.register({ is_impersonator_session: false })
    } catch (error) {
      console.warn('The analytics context could not be registered:', error)
    }
  })
}

/** All later events count for nobody. */
export function resetPostHog(): void {
  withAnalyticsClient((client) => {
    client.reset()
    requestFeatureFlags(client)
  })
}

/** Asks for the feature flags again and again, until the function it returns is called. */
export function startPostHogFeatureFlagRefresh(intervalMs = FLAG_REFRESH_INTERVAL_MS): () => void {
  const timer = setInterval(() => withAnalyticsClient((client) => client.reloadFeatureFlags()), intervalMs)
  return () => clearInterval(timer)
}
