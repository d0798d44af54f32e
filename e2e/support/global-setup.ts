import { build } from '../../scripts/build.mjs'
import { startVirtualDisplay } from '../../scripts/virtual-display.mjs'

/** Builds the app and gives the tests a display of their own, also where there is one: nobody wants windows popping up at work. */
export default async function setUp(): Promise<() => Promise<void>> {
  await build()
  const display = await startVirtualDisplay()
  Object.assign(process.env, display.environment, { DBUS_SESSION_BUS_ADDRESS: 'disabled:' })
  return display.stop
}
