import { createRequire } from 'node:module'
import type { MicrophoneMonitor } from './microphone-monitor.ts'
import { StandInMicrophoneMonitor } from './stand-in/stand-in-microphone-monitor.ts'

/** Loads the microphone monitor of macOS, or what plays it elsewhere. Fails when it is not there. */
export function loadMicrophoneMonitor(modulePath: string): MicrophoneMonitor {
  if (process.platform !== 'darwin') return new StandInMicrophoneMonitor()
  return createRequire(import.meta.url)(modulePath) as MicrophoneMonitor
}
