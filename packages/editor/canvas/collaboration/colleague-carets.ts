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
    const plugins = this.parent?.() ?? []
    const { props } = plugins.find(({ spec }) => spec.key === yCursorPluginKey)!
    let writer: EditorView | undefined
    let wordEnd: ReturnType<typeof setTimeout> | undefined

    props.decorations = (state) => {
      const carets: DecorationSet = yCursorPluginKey.getState(state)!
      const { $from, $to } = state.selection
      return writer?.composing || wordEnd ? carets.remove(carets.find($from.start(), $to.end())) : carets
    }
    props.handleDOMEvents = {
      compositionstart(view) {
        writer = view
        standApart(view)
      },
      compositionend(view) {
        // The editor itself takes 20 ms to be done with the word. In some scripts the next one has begun by then, so the carets stay away.
        clearTimeout(wordEnd)
        wordEnd = setTimeout(() => {
          wordEnd = undefined
          if (!view.isDestroyed && !view.composing) view.updateState(view.state)
        }, 30)
      }
    }
    return plugins
  }
})
