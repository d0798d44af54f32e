import { createRequire } from 'node:module'
import { join } from 'node:path'
import { app } from '../shell/app.ts'
import { StandInSystemSettingsWindow } from './stand-in-system-settings-window.ts'
import type { SystemSettingsWindowModule } from './system-settings-window-module.ts'

/** Loads the module of macOS, or what plays it elsewhere. Fails when it is not there. */
export function loadSystemSettingsWindowModule(): SystemSettingsWindowModule {
  if (process.platform !== 'darwin') return new StandInSystemSettingsWindow()
  return createRequire(import.meta.url)(join(app.getPath('resources'), 'native', 'system-settings-window')) as SystemSettingsWindowModule
}
