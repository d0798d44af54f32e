import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const run = promisify(execFile)

export interface SoundSystem {
  hasMicrophone: boolean
  /** Whether there is an output, and with it a way to hear what the computer plays. */
  hasOutput: boolean
}

/** Asks the sound server of Linux what there is. Without a server there is nothing. */
export async function readSoundSystem(): Promise<SoundSystem> {
  try {
    // In some languages the server writes numbers that are no JSON.
    const { stdout } = await run('pactl', ['--format=json', 'info'], { env: { ...process.env, LC_ALL: 'C' }, timeout: 3000 })
    const { default_sink_name: output, default_source_name: source } = JSON.parse(stdout) as Record<string, string>
    // Without a microphone, the server offers the computer's own sound as the source.
    return { hasOutput: isDevice(output), hasMicrophone: isDevice(source) && source !== `${output}.monitor` }
  } catch {
    return { hasMicrophone: false, hasOutput: false }
  }
}

/** The server names a device that is missing with nothing or with a placeholder such as "@DEFAULT_SOURCE@". */
function isDevice(name: string | undefined): boolean {
  return Boolean(name) && !name?.startsWith('@')
}
