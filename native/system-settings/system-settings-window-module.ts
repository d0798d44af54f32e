import type { Rectangle } from '../shell/geometry.ts'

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
