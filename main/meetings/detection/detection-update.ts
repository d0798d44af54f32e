import type { MicrophoneProcess } from '#native/audio/microphone-monitor.ts'

export type DetectedProcess = MicrophoneProcess

/** Who held a microphone at one moment. */
export interface DetectionUpdate {
  /** Milliseconds since the epoch. */
  pollAt: number
  /** The meeting apps and browsers among them, helper processes included. */
  processes: DetectedProcess[]
  /** The others, without the app's own processes. Only macOS tells of them. */
  otherProcesses?: DetectedProcess[]
  /** How many there are in all. */
  activeInputCount: number
  /** False when nobody could be asked; then the rest says nothing. */
  isApiSupported: boolean
}

export function isDetectionUpdate(message: unknown): message is DetectionUpdate {
  const { pollAt, processes, activeInputCount, isApiSupported } = Object(message) as Record<string, unknown>
  return (
    typeof pollAt === 'number' && Array.isArray(processes) && typeof activeInputCount === 'number' && typeof isApiSupported === 'boolean'
  )
}
