import { mergeAttributes } from '@tiptap/core'
import { HorizontalRule } from '@tiptap/extension-horizontal-rule'

/** The standard rule inside a block of its own, which is tall enough to be clicked. */
export const horizontalRule = HorizontalRule.extend({
  renderHTML() {
    return ['div', mergeAttributes(this.options.HTMLAttributes, { 'data-type': this.name }), ['hr']]
  }
})
