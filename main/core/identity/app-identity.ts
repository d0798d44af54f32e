import { join, resolve } from 'node:path'
import { app } from '#native/shell/app.ts'
import { buildSettings } from '../build-settings.ts'

export const APP_ID = buildSettings.appId
export const PROMOTED_APP_ID = buildSettings.promotedAppId
/** Links of this scheme open the app. */
export const PROTOCOL_SCHEME = 'kiroa-desktop'
export const DEEP_LINK_PREFIX = `${PROTOCOL_SCHEME}://`
/** The kind of client that the browser sign-in is told. */
export const AUTH_CLIENT = 'DESKTOP'
export const PRODUCT_NAME = resolveProductName(APP_ID)
/** The app runs from its sources, not as a build made for users. */
export const IS_SOURCE_MODE = !app.isPackaged

/** The command that starts the app once more. Where `npm start` has started it, that brings the backend and the settings along. */
export function startCommand(): { executable: string; args: string[]; environment: Record<string, string> } {
  const settings = IS_SOURCE_MODE && process.env.KIROA_START_SETTINGS
  const script = settings ? join(app.getPath('resources'), '..', 'scripts', 'start.mjs') : process.argv[1]
  return {
    executable: process.execPath,
    // The program is Node, but for one that holds the app itself.
    args: script && /\.m?js$/.test(script) ? [resolve(script)] : [],
    environment: settings ? { KIROA_START_SETTINGS: settings } : {}
  }
}

/** The name that the user sees, which tells development, canary and pull-request builds from the released one. */
export function resolveProductName(appId: string): string {
  if (appId === PROMOTED_APP_ID) return 'Kiroa'
  const segments = appId.split('.')
  const pullRequest = segments.find((segment, index) => segments[index - 1] === 'pr' && /^[1-9]\d*$/.test(segment))
  if (pullRequest) return `Kiroa Desktop PR ${pullRequest}`
  return `Kiroa Desktop${segments.includes('dev') ? ' Dev' : ''}${segments.includes('canary') ? ' Canary' : ''}`
}

/** The folder that keeps a build's data apart from the released app's, or undefined for the released app itself. */
export function resolveIsolatedUserDataDirName(appId: string): string | undefined {
  return appId === PROMOTED_APP_ID ? undefined : resolveProductName(appId)
}

/** Gives the process its name and its user-data folder. Comes before any settings store or log file is opened. */
export function applyAppIdentity(appId = APP_ID, productName = PRODUCT_NAME): void {
  const isolated = resolveIsolatedUserDataDirName(appId)
  app.setPath('userData', isolated ? join(app.getPath('appData'), isolated) : app.getPath('userData'))
  app.name = productName
  applyNativeProcessTitle(productName)
}

/** A process run from its sources would show up under its interpreter's name. */
export function applyNativeProcessTitle(productName: string, isSourceMode = IS_SOURCE_MODE): void {
  if (isSourceMode) process.title = productName
}
