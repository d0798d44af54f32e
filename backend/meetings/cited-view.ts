import type { QuotedSentence } from '#packages/openapi-client/operations/index.ts'
import { writeViewContent } from '../notes/view-content.ts'
import type { CitationRecord, NoteViewRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { capitalised, contextOf, type Said, type Sentence } from '../language/sentences.ts'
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

/** A sentence as an item of a list, with the question that it answers and the reply to its own. */
export function point(said: Sentence): string {
  const spoken = quotedWith(said).map(({ speaker, text }) => `**${plain(speaker ?? 'The other side')}:** ${plain(capitalised(text))}`)
  return spoken.join(' – ')
}

/** The turns of a transcript that such an item quotes, in full. */
export function placeOf(said: Sentence, transcript: Said[]): (QuotedSentence & { line: number })[] {
  const quoted = quotedWith(said)
  return transcript.flatMap(({ id, speaker, text, startMs }, line) =>
    quoted.some((one) => `${one.id}/`.startsWith(`${id}/`)) ? { speaker, text, start_timestamp: startMs, line } : []
  )
}

function quotedWith(said: Sentence): Said[] {
  return [contextOf(said), said, said.reply].flatMap((one) => one ?? [])
}

/** People's own words as Markdown that shows just those: no emphasis, link, tag or reference comes of them. */
export function plain(text: string): string {
  return text
    .replaceAll(/\s+/g, ' ')
    .replaceAll(/\[(\d+)\]/g, '($1)')
    .replaceAll(/[\\`*_~[\]<>#]/g, '\\$&')
}
