import { spawn, type ChildProcess } from 'node:child_process'
import { createInterface } from 'node:readline'

/**
 * "server" is about the default devices, "sink" and "source" about outputs and inputs, "sink-input" and "source-output" about what
 * programs play and record.
 */
export type SoundEventSubject = 'server' | 'sink' | 'source' | 'sink-input' | 'source-output'
/** What somebody wants to hear of. It can change. */
export type SoundEventSubjects = SoundEventSubject[] | (() => SoundEventSubject[])

/**
 * Calls back each time that the sound server of Linux has news of one of the subjects, until the answered function is called. The
 * first call comes with the first news of anything: what happened before went by unheard. `onEnd` tells that no more will come, also
 * when there is no server.
 */
export function hearSoundEvents(subjects: SoundEventSubjects, onEvent: () => void, onEnd?: () => void): () => void {
  let events: ChildProcess | undefined
  let hasHeard = false
  const listen = (): void => {
    // While there is no news it would never notice that the app was killed, so the kernel is to end it.
    const program = spawn('setpriv', ['--pdeathsig', 'TERM', 'pactl', 'subscribe'], {
      stdio: ['ignore', 'pipe', 'ignore'],
      env: { ...process.env, LC_ALL: 'C' }
    })
    events = program
    createInterface(program.stdout).on('line', (event) => {
      const wanted = typeof subjects === 'function' ? subjects() : subjects
      if (hasHeard && !wanted.some((subject) => event.includes(` on ${subject} #`))) return
      hasHeard = true
      onEvent()
    })
    // The program may be missing; the end is told of all the same.
    program.on('error', () => undefined)
    program.on('close', () => onEnd?.())
  }
  // A microphone that is opened at the same time comes first.
  const start = setImmediate(listen)
  return () => {
    clearImmediate(start)
    if (events) events.kill()
    else onEnd?.()
  }
}

/** Makes a task of news that come in bursts: what comes while it runs, it does once more for all of that. It has to catch its errors. */
export function oneAtATime(task: () => Promise<void>): () => void {
  let [isRunning, isDue] = [false, false]
  const run = async (): Promise<void> => {
    isRunning = true
    while (isDue) {
      isDue = false
      await task()
    }
    isRunning = false
  }
  return () => {
    isDue = true
    if (!isRunning) void run()
  }
}
