import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import type { NodeTarget } from '../schema/selected-nodes.ts'

/** Names a node by itself, by its position or by both. */
export interface NodeReference {
  node?: Node | null
  nodePos?: number | null
}

export const isValidPosition = (value: unknown): value is number => typeof value === 'number' && value >= 0

/** The node that begins at a position. */
export function lookupNodeAt(editor: Editor, pos: number): Node | null {
  try {
    const node = editor.state.doc.nodeAt(pos)
    if (!node) console.warn(`No node found at position ${pos}`)
    return node
  } catch (error) {
    console.error(`Error getting node at position ${pos}:`, error)
    return null
  }
}

/** Finds the very node in the document, or else takes the one at the position. */
export function resolveNodeTarget({ editor, node, nodePos }: NodeReference & { editor: Editor | null }): NodeTarget | null {
  if (!editor) return null

  let found: NodeTarget | null = null
  if (node) {
    editor.state.doc.descendants((candidate, pos) => {
      if (candidate === node) found = { pos, node }
      return candidate !== node
    })
  }
  if (found || !isValidPosition(nodePos)) return found

  const atPosition = lookupNodeAt(editor, nodePos)
  return atPosition && { pos: nodePos, node: atPosition }
}
