import { setTimeout as delay } from 'node:timers/promises'
import { sessionBusAddress } from '../session-bus.ts'
import type { SourceKind } from './capture-sources.ts'

const PORTAL = { destination: 'org.freedesktop.portal.Desktop', path: '/org/freedesktop/portal/desktop' }
const SCREEN_CAST = 'org.freedesktop.portal.ScreenCast'
const KINDS: readonly [bit: number, kind: SourceKind][] = [
  [1, 'screen'],
  [2, 'window']
]
const NOTHING = 0
const EVERYTHING = 3
/** The bus starts the portal when it is first asked. On a busy machine that takes longer than anybody wants to wait for a list. */
const PATIENCE_MS = 4000

/** There, no program sees the screen or the windows of others, unless the desktop's portal has asked the user. */
export function isWayland(): boolean {
  return Boolean(process.env.WAYLAND_DISPLAY)
}

let answer: Promise<number> | undefined

/** What the portal lets its user share. One that is late is taken to have all; a missing one is looked for each time. */
export async function sharedKinds(): Promise<readonly SourceKind[]> {
  answer ??= askPortal().catch(() => {
    answer = undefined
    return NOTHING
  })
  const bits = await Promise.race([answer, delay(PATIENCE_MS, EVERYTHING, { ref: false })])
  return KINDS.filter(([bit]) => bits & bit).map(([, kind]) => kind)
}

async function askPortal(): Promise<number> {
  const busAddress = sessionBusAddress()
  if (!busAddress) return NOTHING
  const { Message, sessionBus } = await import('@jellybrick/dbus-next')
  const bus = sessionBus({ busAddress })
  try {
    const body = [SCREEN_CAST, 'AvailableSourceTypes']
    const question = new Message({ ...PORTAL, interface: 'org.freedesktop.DBus.Properties', member: 'Get', signature: 'ss', body })
    // Without a bus at that address no call ever settles; the event is the only sign.
    const failure = new Promise<never>((_, reject) => (bus as NodeJS.EventEmitter).once('error', reject))
    const answer = await Promise.race([bus.call(question), failure])
    return (answer?.body[0] as { value: number }).value
  } finally {
    bus.disconnect()
  }
}
