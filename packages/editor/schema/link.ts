import { Link } from '@tiptap/extension-link'
import { Plugin } from '@tiptap/pm/state'
import { find, test as isAddress } from 'linkifyjs'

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
  },
  addProseMirrorPlugins() {
    const { editor, options, type } = this
    /**
     * Makes a link of selected words when a web address is pasted over them. Another address and whole lines are replaced, as all
     * words are by what is as much a name as an address, such as "monday.com".
     */
    const pastedAddress = new Plugin({
      props: {
        handlePaste({ state: { doc, selection, tr }, dispatch }, { clipboardData }, { content }) {
          const pasted = content.textBetween(0, content.size)
          if (selection.empty || !isAddress(pasted) || !options.shouldAutoLink(pasted)) return false
          const { href } = find(pasted)[0]!
          const selected = doc.textBetween(selection.from, selection.to, '\n')
          const isTitle = !selected.includes('\n') && !isAddress(selected)
          if (isTitle && /^https?:/i.test(pasted)) return editor.commands.setLink({ href })
          // From a page it brings its own link.
          if (clipboardData?.getData('text/html')) return false
          const address = type.schema.text(pasted, type.create({ href }).addToSet(selection.$from.marks()))
          dispatch(tr.replaceSelectionWith(address, false).setMeta('paste', true).setMeta('preventAutolink', true).scrollIntoView())
          return true
        }
      }
    })
    return [...this.parent!(), pastedAddress]
  }
}).configure({
  openOnClick: false,
  linkOnPaste: false,
  // Others may have stored anything as an address, and the standard link fails on what is no text.
  isAllowedUri: (url, { defaultValidate }) => !url || (typeof url === 'string' && defaultValidate(url))
})
