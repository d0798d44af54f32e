import { intersection, type Rectangle, type Size } from './geometry.ts'

/**
 * What panels leave free of one monitor. Each panel names twelve numbers: how far it reaches in from the left, right, top and
 * bottom of the whole screen, then from where to where along each of these sides.
 */
export function workAreaOf(monitor: Rectangle, screen: Size, struts: readonly (readonly number[])[]): Rectangle {
  const reach = (side: number, start: number, length: number): number => {
    const alongside = struts.filter((strut) => strut[4 + 2 * side]! < start + length && strut[5 + 2 * side]! >= start)
    return Math.max(0, ...alongside.map((strut) => strut[side]!))
  }
  const { x, y, width, height } = monitor
  const [left, right] = [Math.max(x, reach(0, y, height)), Math.min(x + width, screen.width - reach(1, y, height))]
  const [top, bottom] = [Math.max(y, reach(2, x, width)), Math.min(y + height, screen.height - reach(3, x, width))]
  // A panel on the inner side of the next monitor reaches across all of this one.
  return right > left && bottom > top ? { x: left, y: top, width: right - left, height: bottom - top } : monitor
}

/** The one of these areas that lies on the monitor. Each is four numbers: its place and its size. */
export function freePartOf(monitor: Rectangle, areas: readonly number[]): Rectangle {
  for (let at = 0; at < areas.length; at += 4) {
    const [x = 0, y = 0, width = 0, height = 0] = areas.slice(at)
    const part = intersection(monitor, { x, y, width, height })
    if (part.width > 0 && part.height > 0) return part
  }
  return monitor
}
