import type { Editor } from '@tiptap/core'
import { keydownHandler } from '@tiptap/pm/keymap'
import { useEffect, useEffectEvent } from 'react'
import { useIsNarrowViewport } from '#packages/ui/index.ts'
import { hasFocusWithin } from '../floating/editor-focus.ts'
import { isEditableContent } from './key-target.ts'

/** "mod+shift+backspace" as the editor's key maps write it: "mod-shift-Backspace". */
const toKeyName = (shortcutKeys: string) =>
  shortcutKeys.replace(/(?<=^|\+)[a-z](?=[a-z]+$)/, (first) => first.toUpperCase()).replaceAll('+', '-')

/** Runs an action on a shortcut in the editor or its toolbars, while the component is there. In narrow windows, not within the text. */
export function useHotkey(editor: Editor | null, shortcutKeys: string | undefined, action: () => void): void {
  const isNarrow = useIsNarrowViewport()
  const run = useEffectEvent(action)

  useEffect(() => {
    if (!editor || !shortcutKeys) return
    const matches = keydownHandler({ [toKeyName(shortcutKeys)]: () => true })
    const handleKey = (event: KeyboardEvent) => {
      if (editor.isDestroyed || !hasFocusWithin(editor) || (isNarrow && isEditableContent(event.target)) || !matches(editor.view, event))
        return
      event.preventDefault()
      run()
    }
    // Ahead of the editor, which would otherwise also run what it has on the same keys.
    document.addEventListener('keydown', handleKey, true)
    return () => document.removeEventListener('keydown', handleKey, true)
  }, [editor, shortcutKeys, isNarrow])
}
