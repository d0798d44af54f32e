import { join } from 'node:path'
import { app } from '../shell/app.ts'

/** The helper programs by the system they are made for, as they lie in the app's folder. */
const helpers: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'native/audio-capture/audio-capture',
  win32: 'native/audio-capture-win/audio-capture-win.exe'
}
const LINUX_HELPER = 'native/audio/audio-capture-linux'

/**
 * The program that writes the computer's own sound to its standard output and, except on macOS, answers questions about the
 * sound system. A build for users carries it in its resources.
 */
export function getAudioHelperPath(): string {
  const resources = app.getPath('resources')
  return join(app.isPackaged ? resources : join(resources, '..'), helpers[process.platform] ?? LINUX_HELPER)
}
