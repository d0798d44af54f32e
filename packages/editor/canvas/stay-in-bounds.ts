import { Extension } from '@tiptap/core'
import { isChangeOrigin } from '@tiptap/extension-collaboration'
import type { Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { MAX_LAID_OUT } from '../schema/note-bounds.ts'
import { cutLongText } from './cut-long-text.ts'
import { withoutOversizedTables } from './pasted-tables.ts'

/** Longer than a book, in letters. A shorter note is laid out whole, since Ctrl+End finds the end of a line only where there is one. */
const VAST = 500_000
/** How many letters the browser lays out in the time that it takes for one line break. */
const LETTERS_PER_BREAK = 5

const breaks = new WeakMap<Node, number>()

/** Keeps a large note from holding the window up. */
export const stayInBounds = Extension.create({
  name: 'stayInBounds',
  addProseMirrorPlugins: () => [
    new Plugin({
      // However a text has grown so long. A colleague's change is cut by the colleague's editor.
      appendTransaction(transactions, before, { doc, tr }) {
        const from = doc.content.size > MAX_LAID_OUT ? before.doc.content.findDiffStart(doc.content) : null
        if (from === null || transactions.some(isChangeOrigin)) return null
        const to = before.doc.content.findDiffEnd(doc.content)!.b
        cutLongText(tr, Math.min(from, to), Math.max(from, to))
        return tr.docChanged ? tr : null
      },
      props: {
        transformPasted: withoutOversizedTables,
        // Of a vast note, the browser lays out only what is in sight.
        attributes: ({ doc }): Record<string, string> => (isVast(doc) ? { class: 'is-vast' } : {})
      }
    })
  ]
})

function isVast(doc: Node): boolean {
  return doc.content.size + LETTERS_PER_BREAK * doc.children.reduce((sum, block) => sum + breaksIn(block), 0) > VAST
}

/** An edit leaves all other blocks the same objects. */
function breaksIn(block: Node): number {
  const known = breaks.get(block)
  if (known !== undefined) return known
  const count = block.textBetween(0, block.content.size, '', '\n').split('\n').length - 1
  breaks.set(block, count)
  return count
}
