import type { SolidPart } from '../page-runtime/message-codec.ts'
import { scaled } from './geometry.ts'

export type ShapeRow = [x: number, y: number, width: number, height: number]

/** A part with round corners as plain rectangles in the device's pixels: one for its middle, and one for each row of its corners. */
export function shapeRows(part: SolidPart, scale: number): ShapeRow[] {
  const { x, y, width, height } = scaled(part, scale)
  const radius = Math.floor(Math.min(part.radius * scale, width / 2, height / 2))
  const rows: ShapeRow[] = [[x, y + radius, width, height - 2 * radius]]
  for (let row = 0; row < radius; row++) {
    const inset = Math.round(radius - Math.sqrt(radius ** 2 - (radius - row - 0.5) ** 2))
    rows.push([x + inset, y + row, width - 2 * inset, 1], [x + inset, y + height - 1 - row, width - 2 * inset, 1])
  }
  return rows
}
