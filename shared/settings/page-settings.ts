/** What a page has to know of the build. The main process writes it into each page as it serves it. */
export interface PageSettings {
  appVersion: string
  /** The commit that a build for users was made from. */
  buildSha?: string | undefined
  mode: 'production' | 'development' | 'test'
  /** Origin of the web app, behind which the backend lies; without a trailing slash. */
  webappUrl: string
  /** Host, with its port if it has one, of the realtime service. */
  realtimeHost: string
  /** Each outside service is off without its address or key. */
  errorReportingAddress?: string | undefined
  monitoringToken?: string | undefined
  monitoringApplicationId?: string | undefined
  monitoringSite?: string | undefined
  analyticsKey?: string | undefined
  analyticsHost?: string | undefined
}

/** The name of the page's `meta` element that holds them as JSON. */
export const PAGE_SETTINGS_META = 'kiroa-settings'
