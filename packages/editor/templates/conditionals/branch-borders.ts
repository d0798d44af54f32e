import { findParentNodeClosestToPos } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { ZERO_WIDTH_SPACE } from './branch-text.ts'

const STEPS: Record<string, 1 | -1> = { ArrowLeft: -1, Backspace: -1, ArrowRight: 1, Delete: 1 }

export const isInlineBranch = ({ type }: Node) => type.isInGroup('conditionalBranch')

export const isInlineConditional = (node: Node | null) => node?.type.name === 'conditionalBlock'

/** Whether a step to that side would pass the "If", "Otherwise" or "End" chip. */
function facesChip({ parent, nodeBefore, nodeAfter }: ResolvedPos, step: number): boolean {
  const next = step < 0 ? nodeBefore : nodeAfter
  return next ? isInlineConditional(next) : isInlineBranch(parent)
}

function stepOverChip({ state: { selection, tr }, dispatch }: EditorView, event: KeyboardEvent): boolean {
  const step = STEPS[event.key]
  if (!step || !selection.empty || !facesChip(selection.$from, step)) return false
  const isArrow = event.key.startsWith('Arrow')
  if (isArrow && (event.shiftKey || event.metaKey)) return false
  // A deleting key does nothing at the border of a branch, and from outside it only steps in.
  const isAtBorder = !(step < 0 ? selection.$from.nodeBefore : selection.$from.nodeAfter)
  if (isArrow || !isAtBorder) dispatch(tr.setSelection(TextSelection.create(tr.doc, selection.from + 2 * step)).scrollIntoView())
  return true
}

/** Left to itself, the browser would stop Home and End short of the chip with which a block begins or ends. */
function jumpToEdge(view: EditorView, { key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if ((key !== 'Home' && key !== 'End') || ctrlKey || metaKey) return false
  const { selection, tr } = view.state
  const isEnd = key === 'End'
  const block = findParentNodeClosestToPos(selection.$head, ({ isTextblock }) => isTextblock)
  if (!block || !isInlineConditional(isEnd ? block.node.lastChild : block.node.firstChild)) return false
  if (!view.endOfTextblock(isEnd ? 'down' : 'up')) return false
  const edge = block.start + (isEnd ? block.node.content.size : 0)
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, shiftKey ? selection.anchor : edge, edge)).scrollIntoView())
  return true
}

/** What the editor makes a horizontal rule of, which would tear a conditional in two. */
const RULE_MARKUP = /^(?:---|—-|___\s|\*\*\*\s)$/

const completesRule = ({ parent, parentOffset }: ResolvedPos, typed: string) =>
  isInlineBranch(parent) && RULE_MARKUP.test(parent.textBetween(0, parentOffset) + typed)

/** Left to itself, the browser would write on the other side of a chip. */
function writeText({ state: { selection, tr }, dispatch }: EditorView, event: InputEvent): boolean {
  if (event.inputType !== 'insertText' || !event.data) return false
  if (!facesChip(selection.$from, -1) && !facesChip(selection.$to, 1) && !completesRule(selection.$from, event.data)) return false
  event.preventDefault()
  dispatch(tr.insertText(event.data).scrollIntoView())
  return true
}

/** An input method needs a text to write into. In an empty branch its word would be lost. */
function makeRoomToCompose({ state: { selection, tr }, dispatch }: EditorView): void {
  const { parent, pos } = selection.$from
  if (!selection.empty || !isInlineBranch(parent) || parent.childCount > 0) return
  dispatch(tr.insertText(ZERO_WIDTH_SPACE).setSelection(TextSelection.create(tr.doc, pos)))
}

/** Left to itself, the browser would take a branch away with its last letter. */
function deleteInBranch(view: EditorView, event: InputEvent): boolean {
  const { selection, tr } = view.state
  const { $from } = selection
  const [range] = /^delete.*ward$/.test(event.inputType) ? event.getTargetRanges() : []
  if (!range || !selection.empty || !isInlineBranch($from.parent)) return false
  event.preventDefault()

  const from = Math.max(view.posAtDOM(range.startContainer, range.startOffset), $from.start())
  const to = Math.min(view.posAtDOM(range.endContainer, range.endOffset), $from.end())
  if (from >= to) return true
  if (to - from === $from.parent.content.size) tr.insertText(ZERO_WIDTH_SPACE, from, to)
  else tr.delete(from, to)
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, from)))
  return true
}

/** Takes the cursor over the chips of an inline conditional, and out of the gaps around its branches, where no text may stand. */
export const branchBorders = () =>
  new Plugin({
    props: {
      handleKeyDown: (view, event) => stepOverChip(view, event) || jumpToEdge(view, event),
      handleDOMEvents: {
        beforeinput: (view, event) => writeText(view, event) || deleteInBranch(view, event),
        compositionstart: makeRoomToCompose
      }
    },

    appendTransaction(_, __, { selection, tr }) {
      const { parent, pos, nodeAfter, nodeBefore } = selection.$from
      if (!selection.empty || !isInlineConditional(parent)) return null
      return tr.setSelection(TextSelection.create(tr.doc, nodeBefore && nodeAfter ? pos - 1 : pos + 1))
    }
  })
