import { useEffect } from 'react'
import { isTextField, isUnseenField } from '#packages/ui/index.ts'

/** Command+K or Ctrl+K, anywhere but where the user types. */
export function useSearchShortcut(onToggle: () => void): void {
  useEffect(() => {
    const toggle = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== 'k' || !(event.metaKey || event.ctrlKey)) return
      if (isTextField(event.target) && !isUnseenField(event.target)) return
      event.preventDefault()
      onToggle()
    }
    document.addEventListener('keydown', toggle)
    return () => document.removeEventListener('keydown', toggle)
  }, [onToggle])
}
