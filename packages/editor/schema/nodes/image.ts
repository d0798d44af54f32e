import { InputRule } from '@tiptap/core'
import { Image } from '@tiptap/extension-image'
import { Selection } from '@tiptap/pm/state'

/** The standard image, which can also stand at the left, in the centre or at the right. */
export const image = Image.extend({
  addAttributes() {
    return { ...this.parent?.(), 'data-align': { default: null } }
  },

  /** A picture that is typed as Markdown would stay selected, and the next letter take its place. The text goes on below it. */
  addInputRules() {
    return (this.parent?.() ?? []).map(
      ({ find, handler }) =>
        new InputRule({
          find,
          handler(props) {
            void handler(props)
            const { range, state } = props
            const end = state.tr.mapping.map(range.to)
            const $end = state.tr.doc.resolve(end)
            if (!$end.parent.isTextblock && !$end.nodeAfter?.isTextblock) state.tr.insert(end, state.schema.nodes.paragraph!.create())
            state.tr.setSelection(Selection.near(state.tr.doc.resolve(end)))
          }
        })
    )
  }
})
