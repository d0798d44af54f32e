import { useState, type FocusEvent } from 'react'

/** Whether the user is writing: from the first letter until the keyboard is elsewhere in the page. `area` goes to what surrounds the text. */
export function useWriting(onBegin: () => void) {
  const [isWriting, setIsWriting] = useState(false)
  const area = {
    onInput() {
      if (isWriting) return
      setIsWriting(true)
      onBegin()
    },
    onBlur({ currentTarget, relatedTarget }: FocusEvent) {
      // Whoever turns to another window comes back to the same caret.
      if (![relatedTarget, document.activeElement].some((focused) => currentTarget.contains(focused))) setIsWriting(false)
    }
  }
  return { isWriting, area }
}
