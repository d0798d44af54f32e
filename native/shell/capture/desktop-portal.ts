import { setTimeout as delay } from 'node:timers/promises'
import { sessionBusAddress } from '../session-bus.ts'

const PORTAL = 'org.freedesktop.portal.Desktop'
const PORTAL_PATH = '/org/freedesktop/portal/desktop'
const SCREEN_CAST = 'org.freedesktop.portal.ScreenCast'
const BITS = { screen: 1, window: 2 }
/** The bus starts the portal when it is first asked. On a busy machine that takes longer than anybody wants to wait for a list. */
const PATIENCE_MS = 4000
const LOOK_EVERY_MS = 1000
/** How long after the last question of the portal a picture of what is shared may take. */
const PICTURE_MS = 10_000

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

/** Settles when the portal has asked its user nothing for so long that a shared picture would be there. */
export async function pictureIsDue(): Promise<void> {
  for (let waitedMs = 0; waitedMs < PICTURE_MS; waitedMs += LOOK_EVERY_MS) {
    await delay(LOOK_EVERY_MS)
    if (await isPortalAsking().catch(() => false)) waitedMs = 0
  }
}

/** It has an object for each question that is open. */
async function isPortalAsking(): Promise<boolean> {
  const description = await callPortal(`${PORTAL_PATH}/request`, 'org.freedesktop.DBus.Introspectable', 'Introspect')
  return (description as string).includes('<node name=')
}

async function askPortal(): Promise<number> {
  const types = await callPortal(PORTAL_PATH, 'org.freedesktop.DBus.Properties', 'Get', SCREEN_CAST, 'AvailableSourceTypes')
  return (types as { value: number }).value
}

async function callPortal(path: string, ofInterface: string, member: string, ...texts: string[]): Promise<unknown> {
  const busAddress = sessionBusAddress()
  if (!busAddress) throw new Error('There is no session bus.')
  const { Message, sessionBus } = await import('@jellybrick/dbus-next')
  const bus = sessionBus({ busAddress })
  try {
    const call = { destination: PORTAL, path, interface: ofInterface, member, signature: 's'.repeat(texts.length), body: texts }
    // Without a bus at that address no call ever settles; the event is the only sign.
    const failure = new Promise<never>((_, reject) => (bus as NodeJS.EventEmitter).once('error', reject))
    return (await Promise.race([bus.call(new Message(call)), failure]))!.body[0]
  } finally {
    bus.disconnect()
  }
}
