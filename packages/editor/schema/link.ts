import { PasteRule } from '@tiptap/core'
import { Link } from '@tiptap/extension-link'
import { Fragment, Slice } from '@tiptap/pm/model'
import { Plugin, Selection } from '@tiptap/pm/state'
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
  addPasteRules() {
    const { type } = this
    return this.parent!().map(
      ({ find, handler }) =>
        new PasteRule({
          find,
          handler(found) {
            // Words that look like an address become a link to just that. One that is named by its host keeps the whole.
            const { text, marks } = found.state.doc.nodeAt(found.range.from)!
            const { href } = type.isInSet(marks)?.attrs ?? {}
            return URL.canParse(href) && new URL(href).host === text ? undefined : handler(found)
          }
        })
    )
  },
  addProseMirrorPlugins() {
    const { editor, options, type } = this
    const pasting = new Plugin({
      props: {
        /**
         * Makes a link of selected words when a web address is pasted over them. Another address and whole lines are replaced, as all
         * words are by what is as much a name as an address, such as "monday.com".
         */
        handlePaste({ state: { doc, selection, tr }, dispatch }, _event, { content }) {
          // An address is often copied with the end of its line. One below a picture does not stand for the whole.
          const pasted = content
            .textBetween(0, content.size, '\n', ({ type }) => (type.name === 'image' ? '\uFFFC' : '\n'))
            .replaceAll(/^\n+|\n+$/g, '')
          if (selection.empty || !isAddress(pasted) || !options.shouldAutoLink(pasted)) return false
          const { href } = find(pasted)[0]!
          const selected = doc.textBetween(selection.from, selection.to, '\n')
          const isTitle = /^.+$/.test(selected) && !isAddress(selected)
          if (isTitle && /^https?:/i.test(pasted)) {
            // What is typed next stands behind them, as after any paste. A whole block can be selected, and its words end before it does.
            const { head } = Selection.near(doc.resolve(selection.to), -1)
            const goOnBehind = () => editor.chain().setTextSelection(head).unsetMark(type).run()
            return editor.commands.setLink({ href }) && goOnBehind()
          }
          let link = type.create({ href })
          // From a page it can bring its own.
          content.descendants(({ marks }) => void (link = type.isInSet(marks) ?? link))
          const address = type.schema.text(pasted, link.addToSet(selection.$from.marks()))
          dispatch(tr.replaceSelectionWith(address, false).setMeta('paste', true).setMeta('preventAutolink', true).scrollIntoView())
          return true
        },
        /** Keeps words that are pasted at the start of a line out of the link that stood there. Left alone, they would take it over. */
        clipboardTextParser(text, $from) {
          const marks = type.removeFromSet($from.marks())
          if ($from.parentOffset > 0 || marks.length === $from.marks().length) return null!
          const { paragraph } = type.schema.nodes
          const lines = text.split(/[\r\n]+/).map((line) => paragraph!.create(null, line ? type.schema.text(line, marks) : null))
          return new Slice(Fragment.from(lines), 0, 0)
        }
      }
    })
    return [...this.parent!(), pasting]
  }
}).configure({
  openOnClick: false,
  linkOnPaste: false,
  // Others may have stored anything as an address, and the standard link fails on what is no text.
  isAllowedUri: (url, { defaultValidate }) => !url || (typeof url === 'string' && defaultValidate(url))
})
