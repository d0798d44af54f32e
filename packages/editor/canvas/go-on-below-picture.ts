import { NodeSelection, Selection, type Transaction } from '@tiptap/pm/state'

/**
 * Has the text go on in a line of its own below what has been pasted, if that ends with a picture. Left alone, the next letter would take
 * the picture's place, or begin the line that follows.
 */
export function goOnBelowPicture(paste: Transaction, caret: Selection): void {
  let end = 0
  paste.mapping.maps.at(-1)?.forEach((_from, _to, _newFrom, newTo) => (end = newTo))
  const { paragraph, image } = paste.doc.type.schema.nodes
  const last = Selection.findFrom(paste.doc.resolve(end), -1)
  if (!(last instanceof NodeSelection) || last.node.type !== image) return
  // A picture comes above the line at whose start it is pasted.
  if (paste.mapping.map(caret.to) === paste.selection.from) return
  const next = paste.doc.resolve(end).nodeAfter
  if (!next?.isTextblock || next.content.size > 0) paste.insert(end, paragraph!.create())
  paste.setSelection(Selection.near(paste.doc.resolve(end)))
}
