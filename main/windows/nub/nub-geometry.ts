import { contains, type Point, type Rectangle } from '#native/shell/geometry.ts'
import { RECORDING_NUB_HOST_HEIGHT, RECORDING_NUB_HOST_WIDTH, type NubEdge } from '#shared/windows/recording-nub.ts'
import { clampDimension } from '../auxiliary/auxiliary-window.ts'

const RECORDING_NUB_EDGE_INSET = 8
const SIDE_WINDOW_WIDTH = 320
/** The outer part of the nub's window, in which the widget stands. */
const WIDGET_STRIP = 40
const SIDE_WINDOW_OFFSET = 42
const CORRIDOR_REACH = 32

/** Among zones that are equally near, the first wins. */
const EDGES: NubEdge[] = ['right', 'left', 'bottom']

/** Where a docked nub rests: in the middle of a side, or of the bottom. */
export function zoneBounds(edge: NubEdge, area: Rectangle, width: number, height: number): Rectangle {
  if (edge === 'bottom')
    return { x: area.x + Math.round((area.width - width) / 2), y: area.y + area.height - height - RECORDING_NUB_EDGE_INSET, width, height }
  const x = edge === 'left' ? area.x + RECORDING_NUB_EDGE_INSET : area.x + area.width - width - RECORDING_NUB_EDGE_INSET
  return { x, y: area.y + Math.round((area.height - height) / 2), width, height }
}

export function recordingNubEdgeForBounds(bounds: Rectangle, workArea: Rectangle): NubEdge {
  const distance = (edge: NubEdge): number => {
    const zone = zoneBounds(edge, workArea, bounds.width, bounds.height)
    return Math.hypot(zone.x - bounds.x, zone.y - bounds.y)
  }
  return EDGES.reduce((nearest, edge) => (distance(edge) < distance(nearest) ? edge : nearest))
}

export function snapRecordingNubBounds(bounds: Rectangle, workArea: Rectangle): Rectangle {
  return zoneBounds(recordingNubEdgeForBounds(bounds, workArea), workArea, bounds.width, bounds.height)
}

export function defaultRecordingNubBounds(workArea: Rectangle): Rectangle {
  return zoneBounds('right', workArea, RECORDING_NUB_HOST_WIDTH, RECORDING_NUB_HOST_HEIGHT)
}

/** A stored rectangle of another size, brought to the nub's about its centre. */
export function normalizeRecordingNubBounds({ x, y, width, height }: Rectangle): Rectangle {
  return {
    x: x - Math.round((RECORDING_NUB_HOST_WIDTH - width) / 2),
    y: y - Math.round((RECORDING_NUB_HOST_HEIGHT - height) / 2),
    width: RECORDING_NUB_HOST_WIDTH,
    height: RECORDING_NUB_HOST_HEIGHT
  }
}

/** Where a window goes that stands beside the widget, or above it at the bottom edge. */
export function recordingNubTranscriptBounds(place: {
  nub: Rectangle
  area: Rectangle
  edge: NubEdge
  preferredHeight: number
}): Rectangle {
  const { nub, area, edge, preferredHeight } = place
  const width = Math.min(SIDE_WINDOW_WIDTH, area.width)
  const bottomLimit = nub.y + nub.height - WIDGET_STRIP
  const height = Math.max(1, Math.min(preferredHeight, area.height, edge === 'bottom' ? bottomLimit - area.y : Infinity))
  const x = { left: SIDE_WINDOW_OFFSET, right: nub.width - SIDE_WINDOW_OFFSET - width, bottom: (nub.width - width) / 2 }[edge] + nub.x
  const y = edge === 'bottom' ? bottomLimit - height : nub.y + Math.round((nub.height - height) / 2)
  return {
    x: clampDimension(x, area.x, area.x + area.width - width),
    y: clampDimension(y, area.y, area.y + area.height - height),
    width,
    height
  }
}

/** Whether the pointer is over the transcript's window, or on its way there from the widget. */
export function cursorInTranscriptPreview(place: { cursor: Point; nub: Rectangle; preview: Rectangle; edge: NubEdge }): boolean {
  const { cursor, nub, preview, edge } = place
  const within = (left: number, right: number, top: number, bottom: number): boolean =>
    cursor.x >= left && cursor.x <= right && cursor.y >= top && cursor.y <= bottom
  const [previewRight, previewBottom, nubBottom] = [preview.x + preview.width, preview.y + preview.height, nub.y + nub.height]
  if (within(preview.x, previewRight, preview.y, previewBottom)) return true
  if (edge === 'bottom') {
    const left = Math.max(nub.x, preview.x)
    return within(left, left + Math.min(nub.width, preview.width), previewBottom, nubBottom - CORRIDOR_REACH)
  }
  const [top, bottom] = [Math.max(nub.y + nub.height / 2 - CORRIDOR_REACH, preview.y), Math.min(nubBottom, previewBottom)]
  return edge === 'right'
    ? within(previewRight, nub.x + nub.width - WIDGET_STRIP, top, bottom)
    : within(nub.x + WIDGET_STRIP, preview.x, top, bottom)
}

/** The rectangles count from the window's top left corner. */
export function isCursorInRecordingNubRects(cursor: Point, windowBounds: Rectangle, rects: readonly Rectangle[]): boolean {
  return rects.some((rect) => contains(rect, { x: cursor.x - windowBounds.x, y: cursor.y - windowBounds.y }))
}

export function boundsMatch(a: Point, b: Point): boolean {
  return a.x === b.x && a.y === b.y
}
