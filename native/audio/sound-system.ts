import { hearSoundEvents } from './sound-events.ts'
import { defaultDevice } from './sound-server.ts'

export interface SoundSystem {
  hasMicrophone: boolean
  /** Whether there is an output, and with it a way to hear what the computer plays. */
  hasOutput: boolean
}

/** Asks the sound server of Linux what there is now. Without its answer nothing is known. */
export async function readSoundSystem(): Promise<SoundSystem | undefined> {
  try {
    const [output, source] = await Promise.all([defaultDevice('sink'), defaultDevice('source')])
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

/** A device that is missing is named with nothing, "(null)" or a placeholder such as "@DEFAULT_SOURCE@". */
function isDevice(name: string): boolean {
  return name !== '' && name !== '(null)' && !name.startsWith('@')
}
