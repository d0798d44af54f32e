import { useEffect, useEffectEvent } from 'react'
import { flushSync } from 'react-dom'
import { isTextField, isUnseenField } from '#packages/ui/index.ts'

const OPEN_DIALOG = ':is([role="dialog"], [role="alertdialog"])[data-state="open"]'
const POPOVER = '[data-radix-popper-content-wrapper]'

interface SearchShortcut {
  isOpen: boolean
  onOpenChange: (isOpen: boolean) => void
  /** The sidebar that lies over the page names the shortcut itself, and makes way for the search. */
  closeSidebar: () => void
}

/** Command+K or Ctrl+K, anywhere but where the user types or has another dialog to close first. */
export function useSearchShortcut({ isOpen, onOpenChange, closeSidebar }: SearchShortcut): void {
  const toggle = useEffectEvent((event: KeyboardEvent) => {
    if (event.key.toLowerCase() !== 'k' || !(event.metaKey || event.ctrlKey)) return
    if (isTextField(event.target) && !isUnseenField(event.target)) return
    flushSync(closeSidebar)
    if (!isOpen && isAnswerAwaited()) return
    event.preventDefault()
    onOpenChange(!isOpen)
  })
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => toggle(event)
    document.addEventListener('keydown', onKeyDown)
    return () => document.removeEventListener('keydown', onKeyDown)
  }, [])
}

/** A popover has the role of a dialog, too, but goes by itself when one opens. */
function isAnswerAwaited(): boolean {
  return [...document.querySelectorAll(OPEN_DIALOG)].some((dialog) => !dialog.closest(POPOVER))
}
