import { getSchema, getText, getTextSerializersFromSchema, type JSONContent } from '@tiptap/core'
import { generateUniqueIds } from '@tiptap/extension-unique-id'
import type { Schema } from '@tiptap/pm/model'
import { prosemirrorToYXmlFragment, yXmlFragmentToProsemirrorJSON } from '@tiptap/y-tiptap'
import { XmlText, type Doc, type XmlFragment } from 'yjs'
import { keepKnownContent } from './foreign-content.ts'
import { isBeyondBounds, MAX_LAID_OUT } from './note-bounds.ts'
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
  const lines = Array.from(note.createTreeWalker((node) => node instanceof XmlText) as Iterable<XmlText>)
  return lines.flatMap((line) => {
    const runs: { insert: unknown }[] = line.toDelta()
    const text = runs.map(({ insert }) => (typeof insert === 'string' ? insert : '')).join('')
    // Of a text without end, the browser lays out only the pieces in sight.
    const pieces = text.length > MAX_LAID_OUT ? text.match(/[^]{1,1000}/gu)! : [text]
    return pieces.map((piece) => ({ type: 'paragraph', content: piece ? [{ type: 'text', text: piece }] : [] }))
  })
}

/** The words of a note, a line for each block that has any. */
export function noteContentToText(content: NoteContent): string {
  const schema = noteSchema()
  const text = getText(schema.nodeFromJSON(content), { blockSeparator: '\n', textSerializers: getTextSerializersFromSchema(schema) })
  return text.replace(/\n+/g, '\n').trim()
}
