import { Editor, getSchema } from '@tiptap/core'
import type { Doc } from 'yjs'
import { noteSchemaExtensions } from '../../schema/note-schema.ts'
import { NOTE_FRAGMENT } from '../../schema/shared-note.ts'
import { isForeign } from './is-foreign.ts'
import { noteBinding } from './note-binding.ts'

/** Edits a shared note while no page shows it, unless it is read-only here. Whoever opens it destroys it. */
export function openUnseenNote(ydoc: Doc): Editor | undefined {
  if (isForeign(ydoc.getXmlFragment(NOTE_FRAGMENT), getSchema(noteSchemaExtensions))) return undefined
  return new Editor({ extensions: [...noteSchemaExtensions, noteBinding(ydoc)] })
}
