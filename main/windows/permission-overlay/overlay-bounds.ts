/*
 * Works out where the permission panel lies over the System Settings window, and how wide it is.
 */
import type { Rectangle } from '#native/shell/geometry.ts'
import { clampDimension } from '../auxiliary/auxiliary-window.ts'

export const OVERLAY_WIDTH = 530
export const OVERLAY_HEIGHT = 86
const MIN_WIDTH = 360
const SETTINGS_INSET = 14

/** Centred over the bottom of the System Settings window. */
export function calculateSystemAudioOverlayBounds(settings: Rectangle): Rectangle {
  // Settings 500 wide and 600 high at 0,0 give a width of 500 - 28 = 472, x = 14 and y = 600 - 86
  // - 14 = 500.
  const width = Math.floor(clampDimension(settings.width - 2 * SETTINGS_INSET, MIN_WIDTH, OVERLAY_WIDTH))
  return {
    x: Math.round(settings.x + (settings.width - width) / 2),
    y: Math.round(settings.y + settings.height - OVERLAY_HEIGHT - SETTINGS_INSET),
    width,
    height: OVERLAY_HEIGHT
  }
}
