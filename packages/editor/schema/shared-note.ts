import { getSchema, getText, getTextSerializersFromSchema, type JSONContent } from '@tiptap/core'
import { generateUniqueIds } from '@tiptap/extension-unique-id'
import type { Schema } from '@tiptap/pm/model'
import { prosemirrorToYXmlFragment, yXmlFragmentToProsemirrorJSON } from '@tiptap/y-tiptap'
import type { Doc } from 'yjs'
import { keepKnownContent } from './foreign-content.ts'
import { noteSchemaExtensions } from './note-schema.ts'

/** The name under which a shared document holds its note. */
export const NOTE_FRAGMENT = 'default'

/** A note as plain data: `{ type: 'doc', content: [...] }`. */
export type NoteContent = JSONContent

let builtSchema: Schema | undefined
const noteSchema = () => (builtSchema ??= getSchema(noteSchemaExtensions))

/** Replaces the note of a shared document, in one update. Throws when the content is no valid note. */
export function writeNoteContent(ydoc: Doc, content: NoteContent): void {
  const note = noteSchema().nodeFromJSON(generateUniqueIds(content, noteSchemaExtensions))
  note.check()
  prosemirrorToYXmlFragment(note, ydoc.getXmlFragment(NOTE_FRAGMENT))
}

/** The note of a shared document, which stays as it is. Of nodes and marks that the schema lacks, the text is kept. */
export function readNoteContent(ydoc: Doc, schema = noteSchema()): NoteContent {
  return keepKnownContent(yXmlFragmentToProsemirrorJSON(ydoc.getXmlFragment(NOTE_FRAGMENT)), schema)
}

/** The words of a note, a line for each block that has any. */
export function noteContentToText(content: NoteContent): string {
  const schema = noteSchema()
  const text = getText(schema.nodeFromJSON(content), { blockSeparator: '\n', textSerializers: getTextSerializersFromSchema(schema) })
  return text.replace(/\n+/g, '\n').trim()
}
