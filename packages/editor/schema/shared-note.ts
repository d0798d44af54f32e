import { getSchema, getText, getTextSerializersFromSchema, type JSONContent } from '@tiptap/core'
import { generateUniqueIds } from '@tiptap/extension-unique-id'
import type { Schema } from '@tiptap/pm/model'
import { prosemirrorToYXmlFragment, yXmlFragmentToProsemirrorJSON } from '@tiptap/y-tiptap'
import { XmlText, type Doc, type XmlFragment } from 'yjs'
import { keepKnownContent } from './foreign-content.ts'
import { isBeyondBounds } from './note-bounds.ts'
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

/** The note of a shared document, which stays as it is. Of what no editor could show, the text is kept. */
export function readNoteContent(ydoc: Doc, schema = noteSchema()): NoteContent {
  const note = ydoc.getXmlFragment(NOTE_FRAGMENT)
  return isBeyondBounds(note) ? { type: 'doc', content: paragraphsOf(note) } : keepKnownContent(yXmlFragmentToProsemirrorJSON(note), schema)
}

function paragraphsOf(note: XmlFragment): NoteContent[] {
  return Array.from(note.createTreeWalker((node) => node instanceof XmlText) as Iterable<XmlText>, (line) => {
    const runs: { insert: unknown }[] = line.toDelta()
    const text = runs.map(({ insert }) => (typeof insert === 'string' ? insert : '')).join('')
    return { type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }
  })
}

/** The words of a note, a line for each block that has any. */
export function noteContentToText(content: NoteContent): string {
  const schema = noteSchema()
  const text = getText(schema.nodeFromJSON(content), { blockSeparator: '\n', textSerializers: getTextSerializersFromSchema(schema) })
  return text.replace(/\n+/g, '\n').trim()
}
