import { Image } from '@tiptap/extension-image'

/** The standard image, which can also stand at the left, in the centre or at the right. */
export const image = Image.extend({
  addAttributes() {
    return { ...this.parent?.(), 'data-align': { default: null } }
  }
})
