import { Extension } from '@tiptap/core'
import { isChangeOrigin } from '@tiptap/extension-collaboration'
import { UniqueID } from '@tiptap/extension-unique-id'
import { Fragment } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'

/** The blocks of text. Each has an id, and can be turned into any other. */
export const TEXT_BLOCKS = ['paragraph', 'heading', 'bulletList', 'orderedList', 'taskList', 'blockquote', 'codeBlock']
/** The extension names blocks one by one, each time with a copy of the note. A long text that is pasted would take all memory. */
const MANY_BLOCKS = 200

function bringsManyBlocks({ steps }: Transaction): boolean {
  let count = 0
  for (const step of steps) {
    if (step instanceof ReplaceStep) step.slice.content.descendants((node) => ++count <= MANY_BLOCKS && !node.isTextblock)
  }
  return count > MANY_BLOCKS
}

/** The same blocks, each with an id that no other has. */
export function named(blocks: Fragment, taken = new Set<unknown>()): Fragment {
  return Fragment.fromArray(
    blocks.content.map((block) => {
      const needsId = TEXT_BLOCKS.includes(block.type.name) && (block.attrs.id === null || taken.has(block.attrs.id))
      const id = needsId ? crypto.randomUUID() : block.attrs.id
      taken.add(id)
      const content = block.isTextblock ? block.content : named(block.content, taken)
      return needsId ? block.type.create({ ...block.attrs, id }, content, block.marks) : block.copy(content)
    })
  )
}

/** Names the blocks of a large change all at once. */
const manyBlockIds = Extension.create({
  name: 'manyBlockIds',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { doc, selection, tr }) {
        if (!transactions.some((transaction) => bringsManyBlocks(transaction) && !isChangeOrigin(transaction))) return undefined
        tr.replaceWith(0, doc.content.size, named(doc.content))
        return tr.setSelection(selection.getBookmark().resolve(tr.doc))
      }
    })
  ]
})

/**
 * Gives each new block an id, in its maker's editor alone. The library's `onCreate` would also write to every note that is only opened.
 * A name redraws its block, so one that is begun with an input method gets it with the next key behind that.
 */
export const blockIds = UniqueID.extend({ onCreate() {}, addExtensions: () => [manyBlockIds] }).configure({
  types: TEXT_BLOCKS,
  filterTransaction: (transaction) => !isChangeOrigin(transaction) && !bringsManyBlocks(transaction) && !transaction.getMeta('composition')
})
