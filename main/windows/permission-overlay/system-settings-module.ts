import type { SystemSettingsWindowModule } from '#native/system-settings/system-settings-window-module.ts'
import { loadSystemSettingsWindowModule } from '#native/system-settings/system-settings-window.ts'
import { logger } from '../../core/log/logger.ts'

let outcome: { module?: SystemSettingsWindowModule } | undefined

/** The locator of the System Settings window, if there is one. A failed load is not tried again. */
export function getSystemSettingsWindowModule(): SystemSettingsWindowModule | undefined {
  try {
    outcome ??= { module: loadSystemSettingsWindowModule() }
  } catch (error) {
    outcome = {}
    logger.warn('System Settings window watcher is unavailable: %s', error)
  }
  return outcome.module
}
