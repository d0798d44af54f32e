import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { isValidPosition, resolveNodeTarget, type NodeReference } from '../document/node-target.ts'
import { isImageSelected } from '../document/read-selection.ts'

export const canInsertTrigger = (editor: Editor | null) => editor?.isEditable === true && !isImageSelected(editor)

/** Types the character that opens a suggestion menu: at the cursor, or on a line of its own at the given block. */
export function insertTrigger(editor: Editor | null, trigger: string, reference: NodeReference = {}): boolean {
  if (!editor || !canInsertTrigger(editor)) return false

  if (reference.node || isValidPosition(reference.nodePos)) {
    const target = resolveNodeTarget({ editor, ...reference })
    if (!target) return false
    const isBlankLine = target.node.type.name === 'paragraph' && target.node.content.size === 0
    return insertTriggerParagraph(editor, trigger, isBlankLine ? target.pos : target.pos + target.node.nodeSize)
  }

  const { $to } = editor.state.selection
  return $to.parent.isTextblock ? insertTriggerText(editor, trigger) : insertTriggerParagraph(editor, trigger, $to.pos)
}

function insertTriggerParagraph(editor: Editor, trigger: string, pos: number): boolean {
  return editor
    .chain()
    .insertContentAt(pos, { type: 'paragraph', content: [{ type: 'text', text: trigger }] })
    .focus()
    .run()
}

/** A trigger counts only at the start of a block or behind a space. Selected text stays, and the trigger follows it. */
function insertTriggerText(editor: Editor, trigger: string): boolean {
  const { tr, selection } = editor.state
  const { nodeBefore, pos } = selection.$to
  const text = !nodeBefore || nodeBefore.text?.endsWith(' ') ? trigger : ` ${trigger}`
  tr.insertText(text, pos)
  editor.view.dispatch(tr.setSelection(TextSelection.create(tr.doc, pos + text.length)).scrollIntoView())
  return editor.commands.focus()
}
