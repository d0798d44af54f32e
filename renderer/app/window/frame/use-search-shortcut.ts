import { useEffect } from 'react'
import { isTextField, isUnseenField } from '#packages/ui/index.ts'

const OPEN_QUESTION = '[role="alertdialog"][data-state="open"]'

/** Command+K or Ctrl+K, anywhere but where the user types or has a question to answer first. */
export function useSearchShortcut(onToggle: () => void): void {
  useEffect(() => {
    const toggle = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== 'k' || !(event.metaKey || event.ctrlKey)) return
      if (isTextField(event.target) && !isUnseenField(event.target)) return
      if (document.querySelector(OPEN_QUESTION)) return
      event.preventDefault()
      onToggle()
    }
    document.addEventListener('keydown', toggle)
    return () => document.removeEventListener('keydown', toggle)
  }, [onToggle])
}
