import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { hearSoundEvents } from './sound-events.ts'

const run = promisify(execFile)

export interface SoundSystem {
  hasMicrophone: boolean
  /** Whether there is an output, and with it a way to hear what the computer plays. */
  hasOutput: boolean
}

/** Asks the sound server of Linux what there is now. Without its answer nothing is known. */
export async function readSoundSystem(): Promise<SoundSystem | undefined> {
  try {
    // In some languages the server writes numbers that are no JSON.
    const { stdout } = await run('pactl', ['--format=json', 'info'], { env: { ...process.env, LC_ALL: 'C' }, timeout: 3000 })
    const { default_sink_name: output, default_source_name: source } = JSON.parse(stdout) as Record<string, string | null>
    // Without a microphone, the server offers the sound of some output as the source.
    return { hasOutput: isDevice(output), hasMicrophone: isDevice(source) && !source.endsWith('.monitor') }
  } catch {
    return undefined
  }
}

/** Calls back whether there is a microphone, now and after each change, until the answered function is called. */
export function watchMicrophone(onChange: (isThere: boolean) => void): () => void {
  let [asked, answered] = [0, 0]
  const look = async (): Promise<void> => {
    const question = ++asked
    const soundSystem = await readSoundSystem()
    // Changes come in bursts, and an earlier answer can be overtaken.
    if (!soundSystem || question < answered) return
    answered = question
    onChange(soundSystem.hasMicrophone)
  }
  void look()
  return hearSoundEvents(['server'], () => void look())
}

/** The server names a device that is missing with nothing or with a placeholder such as "@DEFAULT_SOURCE@". */
function isDevice(name: string | null | undefined): name is string {
  return Boolean(name) && !name?.startsWith('@')
}
