import type { Breadcrumb, BrowserOptions, ErrorEvent } from '@sentry/browser'
import { getAnalyticsClient } from '#packages/openapi-client/index.ts'
import { classifyTransientNetworkEvent } from '#shared/errors/transient-network-error.ts'
import { pageSettings } from '../page-settings.ts'
import { pageShown } from '../time/page-shown.ts'

type ReportClient = typeof import('./report-client.ts')

/** What a report says beside the error itself. */
export interface ReportContext {
  tags?: Record<string, string>
  contexts?: Record<string, Record<string, unknown>>
  extra?: Record<string, unknown>
}

const ENV = 'production'

let isInitialized = false
let client: ReportClient | undefined
/** Reports made before the client was there. */
let waiting: ((client: ReportClient) => void)[] | undefined

/** Switches error reports on if the build says where they go. The client is loaded after the first page shows. */
export function initSentry(): void {
  if (isInitialized) return
  isInitialized = true
  const { errorReportingAddress } = pageSettings
  if (!errorReportingAddress) return
  waiting = []
  addEventListener('error', noteError)
  addEventListener('unhandledrejection', noteRejection)
  void startClient(errorReportingAddress)
}

export function reportError(error: unknown, context?: ReportContext): void {
  withClient(({ captureException }) => captureException(error, context))
}

/** Reports what should not have happened but has failed nothing. */
export function reportWarning(message: string, context?: ReportContext): void {
  withClient(({ captureMessage }) => captureMessage(message, { ...context, level: 'warning' }))
}

function withClient(report: (client: ReportClient) => void): void {
  if (client) report(client)
  else waiting?.push(report)
}

const noteError = ({ error, message }: globalThis.ErrorEvent) => reportError(error ?? message)
const noteRejection = ({ reason }: PromiseRejectionEvent) => reportError(reason)

async function startClient(dsn: string): Promise<void> {
  await pageShown()
  try {
    const loaded = await import('./report-client.ts')
    loaded.init(clientOptions(loaded, dsn))
    loaded.setTags({ app: 'desktop', process: 'renderer' })
    client = loaded
    for (const report of waiting ?? []) report(loaded)
  } catch (error) {
    console.warn('Error reports could not be started:', error)
  }
  // From here on the client listens itself.
  waiting = undefined
  removeEventListener('error', noteError)
  removeEventListener('unhandledrejection', noteRejection)
}

function clientOptions({ breadcrumbsIntegration }: ReportClient, dsn: string): BrowserOptions {
  return {
    dsn,
    environment: ENV,
    sampleRate: 1,
    tracesSampleRate: 0,
    // The console tells what was said in meetings, and the names of clicked elements can hold a meeting's title.
    integrations: (defaults) => [
      ...defaults.filter(({ name }) => name !== 'Console' && name !== 'Breadcrumbs'),
      breadcrumbsIntegration({ dom: false })
    ],
    beforeBreadcrumb: withoutAddresses,
    beforeSend: filterReport
  }
}

/** Drops passing network failures, and joins the rest to what analytics knows of the same session. */
export function filterReport(event: ErrorEvent): ErrorEvent | null {
  if (classifyTransientNetworkEvent(event)) return null
  const sessionId = readAnalyticsSessionId()
  if (!sessionId) return event
  return {
    ...event,
    contexts: { ...event.contexts, posthog: { sessionId } },
    tags: { ...event.tags, posthog_session_id: sessionId }
  }
}

/** The trail of requests leads to signed addresses, which anybody could open, and to records. */
export function withoutAddresses({ data, ...breadcrumb }: Breadcrumb): Breadcrumb {
  const addresses = Object.entries(data ?? {}).map(([key, value]: [string, unknown]) => {
    return [key, ['url', 'from', 'to'].includes(key) ? originOf(String(value)) : value]
  })
  return { ...breadcrumb, ...(data && { data: Object.fromEntries(addresses) }) }
}

function originOf(address: string): string {
  return URL.canParse(address, location.href) ? new URL(address, location.href).origin : ''
}

function readAnalyticsSessionId(): string | undefined {
  try {
    return getAnalyticsClient()?.get_session_id()
  } catch {
    return undefined
  }
}
