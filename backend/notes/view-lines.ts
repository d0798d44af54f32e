import { noteContentToText, type NoteContent } from '#packages/editor/schema/index.ts'
import type { Records } from '../storage/records.ts'
import { readViewNote } from './view-content.ts'

/** Whoever reads or quotes a line takes several times as long for one of twice the length. No sentence has so many signs. */
const MAX_LINE_LENGTH = 5000

/** The words of a view without their markup, a line for each paragraph, item or row of a table. One without end comes in pieces. */
export function readViewLines(records: Records, viewId: string): string[] {
  const { content = [] } = readViewNote(records, viewId)
  return content.flatMap(linesOf).flatMap(piecesOf).filter(Boolean)
}

function linesOf(block: NoteContent): string[] {
  if (block.type === 'table') return (block.content ?? []).map(({ content = [] }) => content.map(textOf).filter(Boolean).join(', '))
  return noteContentToText({ type: 'doc', content: [block] })
    .split('\n')
    .map((line) => line.trim())
}

function piecesOf(line: string): string[] {
  if (line.length <= MAX_LINE_LENGTH) return [line]
  const pieces = line.match(/[^]{1,1000}(?!\S)|[^]{1,1000}/gu) ?? []
  return pieces.map((piece) => piece.trim())
}

function textOf({ content }: NoteContent): string {
  return noteContentToText({ type: 'doc', content }).replaceAll('\n', ' ')
}
