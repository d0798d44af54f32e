import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { app } from '../shell/app.ts'
import type { SystemSettingsWindowBounds, SystemSettingsWindowModule } from './system-settings-window-module.ts'

/**
 * Plays the module on another system, from files in the user-data folder: System Settings is where "system-settings-window.json"
 * says, and "window-owners.json" names the bundle behind each window's number.
 */
export class StandInSystemSettingsWindow implements SystemSettingsWindowModule {
  getSystemSettingsWindowBounds(): SystemSettingsWindowBounds | null {
    return readPlayed('system-settings-window.json') as SystemSettingsWindowBounds | null
  }

  getWindowOwnerAppPaths(windowNumbers: number[]): (string | null)[] {
    const owners = readPlayed('window-owners.json') as Record<number, string> | null
    return windowNumbers.map((number) => owners?.[number] ?? null)
  }

  getAppIconPng(bundlePath: string, size: number): string | null {
    const icon = join(bundlePath, 'Contents', 'Resources', 'icon.png')
    if (!existsSync(icon)) return null
    return execFileSync('ffmpeg', ['-v', 'error', '-i', icon, '-s', `${size}x${size}`, '-c:v', 'png', '-f', 'image2pipe', '-']).toString(
      'base64'
    )
  }
}

function readPlayed(file: string): unknown {
  try {
    return JSON.parse(readFileSync(join(app.getPath('userData'), file), 'utf8'))
  } catch {
    return null
  }
}
