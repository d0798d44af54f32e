import { useEffect } from 'react'
import { isAtText } from '#packages/ui/index.ts'
import { returnToOpenNote, writeInOpenNote } from '../../features/notes/editing/type-ahead.ts'

const DIALOG = '[role="dialog"], [role="alertdialog"]'
const DOCK = '[data-testid="dock-shell"]'
const TOAST = '[data-sonner-toast]'
/** What is pressed in passing, such as the recording's controls. */
const LEAVES_KEYBOARD = '[data-leaves-keyboard]'

/**
 * Whoever writes or reads in a note goes on there after a press that gives the keyboard to nobody: on a margin, a gap, a button that is off,
 * a text that is only there to be read. So they do after one on a toast, or on anything marked `data-leaves-keyboard`.
 */
export function useStrayPresses(): void {
  useEffect(() => {
    addEventListener('mousedown', leaveKeyboard)
    // After the menu that the press closes, which gives the keyboard back to its writer.
    addEventListener('pointerdown', giveKeyboardBack)
    return () => {
      removeEventListener('mousedown', leaveKeyboard)
      removeEventListener('pointerdown', giveKeyboardBack)
    }
  }, [])
}

function leaveKeyboard(event: MouseEvent): void {
  if (event.target instanceof Element && event.target.closest(LEAVES_KEYBOARD)) event.preventDefault()
}

function giveKeyboardBack({ target }: PointerEvent): void {
  const writer = document.activeElement
  if (!(target instanceof Element && isAtText(writer)) || writer.closest(DIALOG)) return
  // A press beside a title or the chat is how one leaves them, and then the note is next.
  const isBesideChat = writer.closest(DOCK) !== null && !target.closest(DOCK)
  const isLeft = !target.closest(TOAST)
  const giveBack = () => {
    const isTaken = !document.activeElement?.matches(`body, ${TOAST}, ${TOAST} *`)
    // What was selected is about to be copied.
    if (isTaken || String(getSelection()).trim() !== '') return
    if (isLeft && isBesideChat) returnToOpenNote()
    else if (isLeft && writer instanceof HTMLInputElement) writeInOpenNote()
    // A preparation is written in as well, and is no note.
    else if (!writer.isContentEditable || !writeInOpenNote()) writer.focus({ preventScroll: true })
  }
  addEventListener('pointerup', giveBack, { once: true })
}
