import type { MicrophoneMonitor, MicrophoneProcess } from '../microphone-monitor.ts'
import { askServerAtOnce, type RecordingStream, type SoundDevice } from '../sound-server.ts'

/** What the programs of Linux would be on macOS; others go by their own names. */
const bundleIds: Record<string, string> = {
  zoom: 'us.zoom.xos',
  'teams-for-linux': 'com.microsoft.teams2',
  slack: 'com.tinyspeck.slackmacgap',
  Discord: 'com.hnc.Discord',
  chrome: 'com.google.Chrome',
  chromium: 'com.google.Chrome',
  firefox: 'org.mozilla.firefox',
  'firefox-esr': 'org.mozilla.firefox'
}

/** Plays the microphone monitor of macOS on Linux, where the sound server knows who records. */
export class StandInMicrophoneMonitor implements MicrophoneMonitor {
  readonly isSupported = true

  getActiveInputProcesses(): MicrophoneProcess[] {
    const recording = askServerAtOnce<RecordingStream[]>('list', 'source-outputs')
    const streams = recording.filter(({ corked, properties }) => !corked && properties['application.process.id'])
    if (streams.length === 0) return []
    const sources = new Map(askServerAtOnce<SoundDevice[]>('list', 'sources').map((source) => [source.index, source]))
    return streams.flatMap(({ source, properties }) => {
      const device = sources.get(source)
      // Who records what the computer plays holds no microphone.
      if (!device || device.monitor_source) return []
      const program = properties['application.process.binary'] ?? ''
      return {
        bundleId: bundleIds[program] ?? program,
        pid: Number(properties['application.process.id']),
        deviceUID: device.name,
        deviceName: device.description
      }
    })
  }
}
