/*
 * Plays the desktop's side of the tray protocols over D-Bus, so that a test can read and click an
 * app's tray menu without a desktop. The app has to be started with the returned environment, and
 * finds a panel once appear has claimed the watcher's name. Its registration then tells where the
 * later calls go.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { Message, sessionBus, Variant } from '@jellybrick/dbus-next'
import { eventually, newHome } from './running-app.ts'

const MENU = { path: '/MenuBar', interface: 'com.canonical.dbusmenu' }
const ITEM = { path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }

type Layout = [id: number, properties: Record<string, Variant>, children: Variant<Layout>[]]

/** A session bus of its own, and a desktop's panel on it, which takes icons once it has appeared. */
export async function startTrayPanel() {
  const address = `unix:path=${join(newHome(), 'bus')}`
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address', `--address=${address}`])
  // The daemon prints its address once it listens; connecting sooner could fail.
  await once(daemon.stdout, 'data')
  const bus = sessionBus({ busAddress: address })
  let item: string | undefined
  bus.addMethodHandler((message) => {
    if (message.member !== 'RegisterStatusNotifierItem') return false
    item = message.body[0] as string
    // The app's call stays open until it gets this reply.
    bus.send(Message.newMethodReturn(message))
    return true
  })

  // Waits for an icon's registration first, so a test may call before the app has registered one.
  const call = async (target: typeof ITEM, member: string, signature: string, ...body: unknown[]) =>
    (await bus.call(new Message({ ...target, destination: await eventually(() => item), member, signature, body })))!.body
  const entries = async () => {
    // Asks for the root entry 0 at unlimited depth (-1) with all properties, but keeps just the
    // root's direct children. An entry without a label, such as a separator, reads as '-'.
    const [, [, , children]] = (await call(MENU, 'GetLayout', 'iias', 0, -1, [])) as [number, Layout]
    return children.map(({ value: [id, { label, enabled }] }) => ({
      id,
      label: (label?.value ?? '-') as string,
      isEnabled: enabled?.value
    }))
  }

  return {
    environment: { DBUS_SESSION_BUS_ADDRESS: address },
    appear: () => bus.requestName('org.kde.StatusNotifierWatcher'),
    labels: async () => (await entries()).map(({ label }) => label),
    async property(name: string): Promise<unknown> {
      const [answer] = await call({ ...ITEM, interface: 'org.freedesktop.DBus.Properties' }, 'Get', 'ss', ITEM.interface, name)
      return (answer as Variant).value
    },
    clickIcon: () => call(ITEM, 'Activate', 'ii', 0, 0),
    /** Waits for an enabled entry that begins so. */
    async choose(start: string): Promise<void> {
      const { id } = await eventually(async () => (await entries()).find(({ label, isEnabled }) => isEnabled && label.startsWith(start)))
      await call(MENU, 'Event', 'isvu', id, 'clicked', new Variant('s', ''), 0)
    },
    close(): void {
      // Leaves the bus before its daemon ends, so the connection is not cut from the other side.
      bus.disconnect()
      daemon.kill()
    }
  }
}
