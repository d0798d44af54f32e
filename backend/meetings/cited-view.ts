import type { QuotedSentence } from '#packages/openapi-client/operations/index.ts'
import { readViewContent, writeViewContent } from '../notes/view-content.ts'
import type { CitationRecord, NoteViewRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { capitalised, contextOf, type Said, type Sentence } from '../language/sentences.ts'
import { addNoteView } from './new-meeting.ts'

/** What stands behind a reference. Its number is its place in the list, from 1. */
export type Source = Pick<CitationRecord, 'source_id' | 'metadata' | 'quoted_ids'>

/**
 * Writes one of a note's documents anew, with the sources behind its references. What people have written there stays, and keeps its own.
 * Answers with the text as it is now.
 */
export function writeCitedView(
  records: Records,
  fields: Partial<NoteViewRecord> & { note_id: string; view_name: string },
  markdown: string,
  sources: Source[]
): string {
  const known = records.of('note_view').find(({ note_id, view_name }) => note_id === fields.note_id && view_name === fields.view_name)
  const view = known ?? addNoteView(records, fields)
  const citations = records.of('citation')
  const former = citations.all().filter(({ for_object_id }) => for_object_id === view.id)
  const byNumber = new Map<number, Source>(former.map((citation) => [citation.metadata!.citation_number!, citation]))
  // Until all are counted anew, those of the new text come behind the former.
  const formerCount = Math.max(0, ...byNumber.keys())
  for (const [index, source] of sources.entries()) byNumber.set(formerCount + index + 1, source)
  const text = markdown.replaceAll(/\[(\d+)\]/g, (_, number) => `[${formerCount + Number(number)}]`)
  const numbers = writeViewContent(records, view.id, text, (number) => byNumber.get(number)?.quoted_ids)

  for (const { id } of former) citations.delete(id)
  for (const [index, number] of numbers.entries()) {
    const source = byNumber.get(number)
    // A reference that somebody has pasted from elsewhere may have none.
    if (!source) continue
    const metadata = { ...source.metadata, citation_number: index + 1 }
    citations.put({ ...source, id: crypto.randomUUID(), for_object_id: view.id, metadata })
  }
  return readViewContent(records, view.id)
}

/** A list under a heading; nothing when the list is empty. */
export function section(heading: string, items: string[]): string[] {
  return items.length > 0 ? [`## ${heading}`, items.map((item) => `- ${item}`).join('\n')] : []
}

/** Nobody says a sentence of so many signs. Of one that a program has sent, the transcript has the rest. */
const MAX_QUOTE_LENGTH = 20_000

/** A sentence as an item of a list, with the question that it answers and the reply to its own. */
export function point(said: Sentence): string {
  const quote = (text: string) => plain(text.slice(0, MAX_QUOTE_LENGTH))
  const spoken = quotedWith(said).map(({ speaker, text }) => `**${quote(speaker ?? 'The other side')}:** ${quote(capitalised(text))}`)
  return spoken.join(' – ')
}

/** Which sentences such an item quotes. */
export function quotedIdsOf(said: Sentence): string {
  return quotedWith(said)
    .map(({ id }) => id)
    .join(' ')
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

/** People's own words as Markdown that shows just those: no list, emphasis, link, tag or reference comes of them. */
export function plain(text: string): string {
  return text
    .replaceAll(/\s+/g, ' ')
    .replaceAll(/\[(\d+)\]/g, '($1)')
    .replaceAll(/[\\`*_~[\]<>#]/g, '\\$&')
    .replace(/^(\d*)([-+.)])(?!\w)/, '$1\\$2')
}
