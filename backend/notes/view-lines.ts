import { noteContentToText, type NoteContent } from '#packages/editor/schema/index.ts'
import type { Records } from '../storage/records.ts'
import { readViewNote } from './view-content.ts'

/** The words of a view without their markup, a line for each paragraph, item or row of a table. */
export function readViewLines(records: Records, viewId: string): string[] {
  const { content = [] } = readViewNote(records, viewId)
  return content.flatMap(linesOf).filter(Boolean)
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
