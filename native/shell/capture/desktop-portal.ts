import { setTimeout as delay } from 'node:timers/promises'
import { sessionBusAddress } from '../session-bus.ts'

const PORTAL = { destination: 'org.freedesktop.portal.Desktop', path: '/org/freedesktop/portal/desktop' }
const SCREEN_CAST = 'org.freedesktop.portal.ScreenCast'
const BITS = { screen: 1, window: 2 }
/** The bus starts the portal when it is first asked. On a busy machine that takes longer than anybody wants to wait for a list. */
const PATIENCE_MS = 4000

/** There, no program sees the screen or the windows of others, unless the desktop's portal has asked the user. */
export function isWayland(): boolean {
  return Boolean(process.env.WAYLAND_DISPLAY)
}

let answer: Promise<number> | undefined

/** Whether the portal can ask its user for that. One that is late is taken to. A missing one is looked for each time. */
export async function hasPortalFor(kind: keyof typeof BITS): Promise<boolean> {
  answer ??= askPortal().catch(() => {
    answer = undefined
    return 0
  })
  const offered = await Promise.race([answer, delay(PATIENCE_MS, BITS[kind], { ref: false })])
  return (offered & BITS[kind]) !== 0
}

async function askPortal(): Promise<number> {
  const busAddress = sessionBusAddress()
  if (!busAddress) throw new Error('There is no session bus.')
  const { Message, sessionBus } = await import('@jellybrick/dbus-next')
  const bus = sessionBus({ busAddress })
  try {
    const body = [SCREEN_CAST, 'AvailableSourceTypes']
    const question = new Message({ ...PORTAL, interface: 'org.freedesktop.DBus.Properties', member: 'Get', signature: 'ss', body })
    // Without a bus at that address no call ever settles; the event is the only sign.
    const failure = new Promise<never>((_, reject) => (bus as NodeJS.EventEmitter).once('error', reject))
    const said = await Promise.race([bus.call(question), failure])
    return (said!.body[0] as { value: number }).value
  } finally {
    bus.disconnect()
  }
}
