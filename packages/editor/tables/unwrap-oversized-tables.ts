/*
 * Rebuilds a pasted slice from the inside out, replacing each oversized table by the blocks of its
 * cells in reading order.
 */
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { isOversizedTable, type CellSpans } from '../schema/note-bounds.ts'

const spansIn = ({ children }: Node) => children.map((row) => row.children.map(({ attrs }): CellSpans => [attrs.colspan, attrs.rowspan]))

/** What is pasted, without a table that would hold the window up: its cells' text takes its place. */
export function unwrapOversizedTables({ content, openStart, openEnd }: Slice): Slice {
  const unwrap = (node: Node): readonly Node[] => {
    if (node.type.name !== 'table' || !isOversizedTable(spansIn(node))) return node.isLeaf ? [node] : [node.copy(unwrapAll(node.content))]
    // Cell contents are unwrapped in turn, since an inner table may be oversized as well.
    return node.children.flatMap((row) => row.children.flatMap((cell) => unwrapAll(cell.content).content))
  }
  const unwrapAll = (fragment: Fragment): Fragment => Fragment.from(fragment.content.flatMap(unwrap))
  const unwrapped = unwrapAll(content)
  // The old open depths may not fit the changed content, so they are worked out again.
  return unwrapped.eq(content) ? new Slice(content, openStart, openEnd) : Slice.maxOpen(unwrapped)
}
