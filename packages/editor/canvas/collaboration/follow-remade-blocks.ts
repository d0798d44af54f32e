import { findChildren, type NodeWithPos } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, TextSelection, type EditorState, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { Doc, Transaction as SharedChange, XmlElement } from 'yjs'
import { copiedBlocksOf, copiedVersions, derivedId } from '../../document/copied-blocks.ts'
import { bindingOf, sharedElementAt } from '../../document/shared-blocks.ts'
import { missedEdit, offsetIn } from './rebase-text.ts'

const MAX_VERSIONS = 500

/** For each block that the caret has been in, what it has gone through since anybody else changed it. */
type Versions = Map<XmlElement, Node[]>

/**
 * Keeps the caret, and the words that are still on their way, with a block that a colleague moves or turns into another.
 * The shared document cannot move anything. It deletes the block and holds a copy, which lacks what the colleague had not yet seen.
 */
export function followRemadeBlocks(ydoc: Doc): Plugin {
  const versions: Versions = new Map()
  // Changes to it are only told once it has been asked for.
  copiedBlocksOf(ydoc)

  function watch(state: EditorState, $pos: ResolvedPos, earlier: Node[] = []): void {
    const element = $pos.parent.isTextblock && sharedElementAt(state, $pos)
    if (element && (earlier.length > 0 || !versions.has(element))) versions.set(element, [...earlier, $pos.parent])
  }

  function record(state: EditorState, { changedParentTypes, local }: SharedChange): void {
    for (const [element, known] of versions) {
      const block = bindingOf(state)!.mapping.get(element) as Node | undefined
      if (!block || element._item?.deleted || !(changedParentTypes as Map<unknown, unknown>).has(element)) continue
      if (!local) known.length = 0
      if (known.push(block) > MAX_VERSIONS) known.splice(1, 1)
    }
  }

  function restore(view: EditorView, before: EditorState, deleted: Versions, changes: SharedChange[]): void {
    const { tr } = view.state
    const blocksBefore = new Set(findChildren(before.doc, (node) => node.isTextblock).map(({ node }) => node))
    const newBlocks = findChildren(tr.doc, (node) => node.isTextblock && !blocksBefore.has(node))
    const places = new Map<Node, () => number>()
    const restored = new Set<Node>()

    before.doc.descendants((block, _, parent, index) => {
      const [element, known] = [...deleted].find(([, known]) => known.at(-1)!.eq(block)) ?? []
      if (!element || !known) return !block.isTextblock
      const copy = findCopy(newBlocks, [block.attrs.id, derivedId(element)], known[0]!)
      const lineAbove =
        parent?.type.spec.tableRole && index > 0 && restored.has(parent.child(index - 1)) && places.get(parent.child(index - 1))

      if (copy) {
        const copied = copiedVersions(changes, copy.node.attrs.id, known)
        // While only the user has written there, the copy goes on with the block's past: a second undo reaches back into it.
        const isOwnPast = copied.some(({ textContent }) => textContent === copy.node.textContent)
        watch(view.state, view.state.doc.resolve(copy.pos + 1), isOwnPast ? known : [])
        const start = tr.mapping.map(copy.pos) + 1
        if (copied.length > 0 && view.editable) {
          const { from, to, slice } = missedEdit(copied, block, copy.node)
          tr.replace(start + from, start + to, slice)
          restored.add(block)
        }
        places.set(block, tracked(tr, start))
      } else if (lineAbove && element._item?.id.client === ydoc.clientID) {
        // A line that the user has just begun in a moved cell.
        const pos = tr.doc.resolve(lineAbove()).after()
        places.set(block, tracked(tr.insert(pos, block), pos + 1))
        restored.add(block)
      }
      return false
    })

    const follow = ({ parent, parentOffset }: ResolvedPos) => {
      const start = places.get(parent)?.()
      return start && tr.doc.resolve(start + offsetIn(tr.doc.resolve(start).parent, parent, parentOffset))
    }
    const [$anchor, $head] = [follow(before.selection.$anchor), follow(before.selection.$head)]
    if ($head) tr.setSelection(TextSelection.between($anchor || $head, $head))
    if (tr.docChanged || tr.selectionSet) view.dispatch(tr)
  }

  return new Plugin({
    view(view) {
      let before = view.state
      const remember = ({ local }: SharedChange) => !local && (before = view.state)
      const catchUp = (_: Doc, changes: SharedChange[]) => {
        for (const change of changes) record(view.state, change)
        const deleted: Versions = new Map([...versions].filter(([element]) => element._item?.deleted))
        for (const element of deleted.keys()) versions.delete(element)
        if (deleted.size > 0 && !changes[0]?.local) restore(view, before, deleted, changes)
      }
      const update = () => watch(view.state, view.state.selection.$head)

      update()
      ydoc.on('beforeTransaction', remember)
      ydoc.on('afterAllTransactions', catchUp)
      return {
        update,
        destroy() {
          ydoc.off('beforeTransaction', remember)
          ydoc.off('afterAllTransactions', catchUp)
        }
      }
    }
  })
}

/** An undo may bring a block back as the backend wrote it, without an id. Then only its text tells. */
function findCopy(blocks: NodeWithPos[], ids: unknown[], oldest: Node): NodeWithPos | undefined {
  const alike = blocks.filter(({ node }) => !node.attrs.id && node.content.eq(oldest.content))
  return blocks.find(({ node }) => node.attrs.id && ids.includes(node.attrs.id)) ?? (alike.length === 1 ? alike[0] : undefined)
}

/** Where a position is, whatever steps the transaction takes from now on. */
function tracked(tr: Transaction, pos: number): () => number {
  const stepsSoFar = tr.steps.length
  return () => tr.mapping.slice(stepsSoFar).map(pos, -1)
}
