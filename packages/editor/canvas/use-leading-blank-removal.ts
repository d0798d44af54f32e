import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { useEffect } from 'react'
import type { Awareness } from 'y-protocols/awareness'

/** Where the first block that is no empty paragraph begins, or nothing while there is none. */
function startOfContent(doc: Node): number | undefined {
  let position = 0
  for (const block of doc.children) {
    if (block.type.name !== 'paragraph' || block.content.size > 0) return position
    position += block.nodeSize
  }
  return undefined
}

/** Whether somebody else has the note open. Carets do not tell: a colleague who writes in a draft of the note shows none. */
const hasCompany = (awareness: Awareness) => [...awareness.getStates().keys()].some((id) => id !== awareness.clientID)

/** Removes the empty paragraphs above the first content, once, as soon as there is content. */
export function useLeadingBlankRemoval(editor: Editor, awareness: Awareness, isEnabled: boolean): void {
  useEffect(() => {
    if (!isEnabled) return
    let isArmed = true

    function disarm() {
      isArmed = false
      editor.off('update', checkSoon)
    }

    function check() {
      const start = isArmed && !editor.isDestroyed ? startOfContent(editor.state.doc) : undefined
      if (start === undefined) return
      disarm()
      // Somebody else may have made room there and be about to type, and their words would go with the paragraph.
      if (start > 0 && editor.isEditable && !hasCompany(awareness)) editor.view.dispatch(editor.state.tr.delete(0, start))
    }

    // While the binding applies a remote change it writes nothing to the shared document.
    const checkSoon = () => queueMicrotask(check)

    editor.on('update', checkSoon)
    checkSoon()
    return disarm
  }, [editor, awareness, isEnabled])
}
