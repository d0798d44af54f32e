import type { Node, Schema } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'

/** Gives the cursor a place in a branch that holds nothing yet. */
export const ZERO_WIDTH_SPACE = '\u200B'

const lineOf = ({ children }: Node) =>
  children.map((child) => (child.type.name === 'variable' ? child.attrs.value : child.textContent)).join('')

/** A branch as the host's editor of conditions shows it: its text, and its variables as tokens. */
export function readBranchText(branch: Node): string {
  return (branch.inlineContent ? [branch] : branch.children).map(lineOf).join('\n').replaceAll(ZERO_WIDTH_SPACE, '')
}

function textToInlineNodes(text: string, schema: Schema): Node[] {
  const { variable } = schema.nodes
  // Every second piece is a token.
  return text
    .split(/(\{\{[^}]+\}\})/)
    .flatMap((piece, index) => (index % 2 === 1 && variable ? variable.create({ value: piece }) : piece ? schema.text(piece) : []))
}

/** Builds the branch at a position anew from a text. */
export function writeBranchText(tr: Transaction, pos: number, text: string): void {
  const { inlineContent, nodeSize, type } = tr.doc.nodeAt(pos)!
  const { schema } = type
  const content = inlineContent
    ? textToInlineNodes(text, schema)
    : text.split('\n').map((line) => schema.node('paragraph', null, textToInlineNodes(line, schema)))
  tr.replaceWith(pos + 1, pos + nodeSize - 1, content)
}
