import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

/** "server" is about the default devices, "source-output" about what programs record. */
type SoundEventSubject = 'server' | 'source-output'

/**
 * Calls back each time that the sound server of Linux has news of a subject, until the answered function is called. `onEnd` tells
 * that no more will come, also when there is no server.
 */
export function hearSoundEvents(subject: SoundEventSubject, onEvent: () => void, onEnd?: () => void): () => void {
  // While there is no news it would never notice that the app was killed, so the kernel is to end it.
  const events = spawn('setpriv', ['--pdeathsig', 'TERM', 'pactl', 'subscribe'], {
    stdio: ['ignore', 'pipe', 'ignore'],
    env: { ...process.env, LC_ALL: 'C' }
  })
  createInterface(events.stdout).on('line', (event) => event.includes(` on ${subject} #`) && onEvent())
  // The program may be missing; the end is told of all the same.
  events.on('error', () => undefined)
  events.on('close', () => onEnd?.())
  return () => void events.kill()
}
