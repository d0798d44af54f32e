import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import { hasFocusWithin } from '../../ui/floating/editor-focus.ts'

/** The focus is nowhere for a moment on its way from a closing menu back to the text. */
const LEAVE_DELAY_MS = 100

/** Whether the user is at work in this editor or its toolbar. A collaborator's change, which also moves the selection, does not count. */
export function useIsEngaged(editor: Editor): boolean {
  const [isEngaged, setIsEngaged] = useState(() => !editor.isDestroyed && hasFocusWithin(editor))

  useEffect(() => {
    let timer: number | undefined
    const isWithin = () => !editor.isDestroyed && hasFocusWithin(editor)
    function follow() {
      clearTimeout(timer)
      if (isWithin()) setIsEngaged(true)
      else timer = window.setTimeout(() => setIsEngaged(isWithin()), LEAVE_DELAY_MS)
    }

    const listening = new AbortController()
    for (const type of ['focusin', 'focusout']) document.addEventListener(type, follow, listening)
    return () => {
      listening.abort()
      clearTimeout(timer)
    }
  }, [editor])

  return isEngaged
}
