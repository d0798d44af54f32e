import { spawn, type ChildProcessByStdio } from 'node:child_process'
import { join } from 'node:path'
import { PassThrough, type Readable } from 'node:stream'
import { bundledProgramsFolder } from './bundled-programs.ts'
import { followSound } from './linux-sound.ts'
import { hearComputer } from './microphone.ts'

/** The program that writes the computer's own sound to its standard output and, on Windows, answers questions about the sound system. */
export function getAudioHelperPath(): string {
  return join(bundledProgramsFolder(), helperFor(process.platform))
}

const BYTES_PER_SAMPLE = 2
/** Most bytes that wait for the microphone, 16 s. */
const HIGH_WATER_MARK = 512 * 1024
/** So many bytes are passed on at a time, 2 s. */
const MOST_AT_ONCE = 64 * 1024

export interface AudioHelper {
  program: ChildProcessByStdio<null, Readable, Readable>
  /** The microphone has gone on, for which the sound waits when there is much of it. */
  readOn: () => void
  /** Passes on what still waits, and nothing after it. */
  end: () => void
}

/**
 * Starts that program. `follow` answers `--follow-process` with the program whose sound matters now, such as "zoom.exe", or nothing.
 * `onAudio` gets whole samples in step with the microphone's, so what was played last can come after the program has ended.
 */
export function startAudioHelper(format: string[], follow: () => string[], onAudio: (chunk: Buffer) => void): AudioHelper {
  const program = spawn(getAudioHelperPath(), [...format, ...follow()], { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true })
  if (process.platform === 'linux') followSound(program, () => follow()[1])
  const sound = program.stdout.pipe(new PassThrough({ readableHighWaterMark: HIGH_WATER_MARK }))
  let mustWait = false
  /** Whole samples only: a program can end within one, and the next one's sound follows. */
  const waiting = (): number => sound.readableLength - (sound.readableLength % BYTES_PER_SAMPLE)
  const pass = (): void => {
    mustWait = hearComputer(sound.read(Math.min(waiting(), MOST_AT_ONCE)) as Buffer, onAudio)
  }
  const passOn = (): void => {
    while (!mustWait && waiting() > 0) pass()
  }
  sound.on('readable', passOn)
  return {
    program,
    readOn: () => {
      mustWait = false
      // What that lets through of the microphone's sound leads here again.
      process.nextTick(passOn)
    },
    end: () => {
      while (waiting() > 0) pass()
      // Nobody reads the rest, but unread it would keep the program from ending.
      program.stdout.unpipe(sound).resume()
    }
  }
}

function helperFor(system: NodeJS.Platform): string {
  if (system === 'darwin') return 'audio-capture/audio-capture'
  return system === 'win32' ? 'audio-capture-win/audio-capture-win.exe' : 'audio/audio-capture-linux'
}
