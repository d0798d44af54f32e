/*
 * Checks when `promptArea` moves prompts below the main window's top bar, and how far.
 */
import { expect, it } from 'vitest'
import { promptArea } from './notification-placement.ts'

/**
 * On this screen the first prompt spans x 1040 to 1436 and y 0 to 80. A bar from y 20 to 76
 * overlaps it, so the area begins at 76; a window that ends at x 1000 or starts at y 80 merely
 * comes near, and the area stays whole.
 */
const SCREEN = { x: 0, y: 0, width: 1440, height: 900 }

it.each([
  ['fills the screen', { x: 0, y: 20, width: 1440, height: 880 }, 76],
  ['stands at the right, further down', { x: 240, y: 70, width: 1200, height: 800 }, 126],
  ['stands at the left', { x: 0, y: 20, width: 1000, height: 800 }, 0],
  ['stands below', { x: 240, y: 80, width: 1200, height: 800 }, 0]
])('a prompt leaves the top bar of a main window free that %s', (_, mainWindow, top) => {
  expect(promptArea(SCREEN, mainWindow)).toEqual({ ...SCREEN, y: top })
})
