export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

/** A part of the desktop, in its own points and with its top left corner at `x` and `y`. */
export interface Rectangle extends Point, Size {}
