import { InputRule, mergeAttributes } from '@tiptap/core'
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

  addInputRules: () => [
    new InputRule({
      // Only at the start of a word: "10:100:" is no emoji.
      find: /(?<!\w):([\w+-]+):$/,
      handler({ range, match: [, shortcode = ''], chain }) {
        if (!findLoadedEmoji(shortcode)) return null
        chain().deleteRange(range).setEmoji(shortcode).run()
      }
    })
  ]
})
