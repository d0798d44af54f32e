import { PasteRule } from '@tiptap/core'
import { Link } from '@tiptap/extension-link'
import { Fragment, Slice, type Mark, type MarkType } from '@tiptap/pm/model'
import { Plugin, Selection } from '@tiptap/pm/state'
import { find, test as isAddress } from 'linkifyjs'

/** Endings of files that are countries or the like as well. */
const FILE_NAME = /^[^/:@]+\.(md|zip|mov|py|sh)$/i

/** The link of pasted words, unless it is one to "#", which leads nowhere. */
function leadingLink(type: MarkType, marks: readonly Mark[]): Mark | undefined {
  const link = type.isInSet(marks)
  return link && /^\w+:.*[^#]$/.test(link.attrs.href) ? link : undefined
}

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
            const { marks } = found.state.doc.nodeAt(found.range.from)!
            return leadingLink(type, marks) ? undefined : handler(found)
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
          let link = type.create({ href: find(pasted)[0]!.href })
          // From a page it can bring its own.
          content.descendants(({ marks }) => void (link = leadingLink(type, marks) ?? link))
          const selected = doc.textBetween(selection.from, selection.to, '\n')
          const isTitle = /^.+$/.test(selected) && !isAddress(selected)
          if (isTitle && /^https?:/i.test(pasted)) {
            // What is typed next stands behind them, as after any paste. A whole block can be selected, and its words end before it does.
            const { head } = Selection.near(doc.resolve(selection.to), -1)
            const goOnBehind = () => editor.chain().setTextSelection(head).unsetMark(type).run()
            return editor.commands.setLink({ href: link.attrs.href }) && goOnBehind()
          }
          const address = type.schema.text(pasted, link.addToSet(selection.$from.marks()))
          dispatch(tr.replaceSelectionWith(address, false).setMeta('paste', true).setMeta('preventAutolink', true).scrollIntoView())
          return true
        },
        /**
         * Keeps addresses, and words that are pasted at the start of a line, out of the link that stood there. Left alone, they would take
         * it over.
         */
        clipboardTextParser(text, $from) {
          const marks = type.removeFromSet($from.marks())
          const isInLink = marks.length < $from.marks().length
          if (!isInLink || ($from.parentOffset > 0 && !find(text).some(({ value }) => options.shouldAutoLink(value)))) return null!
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
