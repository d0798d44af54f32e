import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { app } from '../shell/app.ts'
import type { SystemSettingsWindowBounds, SystemSettingsWindowModule } from './system-settings-window.ts'

/** Plays the module on another system. System Settings is where "system-settings-window.json" in the user-data folder says. */
export class StandInSystemSettingsWindow implements SystemSettingsWindowModule {
  getSystemSettingsWindowBounds(): SystemSettingsWindowBounds | null {
    try {
      return JSON.parse(readFileSync(join(app.getPath('userData'), 'system-settings-window.json'), 'utf8')) as SystemSettingsWindowBounds
    } catch {
      return null
    }
  }

  getAppIconPng(bundlePath: string, size: number): string | null {
    const icon = join(bundlePath, 'Contents', 'Resources', 'icon.png')
    if (!existsSync(icon)) return null
    return execFileSync('ffmpeg', ['-v', 'error', '-i', icon, '-s', `${size}x${size}`, '-c:v', 'png', '-f', 'image2pipe', '-']).toString(
      'base64'
    )
  }
}
