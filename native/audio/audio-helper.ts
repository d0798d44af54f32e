import { spawn, type ChildProcessByStdio } from 'node:child_process'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { bundledProgramsFolder } from './bundled-programs.ts'
import { followSound } from './linux-sound.ts'
import { hearComputer } from './microphone.ts'
import { WholeSamples } from './whole-samples.ts'

/** The program that writes the computer's own sound to its standard output and, on Windows, answers questions about the sound system. */
export function getAudioHelperPath(): string {
  return join(bundledProgramsFolder(), helperFor(process.platform))
}

/** After more than so many bytes at once, a second, there is a pause. After a standstill there can be a minute of them. */
const MOST_AT_ONCE = 32_000
const PAUSE_MS = 100
/** So many bytes wait here for a microphone that delivers nothing. After ten seconds that is taken for broken. */
const MOST_EARLY = 320_000

export interface AudioHelper {
  program: ChildProcessByStdio<null, Readable, Readable>
  /** The microphone has gone on, for which sound waits that came sooner or at once. Without one, nothing waits any more. */
  readOn: () => void
  /** The next program follows, so what still waits of this one's sound is passed on. */
  end: () => void
}

/**
 * Starts that program. `follow` answers `--follow-process` with the program whose sound matters now, such as "zoom.exe", or nothing.
 * `onAudio` gets whole samples in step with the microphone's, so what was played last can come after the program has ended.
 */
export function startAudioHelper(format: string[], follow: () => string[], onAudio: (pcm: Buffer) => void): AudioHelper {
  const program = spawn(getAudioHelperPath(), [...format, ...follow()], { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
  if (process.platform === 'linux') followSound(program, () => follow()[1])
  const samples = new WholeSamples()
  const early: Buffer[] = []
  let earlyBytes = 0
  const pass = (): boolean => {
    const pcm = early.shift()!
    earlyBytes -= pcm.length
    return hearComputer(pcm, onAudio)
  }
  let mustWait = false
  const passOn = (): void => {
    while (!mustWait && early.length > 0) mustWait = pass()
  }
  const resume = (): void => {
    if (earlyBytes <= MOST_EARLY) program.stdout.resume()
  }
  program.stdout.on('data', (chunk: Buffer) => {
    const pcm = samples.take(chunk)
    early.push(pcm)
    earlyBytes += pcm.length
    passOn()
    if (chunk.length <= MOST_AT_ONCE && earlyBytes <= MOST_EARLY) return
    program.stdout.pause()
    // The microphone going on makes room sooner.
    setTimeout(resume, PAUSE_MS)
  })
  return {
    program,
    readOn: () => {
      mustWait = false
      passOn()
      resume()
    },
    end: () => {
      while (early.length > 0) pass()
    }
  }
}

function helperFor(system: NodeJS.Platform): string {
  if (system === 'darwin') return 'audio-capture/audio-capture'
  return system === 'win32' ? 'audio-capture-win/audio-capture-win.exe' : 'audio/audio-capture-linux'
}
