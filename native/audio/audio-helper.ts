import { spawn, type ChildProcessByStdio } from 'node:child_process'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { bundledProgramsFolder } from './bundled-programs.ts'
import { followSound } from './linux-sound.ts'
import { hearComputer } from './microphone.ts'

/** The program that writes the computer's own sound to its standard output and, on Windows, answers questions about the sound system. */
export function getAudioHelperPath(): string {
  return join(bundledProgramsFolder(), helperFor(process.platform))
}

/**
 * Starts that program. `follow` answers `--follow-process` with the program whose sound matters now, such as "zoom.exe", or nothing.
 * `onAudio` gets the sound in step with the microphone's, so what was played last can come after the program has ended. When there is too
 * much of it the program's output is paused, to be resumed with the next sound of the microphone.
 */
export function startAudioHelper(
  format: string[],
  follow: () => string[],
  onAudio: (chunk: Buffer) => void
): ChildProcessByStdio<null, Readable, Readable> {
  const helper = spawn(getAudioHelperPath(), [...format, ...follow()], { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
  if (process.platform === 'linux') followSound(helper, () => follow()[1])
  helper.stdout.on('data', (chunk: Buffer) => {
    if (hearComputer(chunk, onAudio)) helper.stdout.pause()
  })
  return helper
}

function helperFor(system: NodeJS.Platform): string {
  if (system === 'darwin') return 'audio-capture/audio-capture'
  return system === 'win32' ? 'audio-capture-win/audio-capture-win.exe' : 'audio/audio-capture-linux'
}
