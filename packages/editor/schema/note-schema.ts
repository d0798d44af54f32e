import type { Extensions, Mark } from '@tiptap/core'
import { Highlight } from '@tiptap/extension-highlight'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { Subscript } from '@tiptap/extension-subscript'
import { Superscript } from '@tiptap/extension-superscript'
import { TableKit } from '@tiptap/extension-table'
import { TextAlign } from '@tiptap/extension-text-align'
import { Color, TextStyle } from '@tiptap/extension-text-style'
import { StarterKit } from '@tiptap/starter-kit'
import { link } from './link.ts'
import { nodeBackground } from './node-background.ts'
import { citationRef } from './nodes/citation-ref.ts'
import { blockIds } from './block-ids.ts'
import { codeBlock } from './nodes/code-block.ts'
import { emoji } from './nodes/emoji.ts'
import { horizontalRule } from './nodes/horizontal-rule.ts'
import { htmlBlock } from './nodes/html-block.ts'
import { IMAGE_UPLOAD_SIZE_LIMIT, imageUpload } from './nodes/image-upload.ts'
import { image } from './nodes/image.ts'
import { blockMath, inlineMath } from './nodes/math.ts'
import { meetingBlock } from './nodes/meeting-block.ts'
import { trailingLine } from './trailing-line.ts'

/** The upload block with the limits that it has in notes. */
export const noteImageUpload = imageUpload.configure({ accept: 'image/*', maxSize: IMAGE_UPLOAD_SIZE_LIMIT, limit: 3 })

/** A mark whose key needs selected text. Without any, the key is the page's around the note, which opens its chat or its settings by it. */
function keyOnlyOnSelection(mark: Mark, key: string): Mark {
  return mark.extend({
    addKeyboardShortcuts: () => ({ [key]: ({ editor }) => !editor.state.selection.empty && editor.commands.toggleMark(mark.name) })
  })
}

/** Every node, mark and attribute that a note can hold. The names are a stored format, which all clients of a note share. */
export const noteSchemaExtensions: Extensions = [
  // Undo comes from the shared document, so that it takes back only the user's own changes.
  StarterKit.configure({
    undoRedo: false,
    horizontalRule: false,
    codeBlock: false,
    link: false,
    trailingNode: false,
    dropcursor: { width: 2 }
  }),
  trailingLine,
  horizontalRule,
  codeBlock,
  link,
  TextAlign.configure({ types: ['heading', 'paragraph'] }),
  emoji,
  TableKit,
  nodeBackground.configure({ types: ['tableCell', 'tableHeader'] }),
  blockMath,
  inlineMath,
  keyOnlyOnSelection(Superscript, 'Mod-.'),
  keyOnlyOnSelection(Subscript, 'Mod-,'),
  Color,
  TextStyle,
  TaskList,
  TaskItem.configure({ nested: true }),
  Highlight.configure({ multicolor: true }),
  image,
  noteImageUpload,
  blockIds,
  citationRef,
  meetingBlock,
  htmlBlock
]
