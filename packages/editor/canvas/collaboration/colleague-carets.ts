import { CollaborationCaret } from '@tiptap/extension-collaboration-caret'
import { TextSelection } from '@tiptap/pm/state'
import type { DecorationSet, EditorView } from '@tiptap/pm/view'
import { yCursorPluginKey } from '@tiptap/y-tiptap'

/**
 * Has the word that an input method begins stand in a text node of its own until it is done, as a word in a new format does. The browser
 * breaks it off when a colleague's change draws the text node anew in which it stands. Within a format or a link that would itself do so.
 */
function standApart(view: EditorView): void {
  const { tr, selection, storedMarks } = view.state
  const { $from, $to, empty } = selection
  if (storedMarks || !(selection instanceof TextSelection) || !$from.sameParent($to)) return
  const marks = empty ? $from.marks() : $from.marksAcross($to)
  if (!marks?.length) view.dispatch((empty ? tr : tr.deleteSelection()).setStoredMarks([]))
}

/** The carets of colleagues. Those in the line where a word is being composed wait until it is done, since they would break it off, too. */
export const colleagueCarets = CollaborationCaret.extend({
  addProseMirrorPlugins() {
    const { editor } = this
    const plugins = this.parent?.() ?? []
    const { props } = plugins.find(({ spec }) => spec.key === yCursorPluginKey)!
    let pause: ReturnType<typeof setTimeout> | undefined

    // The editor says too early that nobody composes: where an input method takes out the first word of a format to write its final form, and
    // between two words, which some scripts begin at once. So the carets wait longer than the 20 ms in which it is itself done with a word.
    const stayAway = (view: EditorView) => {
      clearTimeout(pause)
      pause = setTimeout(() => {
        pause = undefined
        if (!view.isDestroyed && !view.composing) view.updateState(view.state)
      }, 30)
    }

    props.decorations = (state) => {
      const carets: DecorationSet = yCursorPluginKey.getState(state)!
      const { $from, $to } = state.selection
      return editor.view.composing || pause ? carets.remove(carets.find($from.start(), $to.end())) : carets
    }
    props.handleDOMEvents = { compositionstart: standApart, compositionupdate: stayAway, compositionend: stayAway }
    return plugins
  }
})
