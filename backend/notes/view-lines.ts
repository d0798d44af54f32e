import { noteContentToText, type NoteContent } from '#packages/editor/schema/index.ts'
import type { Records } from '../storage/records.ts'
import { readViewNote } from './view-content.ts'

/** What is longer is cut between its words: Markdown's readers take several times as long for a line of twice the length. */
const PIECES = /\S[^]{0,19999}(?!\S)|\S[^]{0,19999}/gu

/** The words of a view without their markup, a line for each paragraph, item or row of a table. One without end comes in pieces. */
export function readViewLines(records: Records, viewId: string): string[] {
  const { content = [] } = readViewNote(records, viewId)
  return content.flatMap(linesOf).flatMap((line) => line.match(PIECES) ?? [])
}

function linesOf(block: NoteContent): string[] {
  if (block.type === 'table') return (block.content ?? []).map(({ content = [] }) => content.map(textOf).filter(Boolean).join(', '))
  return noteContentToText({ type: 'doc', content: [block] })
    .split('\n')
    .map((line) => line.trim())
}

function textOf({ content }: NoteContent): string {
  return noteContentToText({ type: 'doc', content }).replaceAll('\n', ' ')
}
