import { loadMicrophoneMonitor } from '#native/audio/load-microphone-monitor.ts'
import { parentPort } from '#native/utility-process/parent-port.ts'
import type { DetectionUpdate } from '../meetings/detection/detection-update.ts'
import { MicrophoneWatch } from '../meetings/detection/microphone-watch.ts'

/*
 * Asks the native microphone monitor every second who holds a microphone, and tells the main process, which must not wait for
 * the answer. It ends when the main process does.
 */

const POLL_INTERVAL_MS = 1000

console.log('[mic-monitor] worker started, argv=', process.argv)
const watch = startWatch(process.argv[2])
poll()
setInterval(poll, POLL_INTERVAL_MS)

function startWatch(modulePath: string | undefined): MicrophoneWatch | undefined {
  try {
    if (!modulePath) throw new Error('Missing native module path (argv[2])')
    const monitor = loadMicrophoneMonitor(modulePath)
    console.log('[mic-monitor] native monitor loaded from %s, isSupported=%s', modulePath, monitor.isSupported)
    return new MicrophoneWatch(monitor)
  } catch (error) {
    console.error('[mic-monitor] failed to load native monitor:', error)
    return undefined
  }
}

function poll(): void {
  parentPort.postMessage(readUpdate() ?? { pollAt: Date.now(), processes: [], activeInputCount: 0, isApiSupported: false })
}

function readUpdate(): DetectionUpdate | undefined {
  try {
    const update = watch?.poll()
    if (update) {
      const { activeInputCount, processes } = update
      const bundleIds = processes.map(({ bundleId }) => bundleId).join(',')
      console.log('[mic-monitor] poll: all=%d filtered=%d bundleIds=%s', activeInputCount, processes.length, bundleIds)
    }
    return update
  } catch (error) {
    console.error('[mic-monitor] poll failed:', error)
    return undefined
  }
}
