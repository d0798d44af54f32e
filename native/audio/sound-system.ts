import { hearSoundEvents, oneAtATime } from './sound-events.ts'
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
  const look = oneAtATime(async () => {
    const soundSystem = await readSoundSystem()
    if (soundSystem) onChange(soundSystem.hasMicrophone)
  })
  look()
  return hearSoundEvents(['server'], look)
}

/** A device that is missing is named with nothing, "(null)" or a placeholder such as "@DEFAULT_SOURCE@". */
function isDevice(name: string): boolean {
  return name !== '' && name !== '(null)' && !name.startsWith('@')
}
