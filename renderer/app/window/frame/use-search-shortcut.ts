import { useEffect } from 'react'
import { isTextField, isUnseenField } from '#packages/ui/index.ts'

/** What dims the page behind a dialog or a question. */
const OPEN_MODAL = ':is([data-testid="dialog-overlay"], [data-testid="alert-dialog-overlay"])[data-state="open"]'

/** Command+K or Ctrl+K, anywhere but where the user types or has another dialog to close first. */
export function useSearchShortcut(isOpen: boolean, onOpenChange: (isOpen: boolean) => void): void {
  useEffect(() => {
    const toggle = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== 'k' || !(event.metaKey || event.ctrlKey)) return
      if (isTextField(event.target) && !isUnseenField(event.target)) return
      if (!isOpen && document.querySelector(OPEN_MODAL)) return
      event.preventDefault()
      onOpenChange(!isOpen)
    }
    document.addEventListener('keydown', toggle)
    return () => document.removeEventListener('keydown', toggle)
  }, [isOpen, onOpenChange])
}
