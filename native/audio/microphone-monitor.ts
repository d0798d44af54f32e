/** A process that holds an audio input. */
export interface MicrophoneProcess {
  /** As the system reports it: helper processes have ids of their own. */
  bundleId: string
  /** 0 where the system gives none. */
  pid: number
  deviceUID: string
  deviceName: string
}

/** The native module of macOS that knows who holds a microphone. It answers at once and is asked again and again. */
export interface MicrophoneMonitor {
  isSupported: boolean
  getActiveInputProcesses(): MicrophoneProcess[]
}
