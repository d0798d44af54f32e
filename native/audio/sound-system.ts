import { setImmediate as nextTurn } from 'node:timers/promises'
import { hearSoundEvents, oneAtATime } from './sound-events.ts'
import { defaultDevices } from './sound-server.ts'

export interface SoundSystem {
  hasMicrophone: boolean
  /** Whether there is an output, and with it a way to hear what the computer plays. */
  hasOutput: boolean
}

const NEXT_TRY_MS = 1000

/** The question that leaves next. */
let question: Promise<SoundSystem | undefined> | undefined

/** Asks the sound server of Linux what there is now. Without its answer nothing is known. Who asks at the same time shares a question. */
export function readSoundSystem(): Promise<SoundSystem | undefined> {
  question ??= ask()
  return question
}

async function ask(): Promise<SoundSystem | undefined> {
  await nextTurn()
  question = undefined
  try {
    const { sink, source } = await defaultDevices()
    // Without a microphone, the server offers the sound of some output as the source.
    return { hasOutput: isDevice(sink), hasMicrophone: isDevice(source) && !source.endsWith('.monitor') }
  } catch {
    return undefined
  }
}

/** Calls back whether there is a microphone, now and after each change, until the answered function is called. */
export function watchMicrophone(onChange: (isThere: boolean) => void): () => void {
  let isOver = false
  let nextTry: NodeJS.Timeout | undefined
  const look = oneAtATime(async () => {
    clearTimeout(nextTry)
    const soundSystem = await readSoundSystem()
    if (isOver) return
    if (soundSystem) onChange(soundSystem.hasMicrophone)
    // A server that was too busy to answer may have no more news.
    else nextTry = setTimeout(look, NEXT_TRY_MS)
  })
  look()
  const stopHearing = hearSoundEvents(['server'], look)
  return () => {
    isOver = true
    clearTimeout(nextTry)
    stopHearing()
  }
}

/** A device that is missing is named with nothing, "(null)" or a placeholder such as "@DEFAULT_SOURCE@". */
function isDevice(name: string): boolean {
  return name !== '' && name !== '(null)' && !name.startsWith('@')
}
