import type { Editor, Range } from '@tiptap/core'
import { schemaHasMark } from '../document/editor-abilities.ts'

export const canSetLink = (editor: Editor | null) =>
  editor?.isEditable === true && schemaHasMark('link', editor) && editor.can().setMark('link')

export function clampRangeToDocument({ state: { doc } }: Editor, range: Range): Range | null {
  const from = Math.min(Math.max(range.from, 0), doc.content.size)
  const to = Math.min(Math.max(range.to, from), doc.content.size)
  return from === to ? null : { from, to }
}

/** Without a title the text stays as it is, with its other marks, emoji and citations. */
export function updateLinkInRange(editor: Editor, range: Range, title: string | undefined, href: string | null): boolean {
  const { tr, schema, doc } = editor.state
  const clamped = clampRangeToDocument(editor, range)
  if (!editor.isEditable || !schema.marks.link || !clamped) return false

  const { from, to } = clamped
  const link = schema.marks.link.create({ href })
  if (!href) tr.removeMark(from, to, link.type)
  else if (title === undefined || title === doc.textBetween(from, to)) tr.addMark(from, to, link)
  else tr.replaceWith(from, to, schema.text(title, [link]))
  editor.view.dispatch(tr.setMeta('preventAutolink', true))
  // The caret can be far from the link, which its reader has on the screen.
  return editor.commands.focus(null, { scrollIntoView: false })
}

export const removeLinkInRange = (editor: Editor, range: Range) => updateLinkInRange(editor, range, undefined, null)

/** Puts a linked title in place of the selection. Without one it links the selected text, or the whole link that this is part of. */
export function linkSelection(editor: Editor, title: string | undefined, href: string): boolean {
  if (!canSetLink(editor)) return false
  const chain = editor.chain().focus()
  if (title === undefined) return chain.extendMarkRange('link').setMark('link', { href }).run()
  const linked = editor.schema.text(title, [editor.schema.mark('link', { href })])
  return chain.command(({ tr }) => Boolean(tr.replaceSelectionWith(linked, false))).run()
}

export function unlinkSelection(editor: Editor): boolean {
  return editor.isEditable && editor.chain().focus().extendMarkRange('link').unsetMark('link').setMeta('preventAutolink', true).run()
}
