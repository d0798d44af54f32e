/*
 * Builds MP4 files box by box in memory and checks what `readMediaHeader` gets out of them. The
 * helpers nest: `number` makes the big-endian fields, `box` puts size and type before its content,
 * and the table joins boxes into whole files. A file that starts with a sound `ftyp` box stays
 * recognised even when no duration can be read from it.
 */
import { expect, it } from 'vitest'
import { readMediaHeader } from './media-header.ts'

const number = (value: number, bytes = 4) => Buffer.from(value.toString(16).padStart(bytes * 2, '0'), 'hex')
const joined = (...pieces: (Buffer | string)[]) => Buffer.concat(pieces.map((piece) => Buffer.from(piece)))
const box = (type: string, ...content: Buffer[]) => joined(number(8 + joined(...content).length), type, ...content)
const mvhd = (timescale: number, duration: number) => box('mvhd', Buffer.alloc(12), number(timescale), number(duration))
/**
 * The leading 1 selects the long layout, which puts the timescale at byte 20 and the 64-bit
 * duration at byte 24. 5,000,000,000 / 1,000,000 is 5,000 seconds, or 5,000,000 ms.
 */
const longMvhd = box('mvhd', Buffer.of(1), Buffer.alloc(19), number(1_000_000), number(5_000_000_000, 8))
const ftyp = box('ftyp', Buffer.from('isom'))
const moov = box('moov', mvhd(600, 900))

it.each<[string, Buffer, number | undefined]>([
  ['the movie header first', joined(ftyp, moov), 1500],
  ['a duration to round', joined(ftyp, box('free'), box('moov', mvhd(600, 1001))), 1668],
  ['64-bit sizes and times', joined(ftyp, number(1), 'free', number(16, 8), box('moov', longMvhd)), 5_000_000],
  ['a movie box that runs to the end', joined(ftyp, number(0), 'moov', mvhd(600, 900)), 1500],
  ['the media data first', joined(ftyp, box('mdat'), moov), undefined],
  ['another box first in the movie', joined(ftyp, box('moov', box('trak'), mvhd(600, 900))), undefined],
  ['more than a day', joined(ftyp, box('moov', mvhd(1, 86_401))), undefined],
  ['no timescale', joined(ftyp, box('moov', mvhd(0, 900))), undefined],
  ['a movie header cut off', joined(ftyp, moov).subarray(0, -1), undefined],
  ['a movie beyond the prefix', joined(ftyp, number(70_000), 'free', moov), undefined]
])('recognises an MP4 with %s', (_, prefix, durationMs) => {
  expect(readMediaHeader('mp4', prefix)).toEqual({ isRecognized: true, durationMs })
})

it('recognises nothing but the declared format', () => {
  const webm = Buffer.from('1a45dfa39f428681', 'hex')
  expect(readMediaHeader('webm', webm)).toEqual({ isRecognized: true })
  for (const prefix of [Buffer.alloc(0), webm.subarray(0, 3), ftyp]) expect(readMediaHeader('webm', prefix).isRecognized).toBe(false)
  // A size of 4 is less than the box's own 8-byte header, and a size of 1 promises a 64-bit size
  // that is cut off here.
  for (const prefix of [Buffer.alloc(0), webm, moov, joined(number(4), 'ftyp'), joined(number(1), 'ftyp')])
    expect(readMediaHeader('mp4', prefix).isRecognized).toBe(false)
})
