import type { datadogRum } from '@datadog/browser-rum-slim'
import { detach } from '../error-reporting/detach.ts'
import { pageSettings } from '../page-settings.ts'
import { pageShown } from '../time/page-shown.ts'
import { cleanMonitoringEvent } from './clean-monitoring-event.ts'

type MonitoringClient = typeof datadogRum
type MonitoringSettings = Parameters<MonitoringClient['init']>[0]

const ENVIRONMENT = 'production'

/** What monitoring has to know of the router. */
interface MonitoringRouting {
  initialPathname: string
  /** A path's route pattern. */
  getViewName(path: string): string
  /** Calls back with the path of every finished navigation. */
  subscribeToNavigation(callback: (path: string) => void): void
}

let client: MonitoringClient | undefined
/** Actions from before the client was there. */
let waiting: [name: string, context: object][] | undefined
let user: { id: string; email: string; org_id: string } | undefined

/**
 * Starts monitoring, where the build has it. Each page that is opened is a view, named by its route. The client is loaded after
 * the first page shows, and reads then what the browser has measured until that.
 */
export function initDatadogRum({ initialPathname, getViewName, subscribeToNavigation }: MonitoringRouting): void {
  const settings = clientSettings()
  if (!settings) return
  let currentPath = initialPathname
  const startView = () => client?.startView(getViewName(currentPath))
  subscribeToNavigation((path) => {
    if (path === currentPath) return
    currentPath = path
    startView()
  })
  waiting = []
  detach(loadClient(settings).then(startView).finally(addWaitingActions), 'start monitoring')
}

/** Tells monitoring of something that the app has counted or measured itself. */
export function addMonitoringAction(name: string, context: object): void {
  if (waiting) waiting.push([name, context])
  else client?.addAction(name, context)
}

function addWaitingActions(): void {
  for (const action of waiting ?? []) client?.addAction(...action)
  waiting = undefined
}

export function setDatadogRumUser({ id, email, orgId }: { id: string; email: string; orgId: string }): void {
  user = { id, email, org_id: orgId }
  client?.setUser(user)
}

export function clearDatadogRumUser(): void {
  user = undefined
  client?.clearUser()
}

async function loadClient(settings: MonitoringSettings): Promise<void> {
  await pageShown()
  const { datadogRum: loaded } = await import('@datadog/browser-rum-slim')
  loaded.init(settings)
  if (user) loaded.setUser(user)
  client = loaded
}

function clientSettings(): MonitoringSettings | undefined {
  const { monitoringToken: clientToken, monitoringApplicationId: applicationId, monitoringSite: site, appVersion: version } = pageSettings
  if (!clientToken || !applicationId || !site) return undefined
  return {
    clientToken,
    applicationId,
    // The service's regional site, or the whole origin of an intake of one's own.
    ...(site.includes('://') ? { proxy: ({ path, parameters }) => `${site}${path}?${parameters}` } : { site }),
    service: 'kiroa-desktop',
    env: ENVIRONMENT,
    version,
    sessionSampleRate: 100,
    sessionReplaySampleRate: 0,
    telemetrySampleRate: 0,
    trackResources: true,
    trackLongTasks: true,
    trackUserInteractions: true,
    enablePrivacyForActionName: true,
    // It names elements by their test ids, unless they have this. Those of records hold the record's id.
    actionNameAttribute: 'data-kind',
    trackViewsManually: true,
    defaultPrivacyLevel: 'mask',
    sessionPersistence: 'local-storage',
    beforeSend: cleanMonitoringEvent
  }
}
