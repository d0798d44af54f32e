import type { Editor } from '@tiptap/core'
import { useEffect, type RefObject } from 'react'
import { caretBehindText } from '../../document/move-selection.ts'
import { isEditableContent, isTextField } from './key-target.ts'
import { indexAfterKey } from './use-menu-keyboard-navigation.ts'

const ITEM = ':is(button, [role="button"], [tabindex="0"]):not([disabled])'
/** Some popovers are drawn inside their toolbar, and have keys of their own. */
const POPOVER = '.editor-popover, [role="dialog"], [role="menu"], [role="listbox"]'

/**
 * Moves the focus among the enabled buttons of a toolbar, from wherever it is. Enter presses the focused one.
 * Alt+F10 in the editor's text leads to the toolbar, and Escape back.
 */
export function useToolbarKeyboardNavigation(containerRef: RefObject<HTMLElement | null>, editor: Editor | null): void {
  useEffect(() => {
    const toolbar = containerRef.current
    if (!toolbar) return
    const isInPopover = (element: Element) => toolbar.contains(element.closest(POPOVER))
    const findItems = () => [...toolbar.querySelectorAll<HTMLElement>(ITEM)].filter((item) => !isInPopover(item))

    const handleKey = (event: KeyboardEvent) => {
      const { target } = event
      if (!(target instanceof HTMLElement) || event.isComposing || isTextField(target) || isEditableContent(target) || isInPopover(target))
        return
      if (event.key === 'Escape' && editor) {
        // It would also close what is around the editor, or its page.
        event.stopPropagation()
        // Without a selection the floating toolbar closes.
        editor.view.dispatch(editor.state.tr.setSelection(caretBehindText(editor.state.selection.$to)))
        return editor.view.focus()
      }
      const items = findItems()
      if (items.length === 0) return

      const index = items.indexOf(target)
      const nextIndex = indexAfterKey(event, index, items.length, 'horizontal')
      if (nextIndex === undefined && event.key !== 'Enter') return
      event.preventDefault()
      if (nextIndex === undefined) items[index]?.click()
      else items[nextIndex]?.focus()
    }

    const enter = (event: KeyboardEvent) => {
      if (event.key !== 'F10' || !event.altKey) return
      event.preventDefault()
      findItems()[0]?.focus()
    }

    const listening = new AbortController()
    const options = { capture: true, signal: listening.signal }
    if (editor && !editor.isDestroyed) editor.view.dom.addEventListener('keydown', enter, options)
    toolbar.addEventListener('keydown', handleKey, options)
    toolbar.addEventListener('focus', ({ target }) => (target as Element).setAttribute('data-focus-visible', 'true'), options)
    toolbar.addEventListener('blur', ({ target }) => (target as Element).removeAttribute('data-focus-visible'), options)
    return () => listening.abort()
  }, [containerRef, editor])
}
