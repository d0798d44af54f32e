import { useEffect } from 'react'
import { isInTextEntry } from './is-in-text-entry.ts'

/** Command+K or Ctrl+K, anywhere but where the user types. */
export function useSearchShortcut(onToggle: () => void): void {
  useEffect(() => {
    const toggle = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== 'k' || !(event.metaKey || event.ctrlKey) || isInTextEntry(event)) return
      event.preventDefault()
      onToggle()
    }
    document.addEventListener('keydown', toggle)
    return () => document.removeEventListener('keydown', toggle)
  }, [onToggle])
}
