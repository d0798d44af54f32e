import { spawn, type ChildProcessByStdio } from 'node:child_process'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { bundledProgramsFolder } from './bundled-programs.ts'
import { followSound } from './linux-sound.ts'
import { hearComputer } from './microphone.ts'

/** The program that writes the computer's own sound to its standard output and, on Windows, answers questions about the sound system. */
export function getAudioHelperPath(): string {
  return join(bundledProgramsFolder(), helperFor(process.platform))
}

/** Starts that program. `follow` answers `--follow-process` with the program whose sound matters now, such as "zoom.exe", or nothing. */
export function startAudioHelper(format: string[], follow: () => string[]): ChildProcessByStdio<null, Readable, Readable> {
  const helper = spawn(getAudioHelperPath(), [...format, ...follow()], { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
  if (process.platform === 'linux') followSound(helper, () => follow()[1])
  return Object.assign(helper, { stdout: inStepWithMicrophone(helper.stdout) })
}

/** Has no end of its own: what was played last can come after the program has ended. */
function inStepWithMicrophone(sound: Readable): Readable {
  const passed = new Readable({ read: () => void sound.resume() })
  const pass = (chunk: Buffer): void => {
    if (!passed.push(chunk)) sound.pause()
  }
  sound.on('data', (chunk: Buffer) => hearComputer(chunk, pass))
  return passed
}

function helperFor(system: NodeJS.Platform): string {
  if (system === 'darwin') return 'audio-capture/audio-capture'
  return system === 'win32' ? 'audio-capture-win/audio-capture-win.exe' : 'audio/audio-capture-linux'
}
