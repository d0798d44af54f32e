import type { Rectangle } from './geometry.ts'

export interface Display {
  id: string
  isPrimary: boolean
  bounds: Rectangle
  /** What panels and docks leave free. */
  workArea: Rectangle
  /** Pixels of the device for one point. */
  scaleFactor: number
}
