import { createRequire } from 'node:module'
import { join } from 'node:path'
import { app } from '../shell/app.ts'
import type { Rectangle } from '../shell/geometry.ts'
import { StandInSystemSettingsWindow } from './stand-in-system-settings-window.ts'

export interface SystemSettingsWindowBounds extends Rectangle {
  isActive: boolean
}

/** What only macOS knows of other programs and their windows. */
export interface SystemSettingsWindowModule {
  /** Null while System Settings has no window. */
  getSystemSettingsWindowBounds(): SystemSettingsWindowBounds | null
  /** For each window, by its number, the bundle of the app that owns it. */
  getWindowOwnerAppPaths(windowNumbers: number[]): (string | null)[]
  /** The picture of an app bundle, so many pixels wide and high, as a PNG in base64. */
  getAppIconPng(bundlePath: string, size: number): string | null
}

/** Loads the module of macOS, or what plays it elsewhere. Fails when it is not there. */
export function loadSystemSettingsWindowModule(): SystemSettingsWindowModule {
  if (process.platform !== 'darwin') return new StandInSystemSettingsWindow()
  return createRequire(import.meta.url)(join(app.getPath('resources'), 'native', 'system-settings-window')) as SystemSettingsWindowModule
}
