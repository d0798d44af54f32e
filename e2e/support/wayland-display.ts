import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { sessionBus } from '@jellybrick/dbus-next'
import { afterAll } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startAnnounced } from '../../scripts/virtual-display.mjs'
import { newHome } from './running-app.ts'
import { ScreenCastPortal } from './screen-cast-portal.ts'
import { WaylandPointer } from './wayland-pointer.ts'

// A test file that imports this one runs on a Wayland desktop without a screen: GNOME's window manager, without its panels. Programs
// for X11 show there through XWayland. X11's tools reach only those, and a pointer of their own: the real one is `pointer`.

/** On Wayland, this sound server brings pictures of the desktop, too. */
export const sound = await VirtualSound.start('pipewire')

export const SCREEN = { width: 1440, height: 900 }
const folder = newHome()
const portals = join(folder, 'portals')
mkdirSync(portals)
writeFileSync(join(portals, 'test.portal'), ScreenCastPortal.description)
const startBus = ['--session', '--nofork', '--nopidfile', '--print-address', `--address=unix:path=${join(folder, 'bus')}`]
const busDaemon = startAnnounced('dbus-daemon', startBus, process.env)
const busAddress = await busDaemon.firstLine

const environment = {
  ...sound.environment,
  DBUS_SESSION_BUS_ADDRESS: busAddress,
  XDG_RUNTIME_DIR: folder,
  XDG_SESSION_TYPE: 'wayland',
  XDG_CURRENT_DESKTOP: 'GNOME'
}
const { DISPLAY: _, ...others } = process.env
const desktopEnvironment = { ...others, ...environment, HOME: folder, XDG_DESKTOP_PORTAL_DIR: portals }
// Programs that the bus starts have to know the desktop. And that runs no longer than the program that it was started with.
const firstProgram = [
  'dbus-update-activation-environment --all',
  'echo "$DISPLAY $XAUTHORITY $WAYLAND_DISPLAY"',
  'exec setpriv --pdeathsig TERM sleep infinity'
].join(' && ')
const startDesktop = ['--headless', '--virtual-monitor', `${SCREEN.width}x${SCREEN.height}`, '--', 'sh', '-c', firstProgram]
const desktop = startAnnounced('mutter', startDesktop, desktopEnvironment)
const [DISPLAY, XAUTHORITY, WAYLAND_DISPLAY] = (await desktop.firstLine).split(' ')
Object.assign(process.env, environment, { DISPLAY, XAUTHORITY, WAYLAND_DISPLAY })

const bus = sessionBus({ busAddress })
export const pointer = await WaylandPointer.take(bus, SCREEN)
/** Asks in the desktop's name what a program may film. */
export const portal = await ScreenCastPortal.open(bus)

afterAll(async () => {
  bus.disconnect()
  await desktop.stop()
  await busDaemon.stop()
  await sound.stop()
})
