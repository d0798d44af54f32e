import { findParentNodeClosestToPos } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { NodeSelection, type Selection, type Transaction } from '@tiptap/pm/state'
import { cellAround, CellSelection } from '@tiptap/pm/tables'

/** A node and the position directly before it. */
export interface NodeTarget {
  pos: number
  node: Node
}

/** The nodes of these types that a selection means: its cells, its node, or else the cell or nearest block around its anchor. */
export function collectSelectedNodes(selection: Selection, typeNames: readonly string[]): NodeTarget[] {
  const isListed = (node: Node) => typeNames.includes(node.type.name)

  if (selection instanceof CellSelection) {
    const cells: NodeTarget[] = []
    selection.forEachCell((node, pos) => cells.push({ node, pos }))
    return cells.filter(({ node }) => isListed(node))
  }
  if (selection instanceof NodeSelection) return isListed(selection.node) ? [{ node: selection.node, pos: selection.from }] : []

  const $cell = cellAround(selection.$anchor)
  if ($cell?.nodeAfter && isListed($cell.nodeAfter)) return [{ node: $cell.nodeAfter, pos: $cell.pos }]

  const ancestor = findParentNodeClosestToPos(selection.$anchor, isListed)
  return ancestor ? [{ node: ancestor.node, pos: ancestor.pos }] : []
}

type AttributeValue = string | number | boolean | null | undefined

/** Sets an attribute wherever it differs, and answers whether any node changed. `undefined` gives it back its default. */
export function setAttributeOnNodes(
  tr: Transaction,
  targets: readonly { pos: number }[],
  name: string,
  next: AttributeValue | ((current: AttributeValue) => AttributeValue)
): boolean {
  const stepsBefore = tr.steps.length
  for (const { pos } of targets) {
    const node = tr.doc.nodeAt(pos)
    if (!node) continue
    const value = typeof next === 'function' ? next(node.attrs[name]) : next
    if (value !== node.attrs[name]) tr.setNodeMarkup(pos, undefined, { ...node.attrs, [name]: value })
  }
  return tr.steps.length > stepsBefore
}
