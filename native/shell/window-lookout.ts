import { parentPort } from '../utility-process/parent-port.ts'
import { X11Display } from './x11-display.ts'

// Catches the window whose class holds the first argument, as it opens out of sight. Its first message says that the window
// may open now, and its second one is the window's number.
const giveUp = (): never => process.exit(1)
const display = await X11Display.connect(giveUp)
const appearance = display.appearance(process.argv[2]!, true)
appearance.catch(giveUp)
await display.settled()
parentPort.postMessage('ready')
const window = await appearance
await display.settled()
parentPort.postMessage(window)
