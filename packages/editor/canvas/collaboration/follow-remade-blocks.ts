import { findChildren, type NodeWithPos } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, TextSelection, type EditorState, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { getState, type Doc, type Transaction as SharedChange, type XmlElement } from 'yjs'
import { copiedBlocksOf, copiedVersions, derivedId, hadSeen, writtenBlocks } from '../../document/copied-blocks.ts'
import { bindingOf, isListItem, sharedElementAt } from '../../document/shared-blocks.ts'
import { missedEdit, offsetIn } from './rebase-text.ts'

const MAX_VERSIONS = 500

/** For each block that the user has begun or had the caret in, what it has gone through since anybody else changed it. */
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

  function record(state: EditorState, change: SharedChange): void {
    const binding = bindingOf(state)!
    for (const [element, known] of versions) {
      const block = binding.mapping.get(element) as Node | undefined
      if (!block || element._item?.deleted || !(change.changedParentTypes as Map<unknown, unknown>).has(element)) continue
      if (!change.local) known.length = 0
      if (known.push(block) > MAX_VERSIONS) known.splice(1, 1)
    }
    if (!change.local) return
    for (const [element, block] of writtenBlocks(binding, change)) if (!versions.has(element)) versions.set(element, [block])
  }

  /** Whether the user has begun this line, and whoever copied the one above it had not seen it. */
  const isUnseen = (line: XmlElement | undefined, changes: SharedChange[]) =>
    line?._item?.id.client === ydoc.clientID && !hadSeen(changes, line._item.id.clock)

  function restore(view: EditorView, before: EditorState, deleted: Versions, changes: SharedChange[]): void {
    const { tr } = view.state
    const blocksBefore = new Set(findChildren(before.doc, (node) => node.isTextblock).map(({ node }) => node))
    const newBlocks = findChildren(tr.doc, (node) => node.isTextblock && !blocksBefore.has(node))
    const remade = new Map([...deleted].map(([element, known]) => [keyOf(known.at(-1)!), { element, known }]))
    const places = new Map<Node, () => number>()
    const restored = new Set<Node>()
    const hadSeenAll = hadSeen(changes, getState(ydoc.store, ydoc.clientID) - 1)
    let $above: ResolvedPos | undefined

    before.doc.descendants((block, pos) => {
      if (!block.isTextblock) return true
      const $line = before.doc.resolve(pos + 1)
      const { element, known = [] } = remade.get(keyOf(block)) ?? {}
      const copy = element && findCopy(newBlocks, [block.attrs.id, derivedId(element)], known[0]!)
      if (copy) {
        const copied = copiedVersions(changes, copy.node.attrs.id, known)
        // While only the user has written there, the copy goes on with the block's past: a second undo reaches back into it.
        const isOwnPast = copied.some(({ textContent }) => textContent === copy.node.textContent)
        watch(view.state, view.state.doc.resolve(copy.pos + 1), isOwnPast ? known : [])
        const start = tr.mapping.map(copy.pos) + 1
        if (copied.length > 0 && !hadSeenAll && view.editable) {
          const { from, to, slice } = missedEdit(copied, block, copy.node)
          tr.replace(start + from, start + to, slice)
          restored.add(block)
        }
        places.set(block, tracked(tr, start))
      } else if (isUnseen(element, changes) && $above && restored.has($above.parent) && isHeldWith($line, $above)) {
        places.set(block, tracked(tr, insertBelow(tr, places.get($above.parent)!(), $line, $above)))
        restored.add(block)
      }
      $above = $line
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

/** Tells one block of a note from the others. */
const keyOf = (block: Node) => `${block.attrs.id} ${block.toString()}`

/** An undo may bring a block back as the backend wrote it, without an id. Then only its text tells. */
function findCopy(blocks: NodeWithPos[], ids: unknown[], oldest: Node): NodeWithPos | undefined {
  const named = blocks.find(({ node }) => node.attrs.id && ids.includes(node.attrs.id))
  if (named) return named
  const alike = blocks.filter(({ node }) => !node.attrs.id && node.content.eq(oldest.content))
  return alike.length === 1 ? alike[0] : undefined
}

/** Whether a line stands in the same list as the one above it, or in the same cell or quote. The note itself is never copied. */
function isHeldWith($line: ResolvedPos, $above: ResolvedPos): boolean {
  const holder = $line.node(-1)
  return $line.depth > 1 && (isListItem(holder.type.name) || holder === $above.node(-1))
}

/** Puts a line that the user has begun below the one that stood above it, and in a list as deep as it was. Answers where it begins. */
function insertBelow(tr: Transaction, placeAbove: number, $line: ResolvedPos, $wasAbove: ResolvedPos): number {
  const $above = tr.doc.resolve(placeAbove)
  const [line, item, list] = [$line.parent, $above.node(-1), $above.node(-2)]
  if (!isListItem(item.type.name) || $line.node(-1) === $wasAbove.node(-1)) {
    tr.insert($above.after(), line)
    return $above.after() + 1
  }
  const newItem = item.type.createAndFill(null, line)!
  if ($line.depth > $wasAbove.depth) {
    tr.insert($above.after(), list.type.create(null, newItem))
    return $above.after() + 3
  }
  let depth = $above.depth - 1
  for (let outer = $wasAbove.depth - $line.depth; outer > 0 && isListItem($above.node(depth - 2).type.name); outer -= 2) depth -= 2
  tr.insert($above.after(depth), newItem)
  return $above.after(depth) + 2
}

/** Where a position is, whatever steps the transaction takes from now on. */
function tracked(tr: Transaction, pos: number): () => number {
  const stepsSoFar = tr.steps.length
  return () => tr.mapping.slice(stepsSoFar).map(pos, -1)
}
