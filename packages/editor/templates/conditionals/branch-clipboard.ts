import { Fragment, Slice, type Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { plainTextNodes } from '../../document/plain-text-nodes.ts'
import { isInlineBranch, isInlineConditional } from './branch-borders.ts'

/** Gives each conditional the branch that a selection has left out. */
function withBothBranches(node: Node): Node {
  if (node.isLeaf) return node
  const children = node.children.map(withBothBranches)
  if (!isInlineConditional(node)) return node.copy(Fragment.from(children))
  const blanks = node.type.createAndFill()!.children
  return node.copy(Fragment.from(blanks.map((blank) => children.find(({ type }) => type === blank.type) ?? blank)))
}

/** Words from within one branch are only words. They would bring their conditional along to wherever they are pasted. */
function transformCopied(slice: Slice, { state: { doc, selection } }: EditorView): Slice {
  const { $from, $to, from, to } = selection
  return $from.sameParent($to) && isInlineBranch($from.parent) ? doc.slice(from, to) : slice
}

/** Blocks become lines in a branch. They would tear the conditional in two, and stand between the halves without a condition. */
function transformPasted(slice: Slice, { state: { schema, selection } }: EditorView): Slice {
  if (!isInlineBranch(selection.$from.parent) || !slice.content.firstChild?.isBlock) return slice
  const lines: (readonly Node[])[] = []
  slice.content.descendants((node) => {
    if (node.isTextblock) lines.push(node.type.spec.code ? plainTextNodes(node.textContent, schema) : node.children.map(withBothBranches))
    return !node.isTextblock
  })
  return new Slice(Fragment.from(lines.flatMap((line, index) => [...plainTextNodes(index > 0 ? '\n' : '', schema), ...line])), 0, 0)
}

export const branchClipboard = () => new Plugin({ props: { transformCopied, transformPasted } })
