import { intersection, type Point, type Rectangle } from '#native/shell/geometry.ts'
import { clampDimension } from '../auxiliary/auxiliary-window.ts'

export type NotificationPlacement = 'top-right' | 'top-center'

/** The empty margin around a card, inside its window. */
const PADDING = 12
const WIDTH = 440
const HEIGHT = 100
const CORNER_OFFSET = 16
const TOP_RIGHT_PROMPT_WIDTH = 372
const TOP_RIGHT_PROMPT_HEIGHT = 56
const TOP_RIGHT_PROMPT_CORNER_OFFSET = 12
/** How far the bar with "New note" reaches down the main window. */
const TOP_BAR_BOTTOM = 56
const DEFAULT_MEETING_PROMPT_RELATIVE_LEVEL = 2000
const MAX_MEETING_PROMPT_RELATIVE_LEVEL = 10_000

/** The windows' widths and least heights. */
export const OUTER_SIZES = {
  'top-right': { width: TOP_RIGHT_PROMPT_WIDTH + 2 * PADDING, height: TOP_RIGHT_PROMPT_HEIGHT + 2 * PADDING },
  'top-center': { width: WIDTH + 2 * PADDING, height: HEIGHT + 2 * PADDING }
}

/** Where a window goes that has others of this height above it. */
export function getPosition(placement: NotificationPlacement, area: Rectangle, stackOffset: number): Point {
  const room = area.width - OUTER_SIZES[placement].width
  const top = area.y - PADDING + stackOffset
  return placement === 'top-right'
    ? { x: area.x + room - CORNER_OFFSET + PADDING, y: top + TOP_RIGHT_PROMPT_CORNER_OFFSET }
    : { x: area.x + Math.round(room / 2), y: top + CORNER_OFFSET }
}

/**
 * The part of a work area that is left to prompts. They come just when their user reaches for "New note", so they begin below the main
 * window's top bar where they would cover it.
 */
export function promptArea(area: Rectangle, mainWindow: Rectangle): Rectangle {
  const first = { ...getPosition('top-right', area, 0), ...OUTER_SIZES['top-right'] }
  const covered = intersection(first, { ...mainWindow, height: TOP_BAR_BOTTOM })
  return covered.width > 0 && covered.height > 0 ? { ...area, y: mainWindow.y + TOP_BAR_BOTTOM } : area
}

/** How far over other programs' prompts a meeting prompt lies. */
export function meetingPromptRelativeLevel(): number {
  const level = Number(process.env.KIROA_MEETING_PROMPT_LEVEL || NaN)
  return Number.isFinite(level)
    ? clampDimension(Math.trunc(level), 1, MAX_MEETING_PROMPT_RELATIVE_LEVEL)
    : DEFAULT_MEETING_PROMPT_RELATIVE_LEVEL
}
