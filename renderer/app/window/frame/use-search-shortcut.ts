import { useEffect, useEffectEvent } from 'react'
import { flushSync } from 'react-dom'
import { shortcutKey } from '#packages/shortcut-key/shortcut-key.ts'
import { isTextField, isUnseenField } from '#packages/ui/index.ts'

const OPEN_QUESTION = '[role="alertdialog"][data-state="open"]'

interface SearchShortcut {
  isOpen: boolean
  onOpenChange: (isOpen: boolean) => void
  /** The sidebar that lies over the page names the shortcut itself, and makes way for the search. */
  closeSidebar: () => void
}

/** Command+K or Ctrl+K, anywhere but where the user types or has a question to answer first. */
export function useSearchShortcut({ isOpen, onOpenChange, closeSidebar }: SearchShortcut): void {
  const toggle = useEffectEvent((event: KeyboardEvent) => {
    if (!(event.metaKey || event.ctrlKey) || shortcutKey(event) !== 'K') return
    if (isTextField(event.target) && !isUnseenField(event.target)) return
    flushSync(closeSidebar)
    if (!isOpen && document.querySelector(OPEN_QUESTION)) return
    event.preventDefault()
    onOpenChange(!isOpen)
  })
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => toggle(event)
    document.addEventListener('keydown', onKeyDown)
    return () => document.removeEventListener('keydown', onKeyDown)
  }, [])
}
