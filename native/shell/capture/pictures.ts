import { PNG } from 'pngjs'
import type { Size } from '../geometry.ts'

const ICON_SIDE = 32
const RGB = 2
const QUICKLY = { filterType: 1, deflateLevel: 3, deflateStrategy: 0 }

/** Pixels as the X server has them: blue, green, red and a fourth byte. */
interface Picture extends Size {
  pixels: Buffer
}

export function opaquePng(pixels: Buffer, { width, height }: Size): Buffer {
  const png = new PNG({ width, height })
  for (let at = 0; at < png.data.length; at += 4) png.data.writeUInt32BE(((pixels.readUInt32LE(at) << 8) | 0xff) >>> 0, at)
  return PNG.sync.write(png, { ...QUICKLY, colorType: RGB })
}

/** Of the icons that a window offers, one after the other with their sizes, the one that fits best. */
export function iconPng(icons: Buffer): Buffer | undefined {
  const offered: Picture[] = []
  for (let at = 0; at + 8 <= icons.length;) {
    const [width, height] = [icons.readUInt32LE(at), icons.readUInt32LE(at + 4)]
    const end = at + 8 + width * height * 4
    if (width * height === 0 || end > icons.length) break
    offered.push({ width, height, pixels: icons.subarray(at + 8, end) })
    at = end
  }
  offered.sort((a, b) => a.width - b.width)
  const best = offered.find(({ width }) => width >= ICON_SIDE) ?? offered.at(-1)
  if (!best) return undefined
  const png = new PNG({ width: ICON_SIDE, height: ICON_SIDE })
  for (let index = 0; index < ICON_SIDE ** 2; index++)
    png.data.set(meanOf(best, index % ICON_SIDE, Math.floor(index / ICON_SIDE)), index * 4)
  return PNG.sync.write(png, QUICKLY)
}

/** Red, green, blue and opacity of what one pixel of the icon stands for. What is transparent adds no colour. */
function meanOf({ width, height, pixels }: Picture, column: number, row: number): number[] {
  let [red, green, blue, opacity, count] = [0, 0, 0, 0, 0]
  for (let y = Math.floor((row * height) / ICON_SIDE); y < ((row + 1) * height) / ICON_SIDE; y++) {
    for (let x = Math.floor((column * width) / ICON_SIDE); x < ((column + 1) * width) / ICON_SIDE; x++, count++) {
      const at = (y * width + x) * 4
      const alpha = pixels[at + 3]!
      blue += pixels[at]! * alpha
      green += pixels[at + 1]! * alpha
      red += pixels[at + 2]! * alpha
      opacity += alpha
    }
  }
  return [red / opacity, green / opacity, blue / opacity, opacity / count]
}
