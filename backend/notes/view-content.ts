import { noteContentFromMarkdown, readNoteContent, type NoteContent } from '#packages/editor/schema/index.ts'
import type { Records } from '../storage/records.ts'
import { reviseView, storedUpdates, ViewDocument } from './view-document.ts'
import type { SourceOf } from './write-around.ts'

const openDocuments = new WeakMap<Records, Map<string, ViewDocument>>()

function documentsOf(records: Records): Map<string, ViewDocument> {
  const documents = openDocuments.get(records) ?? new Map<string, ViewDocument>()
  openDocuments.set(records, documents)
  return documents
}

/** The one document of a view, which its room and the backend share. */
export function openViewDocument(records: Records, viewId: string): ViewDocument {
  const document = documentsOf(records).get(viewId) ?? new ViewDocument(records, viewId)
  documentsOf(records).set(viewId, document)
  return document
}

/** The text of a view as Markdown, with the very last key that reached its room. */
export function readViewContent(records: Records, viewId: string): string {
  documentsOf(records).get(viewId)?.render()
  return records.of('note_view').get(viewId)?.content ?? ''
}

/** What a view holds, from its document if it has one: what somebody's program has put there can take Markdown's readers minutes. */
export function readViewNote(records: Records, viewId: string): NoteContent {
  if (storedUpdates(records, viewId).length > 0) return readNoteContent(openViewDocument(records, viewId).doc)
  return noteContentFromMarkdown(records.of('note_view').get(viewId)?.content ?? '')
}

/**
 * Writes the text of a view anew, as a new revision: in its `content`, in its document and on every screen that shows it. What people have
 * written there stays. Its references count from 1 then. Answers with the number that each had before.
 */
export function writeViewContent(records: Records, viewId: string, markdown: string, sourceOf?: SourceOf): number[] {
  const isEmpty = storedUpdates(records, viewId).length === 0 && !records.of('note_view').get(viewId)?.content
  if (!isEmpty) return openViewDocument(records, viewId).write(markdown, sourceOf)
  // Whoever opens the view first makes the document from its content.
  reviseView(records, viewId, markdown)
  return Array.from(markdown.matchAll(/\[(\d+)\]/g), ([, number]) => Number(number))
}

/** Deletes a view with its document. */
export function deleteView(records: Records, viewId: string): void {
  documentsOf(records).delete(viewId)
  for (const table of ['note_update', 'note_past'] as const) {
    for (const { id } of storedUpdates(records, viewId, table)) records.of(table).delete(id)
  }
  records.of('note_view').delete(viewId)
}

/** Brings the `content` of every view up to date. */
export function renderAllViews(records: Records): void {
  for (const document of documentsOf(records).values()) document.render()
}
