import { Editor } from '@tiptap/core'
import type { Doc } from 'yjs'
import { noteSchemaExtensions } from '../../schema/note-schema.ts'
import { noteBinding } from './note-binding.ts'

/** Edits a shared note while no page shows it. Whoever opens it destroys it. */
export function openUnseenNote(ydoc: Doc): Editor {
  return new Editor({ extensions: [...noteSchemaExtensions, noteBinding(ydoc)] })
}
