import { join } from 'node:path'
import { bundledProgramsFolder } from './bundled-programs.ts'

/**
 * The program that writes the computer's own sound to its standard output and, except on macOS, answers questions about the
 * sound system.
 */
export function getAudioHelperPath(): string {
  return join(bundledProgramsFolder(), helperFor(process.platform))
}

function helperFor(system: NodeJS.Platform): string {
  if (system === 'darwin') return 'audio-capture/audio-capture'
  return system === 'win32' ? 'audio-capture-win/audio-capture-win.exe' : 'audio/audio-capture-linux'
}
