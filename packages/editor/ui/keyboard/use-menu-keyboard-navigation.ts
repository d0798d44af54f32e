import type { Editor } from '@tiptap/core'
import { useEffect, useEffectEvent, useState, type RefObject } from 'react'
import { isEditableContent, isTextField } from './key-target.ts'

export type MenuOrientation = 'vertical' | 'horizontal' | 'both'

const ARROW_STEPS: Record<MenuOrientation, Record<string, 1 | -1>> = {
  vertical: { ArrowUp: -1, ArrowDown: 1 },
  horizontal: { ArrowLeft: -1, ArrowRight: 1 },
  both: { ArrowUp: -1, ArrowDown: 1, ArrowLeft: -1, ArrowRight: 1 }
}

/** Where a key takes the selection among `count` items, from `index` (-1 for none). Nothing for a key that does not move it. */
export function indexAfterKey({ key, shiftKey }: KeyboardEvent, index: number, count: number, orientation: MenuOrientation) {
  if (key === 'Home') return 0
  if (key === 'End') return count - 1
  const step = key === 'Tab' ? (shiftKey ? -1 : 1) : ARROW_STEPS[orientation][key]
  if (!step) return undefined
  return index === -1 && step === -1 ? count - 1 : (index + step + count) % count
}

interface MenuNavigationOptions<Item> {
  /** Keys are read in this editor, so the caret stays in the document. */
  editor?: Editor | null
  /** Without an editor, keys are read in this element. */
  containerRef?: RefObject<HTMLElement | null>
  /** A new query starts the selection over. */
  query?: string
  items: readonly Item[]
  onSelect?: (item: Item) => void
  onClose?: () => void
  orientation?: MenuOrientation
  /** Where the selection starts: at no item when left out. */
  startIndex?: number
}

/** Keeps a selected index over the items of a menu, and moves it from the keyboard. */
export function useMenuKeyboardNavigation<Item>(options: MenuNavigationOptions<Item>) {
  const { editor, containerRef, query, items, onSelect, onClose, orientation = 'vertical', startIndex = -1 } = options
  const [selectedIndex, setSelectedIndex] = useState(startIndex)

  const [seenQuery, setSeenQuery] = useState(query)
  if (query !== seenQuery) {
    setSeenQuery(query)
    setSelectedIndex(startIndex)
  }

  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    // With one of these, a key moves the caret or belongs to the app.
    if (event.ctrlKey || event.metaKey || event.altKey) return
    if (items.length === 0 || event.isComposing || isTextField(event.target) || (!editor && isEditableContent(event.target))) return

    const nextIndex = indexAfterKey(event, selectedIndex, items.length, orientation)
    if (nextIndex === undefined && event.key !== 'Enter' && event.key !== 'Escape') return
    // With no item selected the user is still writing, and may want a new line, an indent or the start of this one.
    if (editor && selectedIndex === -1 && !/^(Arrow|Escape)/.test(event.key)) return
    // The editor leaves a key alone whose default is cancelled.
    event.preventDefault()

    const item = items[selectedIndex]
    if (nextIndex !== undefined) setSelectedIndex(nextIndex)
    else if (event.key === 'Escape') onClose?.()
    else if (item !== undefined) onSelect?.(item)
  })

  useEffect(() => {
    const element = editor && !editor.isDestroyed ? editor.view.dom : containerRef?.current
    const listening = new AbortController()
    element?.addEventListener('keydown', (event) => handleKey(event), { capture: true, signal: listening.signal })
    return () => listening.abort()
  }, [editor, containerRef])

  return { selectedIndex: items.length > 0 ? selectedIndex : undefined, setSelectedIndex }
}
