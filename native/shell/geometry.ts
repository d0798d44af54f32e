export interface Point {
  x: number
  y: number
}

/** The pointer's place. A Wayland desktop tells it for certain only over the app's floating windows: elsewhere this may be an old one. */
export interface Cursor extends Point {
  isLost?: boolean
}

export interface Size {
  width: number
  height: number
}

/** A part of the desktop, in its own points and with its top left corner at `x` and `y`. */
export interface Rectangle extends Point, Size {}

/** With its left and top borders, without the other two. */
export function contains({ x, y, width, height }: Rectangle, point: Point): boolean {
  return point.x >= x && point.x < x + width && point.y >= y && point.y < y + height
}

export function intersection(a: Rectangle, b: Rectangle): Rectangle {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)]
  const [right, bottom] = [Math.min(a.x + a.width, b.x + b.width), Math.min(a.y + a.height, b.y + b.height)]
  return { x, y, width: Math.max(0, right - x), height: Math.max(0, bottom - y) }
}

/** The same place in other units, such as the device's pixels for points, in whole numbers. */
export function scaled({ x, y, width, height }: Rectangle, factor: number): Rectangle {
  return { x: Math.round(x * factor), y: Math.round(y * factor), width: Math.round(width * factor), height: Math.round(height * factor) }
}

/** The same shape, made smaller until it fits. */
export function fitted({ width, height }: Size, limit: Size): Size {
  const factor = Math.min(1, limit.width / width, limit.height / height)
  return { width: Math.max(1, Math.round(width * factor)), height: Math.max(1, Math.round(height * factor)) }
}
