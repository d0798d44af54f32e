import type { Transition } from 'motion/react'

const DOCK_BASE_SPEED = 2

/** For sizes and offsets. */
export const dockSpring: Transition = { type: 'spring', stiffness: 420 * DOCK_BASE_SPEED ** 2, damping: 38 * DOCK_BASE_SPEED, mass: 0.9 }

export const dockFade: Transition = { duration: 0.14 / DOCK_BASE_SPEED, ease: [0.22, 1, 0.36, 1] }

/** The panel's content is there at once, and lingers while the panel shrinks. */
export function dockPanelFade(direction: 'in' | 'out'): Transition {
  return direction === 'in' ? dockFade : { duration: 0.3 / DOCK_BASE_SPEED, ease: [0.4, 0, 1, 1] }
}
