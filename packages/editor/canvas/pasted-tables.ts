/*
 * Walks a pasted slice from the top down and replaces each oversized table with the blocks of its
 * cells, row by row, looking into those cells for further tables.
 */
import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { isOversizedTable, type CellSpans } from '../schema/note-bounds.ts'

const spansIn = ({ children }: Node) => children.map((row) => row.children.map(({ attrs }): CellSpans => [attrs.colspan, attrs.rowspan]))

/** What is pasted, with the cells' text alone of a table that would hold the window up. */
export function withoutOversizedTables({ content, openStart, openEnd }: Slice): Slice {
  function bound(node: Node): readonly Node[] {
    if (node.type.name === 'table' && isOversizedTable(spansIn(node)))
      return node.children.flatMap((row) => row.children.flatMap((cell) => boundAll(cell.content).content))
    return [node.isLeaf || node.isTextblock ? node : node.copy(boundAll(node.content))]
  }
  const boundAll = (fragment: Fragment): Fragment => Fragment.from(fragment.content.flatMap(bound))
  const bounded = boundAll(content)
  // The open depths count the levels cut through at each end, and a table that is gone may have
  // been one of them, so a changed slice gets new depths.
  return bounded.eq(content) ? new Slice(content, openStart, openEnd) : Slice.maxOpen(bounded)
}
