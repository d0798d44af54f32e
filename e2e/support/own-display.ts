import { afterAll } from 'vitest'
import { startVirtualDisplay } from '../../scripts/virtual-display.mjs'

// Every test file has a display of its own, with its own keyboard and pointer. Nobody wants windows popping up at work either.
const display = await startVirtualDisplay()
Object.assign(process.env, display.environment, { DBUS_SESSION_BUS_ADDRESS: 'disabled:' })
// It is no part of a Wayland desktop on which somebody runs the tests.
delete process.env.WAYLAND_DISPLAY
afterAll(display.stop)
