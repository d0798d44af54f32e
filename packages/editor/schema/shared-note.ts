import { getSchema, getText, getTextSerializersFromSchema, type JSONContent } from '@tiptap/core'
import type { Schema } from '@tiptap/pm/model'
import { prosemirrorToYXmlFragment } from '@tiptap/y-tiptap'
import { XmlElement, XmlFragment, XmlText, type Doc } from 'yjs'
import { named } from './block-ids.ts'
import { keepKnownContent, markNameOf } from './foreign-content.ts'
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
  const given = noteSchema().nodeFromJSON(content)
  const note = given.copy(named(given.content))
  note.check()
  prosemirrorToYXmlFragment(note, ydoc.getXmlFragment(NOTE_FRAGMENT))
}

/** The note of a shared document, which stays as it is. Of what no editor could show, the text is kept. */
export function readNoteContent(ydoc: Doc, schema = noteSchema()): NoteContent {
  const note = ydoc.getXmlFragment(NOTE_FRAGMENT)
  return isBeyondBounds(note)
    ? { type: 'doc', content: textsIn(note).flatMap(paragraphsOf) }
    : keepKnownContent({ type: 'doc', content: storedContent(note) }, schema)
}

interface Run {
  insert: unknown
  attributes?: object
}

/** Any program can put anything into a shared note. What is neither a block nor a text has nothing to show. */
function storedContent(parent: XmlFragment): NoteContent[] {
  return parent.toArray().flatMap((child): NoteContent[] => {
    if (child instanceof XmlElement) return [{ type: child.nodeName, attrs: child.getAttributes(), content: storedContent(child) }]
    if (!(child instanceof XmlText)) return []
    const runs = child.toDelta().map(({ insert, attributes = {} }: Run) => ({
      type: 'text',
      text: insert,
      marks: Object.entries(attributes).map(([name, attrs]) => ({ type: markNameOf(name), attrs }))
    }))
    return parent instanceof XmlElement ? runs : [{ type: 'paragraph', content: runs }]
  })
}

/** All texts in a note, which may be deeper than functions can call one another. */
function textsIn(note: XmlFragment): XmlText[] {
  const texts: XmlText[] = []
  const rest: unknown[] = [note]
  while (rest.length > 0) {
    const part = rest.pop()
    if (part instanceof XmlText) texts.push(part)
    if (part instanceof XmlFragment) for (const child of part.toArray().reverse()) rest.push(child)
  }
  return texts
}

function paragraphsOf(line: XmlText): NoteContent[] {
  const text = line
    .toDelta()
    .map(({ insert }: Run) => (typeof insert === 'string' ? insert : ''))
    .join('')
  // Of a text without end, the browser lays out only the pieces in sight.
  const pieces: string[] = text.length > MAX_LAID_OUT ? text.match(/[^]{1,1000}/gu)! : [text]
  return pieces.map((piece) => ({ type: 'paragraph', content: piece ? [{ type: 'text', text: piece }] : [] }))
}

/** The words of a note, a line for each block that has any. */
export function noteContentToText(content: NoteContent): string {
  const schema = noteSchema()
  const text = getText(schema.nodeFromJSON(content), { blockSeparator: '\n', textSerializers: getTextSerializersFromSchema(schema) })
  return text.replace(/\n+/g, '\n').trim()
}
