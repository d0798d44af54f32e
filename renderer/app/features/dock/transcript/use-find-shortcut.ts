/*
 * While enabled, listens for key presses on the window and calls `onFind` in place of the
 * browser's own search.
 */
import { useEffect, useEffectEvent } from 'react'
import { shortcutKey } from '#packages/shortcut-key/shortcut-key.ts'

/** Takes Command+F or Control+F over, unless it is meant for a dialog. */
export function useFindShortcut(isEnabled: boolean, onFind: () => void): void {
  // Calls the latest `onFind` without being a dependency, so a new function at each render doesn't
  // register the listener again.
  const find = useEffectEvent(onFind)
  useEffect(() => {
    if (!isEnabled) return undefined
    const onKeyDown = (event: KeyboardEvent) => {
      if (!isFindShortcut(event)) return
      event.preventDefault()
      find()
    }
    addEventListener('keydown', onKeyDown)
    return () => removeEventListener('keydown', onKeyDown)
  }, [isEnabled])
}

function isFindShortcut(event: KeyboardEvent): boolean {
  const { metaKey, ctrlKey, shiftKey, altKey, defaultPrevented, isComposing, target } = event
  if (!(metaKey || ctrlKey) || shiftKey || altKey || shortcutKey(event) !== 'F' || defaultPrevented || isComposing) return false
  // `closest` also matches the target itself. The target may be the window or document, which have
  // no `closest`.
  return !(target instanceof Element && target.closest('[role="dialog"], [role="alertdialog"]'))
}
