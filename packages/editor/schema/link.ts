import { Link } from '@tiptap/extension-link'

/** Endings of files that are countries or the like as well. */
const FILE_NAME = /^[^/:@]+\.(md|zip|mov|py|sh)$/i

/** The standard link. Others may have stored a class with one; drawn, it could lay the link over the whole window. */
export const link = Link.extend({
  addOptions() {
    const options = this.parent!()
    return { ...options, shouldAutoLink: (url) => !FILE_NAME.test(url) && options.shouldAutoLink(url) }
  },
  addAttributes() {
    return { ...this.parent?.(), class: { default: null, rendered: false, parseHTML: () => null } }
  }
}).configure({
  openOnClick: false,
  // Others may have stored anything as an address, and the standard link fails on what is no text.
  isAllowedUri: (url, { defaultValidate }) => !url || (typeof url === 'string' && defaultValidate(url))
})
