import type { Schema } from '@tiptap/pm/model'
import { XmlElement, type XmlFragment } from 'yjs'
import { hasForeignContent } from '../../schema/foreign-content.ts'
import { isBeyondBounds } from '../../schema/note-bounds.ts'

/**
 * Whether a shared note has content that no editor here could show. The binding deletes, for everybody, whatever its schema lacks, so
 * such a note is never bound. When only a part has changed, the rest needs no new look.
 */
export function isForeign(note: XmlFragment, schema: Schema, part = note): boolean {
  return isBeyondBounds(note) || hasForeignContent(part, schema, part instanceof XmlElement ? schema.nodes[part.nodeName] : undefined)
}
