import { readFileSync } from 'node:fs'

/** A small picture, for the tray or a menu. */
export interface Image {
  png: Buffer
  /** Its pixels to a point. */
  scaleFactor?: number
  /** macOS takes only its shape, and draws that in the colour of the text around it. */
  isTemplate?: boolean
}

const FIRST_PICTURE_LENGTH = 14
const FIRST_PICTURE_OFFSET = 18

/** The first picture of an ".ico" file, which has to be stored as a PNG. */
export function readIconFile(path: string): Image {
  const file = readFileSync(path)
  const start = file.readUInt32LE(FIRST_PICTURE_OFFSET)
  return { png: file.subarray(start, start + file.readUInt32LE(FIRST_PICTURE_LENGTH)) }
}
