import { findChildren } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { ProsemirrorBinding, updateYFragment, ySyncPluginKey } from '@tiptap/y-tiptap'
import { UndoManager, XmlElement, type Transaction as SharedChange, type XmlFragment } from 'yjs'
import { derivedId, noteCopies, noteUndo } from '../../document/copied-blocks.ts'
import { bindingOf } from '../../document/shared-blocks.ts'

/** The elements that the change being written has given to another block, although their own is still in the note. */
function reusedElements({ doc: ydoc, mapping }: ProsemirrorBinding, doc: Node): XmlElement[] {
  let idsInNote: Set<unknown> | undefined
  const isInNote = (id: unknown) => (idsInNote ??= new Set(findChildren(doc, () => true).map(({ node }) => node.attrs.id))).has(id)
  return [...(ydoc._transaction?.changed ?? [])].flatMap(([element, attributes]: [unknown, Set<string | null>]) => {
    if (!(element instanceof XmlElement) || !attributes.has('id')) return []
    const block = mapping.get(element) as Node | undefined
    const formerId = element._map.get('id')?.left?.content.getContent().at(-1) ?? derivedId(element)
    const isReused = block?.isTextblock && block.attrs.id !== formerId && isInNote(formerId)
    return isReused ? [element] : []
  })
}

function replaceElement(binding: ProsemirrorBinding, element: XmlElement): void {
  const [parent, fresh] = [element.parent as XmlFragment, new XmlElement(element.nodeName)]
  parent.insertAfter(element, [fresh])
  parent.delete(parent.toArray().indexOf(element))
  updateYFragment(binding.doc, fresh, binding.mapping.get(element) as Node, binding)
  binding.mapping.delete(element)
}

/**
 * The writing side of `followRemadeBlocks`: tells the others which blocks are copies.
 * When blocks change places or kinds, the binding may write one block's text over another's. What a colleague was typing there would
 * stay behind in the wrong block. Such an element is replaced within the same change, so that the colleague's editor follows its block.
 */
export const writeCopies = () =>
  new Plugin({
    view({ state }) {
      const binding = bindingOf(state)!
      const emptyNote = state.schema.topNodeType.createAndFill()!
      let before = state.doc
      binding._prosemirrorChanged = (doc) => {
        // The line that an empty note shows is not written. Behind an undo of everything it would stay there, above what a redo brings back.
        if (binding.type.length === 0 && doc.eq(emptyNote)) return
        ProsemirrorBinding.prototype._prosemirrorChanged.call(binding, doc)
        for (const element of reusedElements(binding, doc)) replaceElement(binding, element)
        noteCopies(binding, before)
      }
      const noteIfUndo = ({ origin }: SharedChange) => origin instanceof UndoManager && noteUndo(binding.doc)
      binding.doc.on('beforeTransaction', noteIfUndo)
      return { update: (view) => void (before = view.state.doc), destroy: () => binding.doc.off('beforeTransaction', noteIfUndo) }
    }
  })

/** Writes a change that is to be shared step by step. For all others it is one. */
export function writeStepByStep(binding: ProsemirrorBinding, change: Transaction): void {
  binding.mux(() =>
    binding.doc.transact(() => {
      for (const doc of [...change.docs.slice(1), change.doc]) updateYFragment(binding.doc, binding.type, doc, binding)
      noteCopies(binding, change.before)
    }, ySyncPluginKey)
  )
}
