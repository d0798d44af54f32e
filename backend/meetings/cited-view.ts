import type { QuotedSentence } from '#packages/openapi-client/operations/index.ts'
import { writeViewContent } from '../notes/view-content.ts'
import type { CitationRecord, NoteViewRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { capitalised, type Said } from '../language/sentences.ts'
import type { KeyPoint } from '../summary/key-points.ts'
import { addNoteView } from './new-meeting.ts'

/** What stands behind a reference. Its number is its place in the list, from 1. */
export type Source = Pick<CitationRecord, 'source_id' | 'metadata'>

/** Writes one of a note's documents anew, with the sources behind its references. */
export function writeCitedView(
  records: Records,
  fields: Partial<NoteViewRecord> & { note_id: string; view_name: string },
  markdown: string,
  sources: Source[]
): void {
  const known = records.of('note_view').find(({ note_id, view_name }) => note_id === fields.note_id && view_name === fields.view_name)
  const view = known ?? addNoteView(records, fields)
  const citations = records.of('citation')
  for (const { id, for_object_id } of citations.all()) if (for_object_id === view.id) citations.delete(id)
  for (const [index, { source_id, metadata }] of sources.entries()) {
    citations.put({ id: crypto.randomUUID(), for_object_id: view.id, source_id, metadata: { ...metadata, citation_number: index + 1 } })
  }
  writeViewContent(records, view.id, markdown)
}

/** A list under a heading; nothing when the list is empty. */
export function section(heading: string, items: string[]): string[] {
  return items.length > 0 ? [`## ${heading}`, items.map((item) => `- ${item}`).join('\n')] : []
}

/** Something that was said, as an item of a list. */
export function point({ speaker, about, ...said }: Pick<KeyPoint, 'speaker' | 'text' | 'about'>): string {
  const text = capitalised(said.text)
  if (about) return `**${about}:** ${plain(speaker ? `${text} (${speaker})` : text)}`
  return speaker ? `**${plain(speaker)}:** ${plain(text)}` : plain(text)
}

/** The place in a transcript where something was said: that turn in full, after the one that led to it. */
export function placeOf(said: Said, transcript: Said[]): (QuotedSentence & { line: number })[] {
  const place = transcript.findIndex(({ startMs, text }) => startMs === said.startMs && text.includes(said.text))
  const first = Math.max(0, place - 1)
  return transcript
    .slice(first, place + 1)
    .map(({ speaker, text, startMs }, index) => ({ speaker, text, start_timestamp: startMs, line: first + index }))
}

/** People's own words as Markdown that shows just those: no emphasis, link, tag or reference comes of them. */
export function plain(text: string): string {
  return text
    .replaceAll(/\s+/g, ' ')
    .replaceAll(/\[(\d+)\]/g, '($1)')
    .replaceAll(/[\\`*_~[\]<>#]/g, '\\$&')
}
