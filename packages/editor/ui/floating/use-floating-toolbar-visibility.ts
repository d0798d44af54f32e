/*
 * Tracks whether a floating toolbar suits the current selection. Each transaction and each press
 * on a selected node leads to the same judgement, which combines the caller's test with a flag
 * that hides the toolbar for nodes. A transaction can raise that flag, and only a press on the
 * selected node lowers it.
 */
import { isNodeSelection, type Editor, type EditorEvents } from '@tiptap/core'
import type { Selection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { HIDE_FLOATING_TOOLBAR_META } from '../../document/move-selection.ts'

interface ToolbarVisibilityOptions {
  editor: Editor | null
  isSelectionValid: (editor: Editor, selection: Selection) => boolean
  extraHideWhen?: boolean
}

/** Whether the selection calls for the floating toolbar. A node that was selected by its grip does not, until it is pressed itself. */
export function useFloatingToolbarVisibility({ editor, isSelectionValid, extraHideWhen = false }: ToolbarVisibilityOptions) {
  const [suitsSelection, setSuitsSelection] = useState(false)
  // A ref, since changing it need not render. Whoever changes it has to call judge afterwards.
  const hidesForNodes = useRef(false)

  // An effect event, so it uses the caller's latest test without the listeners being attached
  // again.
  const judge = useEffectEvent((editor: Editor) => {
    const { selection } = editor.state
    // Selected table cells never qualify, whatever the caller's test says. The flag counts for
    // node selections only, so selected text is judged as usual while it is up.
    const isHidden = selection instanceof CellSelection || (isNodeSelection(selection) && hidesForNodes.current)
    setSuitsSelection(!isHidden && isSelectionValid(editor, selection))
  })

  useEffect(() => {
    if (!editor || editor.isDestroyed) return
    const { view } = editor

    const followTransaction = ({ transaction }: EditorEvents['transaction']) => {
      // Raised before judging, so the toolbar does not appear for this very transaction.
      if (transaction.getMeta(HIDE_FLOATING_TOOLBAR_META)) hidesForNodes.current = true
      judge(editor)
    }
    const followPress = ({ target }: PointerEvent) => {
      const { selection } = editor.state
      // Only a press inside a node that is already selected counts. The press that first selects
      // it leaves the flag as it was.
      if (!isNodeSelection(selection) || !view.nodeDOM(selection.from)?.contains(target as Node)) return
      hidesForNodes.current = false
      judge(editor)
    }

    // The selection may predate the listeners, and no transaction need follow.
    judge(editor)
    editor.on('transaction', followTransaction)
    view.dom.addEventListener('pointerdown', followPress, true)
    return () => {
      editor.off('transaction', followTransaction)
      view.dom.removeEventListener('pointerdown', followPress, true)
    }
  }, [editor])

  return { shouldShow: suitsSelection && !extraHideWhen }
}
