import { mergeAttributes } from '@tiptap/core'
import { Highlight } from '@tiptap/extension-highlight'

/** The highlight as a styled span, which every mail program shows. */
export const SpanHighlight = Highlight.extend({
  addAttributes() {
    if (!this.options.multicolor) return {}
    return {
      color: {
        default: null,
        parseHTML: (element) => element.getAttribute('data-color') || element.style.backgroundColor || null,
        // Pasted text may bring anything in `data-color`, and a semicolon would begin a style of its own.
        renderHTML: ({ color }) => (color && !color.includes(';') ? { 'data-color': color, style: `background-color: ${color}` } : {})
      }
    }
  },

  // The same span may also set the text's colour or font, which another mark reads.
  parseHTML: () => [{ tag: 'mark' }, { tag: 'span', consuming: false, getAttrs: ({ style }) => (style.backgroundColor ? {} : false) }],

  renderHTML({ HTMLAttributes }) {
    return ['span', mergeAttributes(this.options.HTMLAttributes, HTMLAttributes), 0]
  }
})
