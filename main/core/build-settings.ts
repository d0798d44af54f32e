import { app } from '#native/shell/app.ts'
import { DEV_NATIVE_HOST_NAME } from '#shared/speakers/bridge-protocol.ts'

/**
 * What a build is made for. The build script replaces each of these expressions by its value, so a finished build can't be
 * redirected from outside; a build run from its sources reads them from its environment.
 */
const baked = {
  KIROA_APP_ID: process.env.KIROA_APP_ID,
  KIROA_PROMOTED_APP_ID: process.env.KIROA_PROMOTED_APP_ID,
  KIROA_BUILD_MODE: process.env.KIROA_BUILD_MODE,
  KIROA_BUILD_SHA: process.env.KIROA_BUILD_SHA,
  KIROA_WEBAPP_URL: process.env.KIROA_WEBAPP_URL,
  KIROA_REALTIME_HOST: process.env.KIROA_REALTIME_HOST,
  KIROA_NATIVE_HOST_NAME: process.env.KIROA_NATIVE_HOST_NAME,
  KIROA_EXTENSION_IDS: process.env.KIROA_EXTENSION_IDS,
  KIROA_EXTENSION_LISTING_URL: process.env.KIROA_EXTENSION_LISTING_URL,
  KIROA_LOG_INTAKE_TOKEN: process.env.KIROA_LOG_INTAKE_TOKEN,
  KIROA_LOG_INTAKE_SITE: process.env.KIROA_LOG_INTAKE_SITE,
  KIROA_LOG_INTAKE_SOURCE: process.env.KIROA_LOG_INTAKE_SOURCE,
  KIROA_ERROR_REPORTING_ADDRESS: process.env.KIROA_ERROR_REPORTING_ADDRESS,
  KIROA_MONITORING_TOKEN: process.env.KIROA_MONITORING_TOKEN,
  KIROA_MONITORING_APPLICATION_ID: process.env.KIROA_MONITORING_APPLICATION_ID,
  KIROA_MONITORING_SITE: process.env.KIROA_MONITORING_SITE,
  KIROA_ANALYTICS_KEY: process.env.KIROA_ANALYTICS_KEY,
  KIROA_ANALYTICS_HOST: process.env.KIROA_ANALYTICS_HOST,
  KIROA_UPDATE_FEED_URL: process.env.KIROA_UPDATE_FEED_URL,
  KIROA_UPDATE_PUBLIC_KEY: process.env.KIROA_UPDATE_PUBLIC_KEY
}

/** Where the development backend is. A build that was given one address of another never falls back to this for the other one. */
const development = baked.KIROA_WEBAPP_URL || baked.KIROA_REALTIME_HOST ? undefined : 'localhost:4810'
const webappUrl = (baked.KIROA_WEBAPP_URL || (development ? `http://${development}` : '')).replace(/\/+$/, '')

const DEVELOPER_MODES = ['development', 'test'] as const

export type BuildMode = 'production' | (typeof DEVELOPER_MODES)[number]

export interface BuildSettings {
  /** The build's own reverse-domain identifier. */
  appId: string
  /** The identifier of the released build. */
  promotedAppId: string
  mode: BuildMode
  /** The commit that a build for users was made from. */
  buildSha: string | undefined
  /** Origin of the web app, behind which the backend lies; without a trailing slash. Empty when the build was given none. */
  webappUrl: string
  /** Host, with its port if it has one, of the realtime service. Without it, notes stay on the device and speech is not written down. */
  realtimeHost: string
  /** The name by which the browser extension asks for the app's host program; a development build's ends in ".dev". */
  nativeHostName: string | undefined
  /** The browser extensions that may do so, with commas between them. */
  extensionIds: string
  /** The extension's page in the browser's store. */
  extensionListingUrl: string
  /** Without a token no log line leaves the machine. */
  logIntakeToken: string | undefined
  /** The intake's region site, or the whole origin of an intake of one's own. */
  logIntakeSite: string
  logIntakeSource: string
  /** Where error reports go; without it none are made. */
  errorReportingAddress: string | undefined
  monitoringToken: string | undefined
  monitoringApplicationId: string | undefined
  monitoringSite: string | undefined
  /** Product analytics and feature flags; in development the backend answers for both. */
  analyticsKey: string | undefined
  analyticsHost: string | undefined
  /** The folder on the web that holds a feed for each channel, and the key by which releases are signed (Ed25519, SPKI in base64). */
  updateFeedUrl: string | undefined
  updatePublicKey: string | undefined
}

export const buildSettings: BuildSettings = {
  appId: baked.KIROA_APP_ID || 'com.kiroa.desktop.dev',
  promotedAppId: baked.KIROA_PROMOTED_APP_ID || 'com.kiroa.desktop',
  mode: resolveBuildMode(baked.KIROA_BUILD_MODE, app.isPackaged),
  buildSha: baked.KIROA_BUILD_SHA || undefined,
  webappUrl,
  realtimeHost: baked.KIROA_REALTIME_HOST ?? development ?? '',
  nativeHostName: baked.KIROA_NATIVE_HOST_NAME || (app.isPackaged ? undefined : DEV_NATIVE_HOST_NAME),
  extensionIds: baked.KIROA_EXTENSION_IDS ?? '',
  extensionListingUrl: baked.KIROA_EXTENSION_LISTING_URL || 'https://chromewebstore.google.com/search/Kiroa',
  logIntakeToken: baked.KIROA_LOG_INTAKE_TOKEN || undefined,
  logIntakeSite: baked.KIROA_LOG_INTAKE_SITE || 'datadoghq.com',
  logIntakeSource: baked.KIROA_LOG_INTAKE_SOURCE || 'kiroa-desktop-main',
  errorReportingAddress: baked.KIROA_ERROR_REPORTING_ADDRESS || undefined,
  monitoringToken: baked.KIROA_MONITORING_TOKEN || undefined,
  monitoringApplicationId: baked.KIROA_MONITORING_APPLICATION_ID || undefined,
  monitoringSite: baked.KIROA_MONITORING_SITE || undefined,
  analyticsKey: baked.KIROA_ANALYTICS_KEY || (app.isPackaged ? undefined : 'development'),
  analyticsHost: baked.KIROA_ANALYTICS_HOST || (app.isPackaged ? undefined : webappUrl),
  updateFeedUrl: baked.KIROA_UPDATE_FEED_URL || undefined,
  updatePublicKey: baked.KIROA_UPDATE_PUBLIC_KEY || undefined
}

/** Address of a page served by a development server. It is never baked in: a packaged build refuses it, with a warning. */
export const developmentPageUrl = process.env.KIROA_RENDERER_URL

function resolveBuildMode(mode: string | undefined, isPackaged: boolean): BuildMode {
  if (!mode) return isPackaged ? 'production' : 'development'
  return DEVELOPER_MODES.find((known) => known === mode) ?? 'production'
}
