import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { app } from '../shell/app.ts'

const SUPPORTED_TARGETS = ['darwin-arm64', 'darwin-x64', 'win32-x64', 'linux-x64']

interface Installation {
  platform?: string
  arch?: string
  isPackaged?: boolean
  resourcesPath?: string
  appPath?: string
}

/** Where the app carries FFmpeg for the real system. */
export function getBundledFfmpegPath({
  platform = process.platform,
  arch = process.arch,
  isPackaged = app.isPackaged,
  resourcesPath = app.getPath('resources'),
  appPath = join(resourcesPath, '..')
}: Installation = {}): string {
  const target = `${platform}-${arch}`
  if (!SUPPORTED_TARGETS.includes(target))
    throw new Error(`Playback processing component is unavailable for ${target}; reinstall Kiroa Desktop and try again`)
  const program = platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg'
  return isPackaged ? join(resourcesPath, 'native', 'ffmpeg', program) : join(appPath, 'native', 'ffmpeg', target, program)
}

/** The FFmpeg to run. On Linux it is the system's, unless the app carries one. */
export function ffmpegProgram(): string {
  if (process.platform !== 'linux') return getBundledFfmpegPath()
  return process.arch === 'x64' && existsSync(getBundledFfmpegPath()) ? getBundledFfmpegPath() : 'ffmpeg'
}
