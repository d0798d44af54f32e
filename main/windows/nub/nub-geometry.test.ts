/*
 * Checks edge choice and side window placement on a display whose work area does not start at
 * zero.
 */
import { expect, it } from 'vitest'
import { recordingNubEdgeForBounds, recordingNubTranscriptBounds, zoneBounds } from './nub-geometry.ts'

/** A second display, below a panel. */
const area = { x: 2000, y: 25, width: 1440, height: 875 }

// The first point is about 1421 from both the right and the left zone and 1612 from the bottom
// one, so right wins the tie.
it.each([
  [2640, -900, 'right'],
  [2300, 25, 'left'],
  [2640, 600, 'bottom']
])('docks what is let go at %d, %d on the %s', (x, y, edge) => {
  expect(recordingNubEdgeForBounds({ x, y, width: 160, height: 180 }, area)).toBe(edge)
})

// In the last case the window must end at 237 + 180 - 40 = 377, which leaves 352 below the area's
// top at 25.
it.each([
  ['left', 875, { x: 2050, y: 215, width: 320, height: 496 }],
  ['right', 400, { x: 3070, y: 25, width: 320, height: 400 }],
  ['bottom', 400, { x: 2560, y: 25, width: 320, height: 352 }]
] as const)('keeps a window beside the nub on the %s clear of the widget, in a work area %d high', (edge, height, bounds) => {
  const place = { ...area, height }
  expect(recordingNubTranscriptBounds({ nub: zoneBounds(edge, place, 160, 180), area: place, edge, preferredHeight: 496 })).toEqual(bounds)
})
