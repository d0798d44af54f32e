import { appendFileSync } from 'node:fs'
import { loadMeetingAx } from '#native/meeting-ax/load-meeting-ax.ts'
import type { MeetingAxModule } from '#native/meeting-ax/meeting-ax-module.ts'
import { parentPort } from '#native/utility-process/parent-port.ts'
import { resolveMeetAxConfig } from '#shared/speakers/meet-ax-config.ts'
import { isMeetingAxStopMessage, type ArmedHost } from '#shared/speakers/meeting-ax-messages.ts'
import type { MeetingApp } from '#shared/speakers/speaker-identification.ts'
import { messageOf } from '../core/errors/message-of.ts'
import { createMeetingAxPoller } from '../speakers/poller/meeting-ax-poller.ts'
import { restoreArmedHosts } from '../speakers/poller/restore-armed-hosts.ts'

/*
 * Reads one meeting app's window again and again, and tells the main process who is there and who talks. A look can take a second,
 * which the recording must not wait for.
 */

const POLL_INTERVAL_MS = 500

const [modulePath, appName, dumpPath] = process.argv.slice(2)
const native = loadNative()
const armed: ArmedHost[] = []
const poll = createMeetingAxPoller({
  native,
  app: parseMeetingAxApp(appName),
  meetConfig: resolveMeetAxConfig(meetPayload()),
  log: console.log,
  dump: dumpPath ? (line) => appendFileSync(dumpPath, line, { mode: 0o600 }) : undefined,
  post(message) {
    if (message.type === 'armed') armed.push(message)
    parentPort.postMessage(message)
  }
})

parentPort.onMessage((message) => isMeetingAxStopMessage(message) && stop(message.restore))
parentPort.onDisconnect(() => stop([]))
keepPolling()

function keepPolling(): void {
  poll()
  setTimeout(keepPolling, POLL_INTERVAL_MS)
}

/** The main process also knows what the workers before this one have armed. */
function stop(restore: ArmedHost[]): never {
  restoreArmedHosts({ native, hosts: [...restore, ...armed], log: console.log })
  process.exit(0)
}

function loadNative(): MeetingAxModule | undefined {
  try {
    if (!modulePath) throw new Error('Missing native module path (argv[2])')
    const module = loadMeetingAx(modulePath)
    return module.isSupported() ? module : undefined
  } catch (error) {
    console.error('[meeting-ax] native module unavailable:', messageOf(error, String(error)))
    return undefined
  }
}

function parseMeetingAxApp(name: string | undefined): MeetingApp | undefined {
  return name === 'zoom' || name === 'teams' || name === 'meet' ? name : undefined
}

function meetPayload(): unknown {
  try {
    return JSON.parse(process.env.KIROA_MEET_AX_CONFIG ?? 'null')
  } catch {
    return 'unparseable'
  }
}
