import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { isOversizedTable, MAX_LAID_OUT, type CellSpans } from '../schema/note-bounds.ts'

const spansIn = ({ children }: Node) => children.map((row) => row.children.map(({ attrs }): CellSpans => [attrs.colspan, attrs.rowspan]))

/** What is pasted, without what would hold the window up: a table gives way to its cells' text, and endless text becomes several blocks. */
export function boundPasted({ content, openStart, openEnd }: Slice): Slice {
  function bound(node: Node): readonly Node[] {
    if (node.type.name === 'table' && isOversizedTable(spansIn(node)))
      return node.children.flatMap((row) => row.children.flatMap((cell) => boundAll(cell.content).content))
    if (!node.isTextblock) return node.isLeaf ? [node] : [node.copy(boundAll(node.content))]
    const { size } = node.content
    const starts = Array.from({ length: Math.max(1, Math.ceil(size / MAX_LAID_OUT)) }, (_, index) => index * MAX_LAID_OUT)
    return starts.map((start) => node.cut(start, Math.min(start + MAX_LAID_OUT, size)))
  }
  const boundAll = (fragment: Fragment): Fragment => Fragment.from(fragment.content.flatMap(bound))
  const bounded = boundAll(content)
  return bounded.eq(content) ? new Slice(content, openStart, openEnd) : Slice.maxOpen(bounded)
}
