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

/** What stands behind the program's path in a command that starts the app: the entry script, as the program is Node. */
export function launchArguments(): string[] {
  return process.argv
    .slice(1, 2)
    .filter((argument) => /\.m?js$/.test(argument))
    .map((script) => resolve(script))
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
