import { Image } from '@tiptap/extension-image'

/** The standard image, which can also stand at the left, in the centre or at the right. */
export const image = Image.extend({
  addAttributes() {
    return { ...this.parent?.(), 'data-align': { default: null } }
  },
  // A picture that is typed as Markdown would stay selected, and the next letter take its place.
  addInputRules: () => []
})
