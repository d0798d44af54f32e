/*
 * Keeps the chosen theme and app icon in the settings and puts them into effect in the shell and
 * the macOS dock. Reading and saving both pass through withValid, which replaces each unusable
 * field on its own, so what is applied is a complete, valid pair. Saving merges the patch into the
 * stored pair, stores the result and then applies it.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { hostPlatform } from '#native/host/host-platform.ts'
import { app } from '#native/shell/app.ts'
import { dock } from '#native/shell/dock.ts'
import { theme as shellTheme } from '#native/shell/theme.ts'
import type { AppearancePreferences, AppIcon, Theme } from '#shared/preferences/appearance-preferences.ts'
import { logger } from '../log/logger.ts'
import { settings } from '../storage.ts'

const STORE_KEY = 'preferences.appearance'
const THEMES: readonly Theme[] = ['system', 'light', 'dark']
const APP_ICON_IDS: readonly AppIcon[] = ['midnight', 'cream', 'violet', 'azure', 'evergreen']
/**
 * Also the one icon that a development run swaps for its own picture.
 */
const DEFAULT_APP_ICON: AppIcon = 'midnight'
const DEFAULT_APPEARANCE: AppearancePreferences = { theme: 'system', appIcon: DEFAULT_APP_ICON }

const log = logger.child({ service: 'PreferencesService' })

export function getAppearancePreferences(): AppearancePreferences {
  // Object() turns a missing or null entry into an empty object, so the defaults fill both fields
  // instead of the destructuring throwing.
  return withValid(DEFAULT_APPEARANCE, Object(settings().get(STORE_KEY)))
}

/** Saves and applies what is valid in the patch. */
export function setAppearancePreferences(patch: Partial<AppearancePreferences>): AppearancePreferences {
  // Fields that are absent or invalid keep their present value: with dark and cream stored, a
  // patch of {theme: 'light'} gives light and cream.
  const preferences = withValid(getAppearancePreferences(), patch)
  settings().set(STORE_KEY, preferences)
  applyAppearancePreferences(preferences)
  log.info('Appearance preferences updated: %j', preferences)
  return preferences
}

export function applyAppearancePreferences({ theme, appIcon } = getAppearancePreferences()): void {
  // The theme is set on every platform, whereas the icon below is skipped outside macOS.
  shellTheme.source = theme
  applyAppIcon(appIcon)
}

/** Puts the chosen icon into the macOS dock, which forgets it whenever the app leaves the dock for a while. */
export function applyAppIcon(icon = getAppearancePreferences().appIcon): void {
  if (hostPlatform() !== 'darwin') return
  const path = resolveAppIconPath(icon)
  // A missing picture is only logged, so the dock keeps the icon it has and the rest of the
  // appearance still applies.
  if (existsSync(path)) dock.setIcon(path)
  else log.warn('App icon not found at %s', path)
}

export function resolveAppIconPath(icon: AppIcon): string {
  const resources = app.getPath('resources')
  if (app.isPackaged) return join(resources, 'app-icons', `${icon}.png`)
  // Beside the released app in the dock, a development run should be told apart.
  const developmentIcon = join(resources, '..', 'build', 'icon-dev.png')
  // Only the default icon gives way, so a development run can still show each of the others.
  if (icon === DEFAULT_APP_ICON && existsSync(developmentIcon)) return developmentIcon
  return join(resources, '..', 'build', 'app-icons', `${icon}.png`)
}

/**
 * Checks against the lists at run time, since stored data and patches may hold anything despite
 * their types.
 */
function withValid(current: AppearancePreferences, { theme, appIcon }: Partial<AppearancePreferences>): AppearancePreferences {
  return {
    theme: theme && THEMES.includes(theme) ? theme : current.theme,
    appIcon: appIcon && APP_ICON_IDS.includes(appIcon) ? appIcon : current.appIcon
  }
}
