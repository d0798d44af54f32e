import { InputRule, mergeAttributes, type Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { emoji } from '../../schema/nodes/emoji.ts'
import { findLoadedEmoji, loadEmojis } from './emoji-list.ts'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    emoji: { setEmoji: (shortcode: string) => ReturnType }
  }
}

const textOf = (name: string) => findLoadedEmoji(name)?.emoji ?? `:${name}:`

/** A few emoji are no characters and have only a picture. */
function draw(name: string): string | HTMLElement {
  const item = findLoadedEmoji(name)
  if (item?.emoji || !item?.fallbackImage) return textOf(name)
  return Object.assign(document.createElement('img'), { src: item.fallbackImage, alt: `:${name}:`, draggable: false })
}

/** Puts an emoji in place of its typed short code once the list is there, however fast the user has typed on. */
async function convertLater(editor: Editor, start: number, shortcode: string): Promise<void> {
  const typed = `:${shortcode}:`
  const follow = ({ transaction }: { transaction: Transaction }) => (start = transaction.mapping.map(start))
  editor.on('transaction', follow)
  await loadEmojis().catch(() => [])
  editor.off('transaction', follow)
  const item = findLoadedEmoji(shortcode)
  if (editor.isDestroyed || !item) return
  const { doc, tr, schema } = editor.state
  const end = start + typed.length
  if (end > doc.content.size || doc.textBetween(start, end) !== typed) return
  editor.view.dispatch(tr.replaceWith(start, end, schema.nodes.emoji!.create({ name: item.name })))
}

export const emojiWithView = emoji.extend({
  renderHTML: ({ node, HTMLAttributes }) => ['span', mergeAttributes(HTMLAttributes, { 'data-type': 'emoji' }), textOf(node.attrs.name)],
  renderText: ({ node }) => textOf(node.attrs.name),

  addNodeView:
    () =>
    ({ node }) => {
      const { name } = node.attrs
      const dom = document.createElement('span')
      Object.assign(dom.dataset, { type: 'emoji', name })
      const show = () => dom.replaceChildren(draw(name))
      if (findLoadedEmoji(name)) show()
      // Without the list, the name is shown.
      else loadEmojis().then(show, show)
      return { dom }
    },

  addCommands() {
    return {
      setEmoji:
        (shortcode) =>
        ({ tr, dispatch }) => {
          const item = findLoadedEmoji(shortcode)
          if (!item) return false
          const marks = tr.storedMarks ?? tr.selection.$from.marks()
          // The shared document keeps no marks on nodes, so they pass over the emoji to the text that follows.
          if (dispatch) tr.replaceSelectionWith(this.type.create({ name: item.name }), false).setStoredMarks(marks)
          return true
        }
    }
  },

  addInputRules() {
    return [
      new InputRule({
        // Only at the start of a word: "10:100:" is no emoji.
        find: /(?<!\w):([\w+-]+):$/,
        handler: ({ range, match: [, shortcode = ''], chain }) => {
          if (findLoadedEmoji(shortcode)) return void chain().deleteRange(range).setEmoji(shortcode).run()
          void convertLater(this.editor, range.from, shortcode)
          return null
        }
      })
    ]
  }
})
