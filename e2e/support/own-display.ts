import { afterAll } from 'vitest'
import { startVirtualDisplay } from '../../scripts/virtual-display.mjs'

// Every test file has a display of its own, with its own keyboard and pointer. Nobody wants windows popping up at work either.
const display = await startVirtualDisplay()
Object.assign(process.env, display.environment, { DBUS_SESSION_BUS_ADDRESS: 'disabled:', WAYLAND_DISPLAY: '' })
afterAll(display.stop)
