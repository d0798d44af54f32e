import { execFile } from 'node:child_process'
import { hearSoundEvents } from './sound-events.ts'

/**
 * Calls back whether the default source of Linux is a microphone, now and after each change, until the answered function is
 * called. On a computer without one, the sound server lets what the computer plays stand in for it.
 */
export function watchDefaultSource(onChange: (isMicrophone: boolean) => void): () => void {
  const look = (): void => {
    execFile('pactl', ['get-default-source'], { timeout: 3000 }, (error, name) => {
      if (!error) onChange(!name.trim().endsWith('.monitor'))
    })
  }
  look()
  return hearSoundEvents('server', look)
}
