import { useEffect } from 'react'
import { isTextField } from '#packages/ui/index.ts'
import { returnToOpenNote } from '../../features/notes/editing/type-ahead.ts'

const TAKES_PRESS =
  'a, :is(button, input, select, textarea):not(:disabled), label, summary, audio, video, iframe, [tabindex], [draggable="true"], [contenteditable]:not([contenteditable="false"])'
const DIALOG = '[role="dialog"], [role="alertdialog"]'
const DOCK = '[data-testid="dock-shell"]'
const TOAST = '[data-sonner-toast]'
/** What is pressed in passing, such as the recording's controls. */
const LEAVES_KEYBOARD = '[data-leaves-keyboard]'

/**
 * Whoever writes goes on writing after a press on a margin, a gap, a button that is off, a toast, a text that is only there to be
 * read, or anything marked `data-leaves-keyboard`.
 */
export function useStrayPresses(): void {
  useEffect(() => {
    // What is off gets no event of the mouse.
    const onPointerDown = (event: PointerEvent) => isOff(event.target) && keepKeyboard(event)
    document.addEventListener('pointerdown', onPointerDown)
    document.addEventListener('mousedown', keepKeyboard)
    return () => {
      document.removeEventListener('pointerdown', onPointerDown)
      document.removeEventListener('mousedown', keepKeyboard)
    }
  }, [])
}

function keepKeyboard(event: MouseEvent): void {
  const writer = document.activeElement
  const { target } = event
  if (!(target instanceof Element)) return
  if (target.closest(LEAVES_KEYBOARD)) return event.preventDefault()
  if (event.defaultPrevented || !(writer instanceof HTMLElement) || !isTextField(writer) || writer.closest(DIALOG)) return
  const isOnToast = target.closest(TOAST) !== null
  if (!isOnToast && target.closest(TAKES_PRESS)) return

  // A press beside a title or the chat is how one leaves them, and then the note is next.
  const leaves = !isOnToast && (writer instanceof HTMLInputElement || (writer.closest(DOCK) !== null && !target.closest(DOCK)))
  if (target.closest('button') || isOff(target) || !hasText(target)) {
    if (!leaves || returnToOpenNote()) event.preventDefault()
    return
  }
  const giveBack = () => {
    if (!document.activeElement?.matches(`body, ${TOAST}`) || String(getSelection()).trim() !== '') return
    if (leaves || writer.isContentEditable) returnToOpenNote()
    else writer.focus({ preventScroll: true })
  }
  // Until then it may be selected.
  document.addEventListener('pointerup', giveBack, { once: true })
}

const isOff = (target: EventTarget | null) => target instanceof Element && target.closest(':disabled') !== null

const hasText = (element: Element) => Array.from(element.childNodes).some((node) => node instanceof Text && node.data.trim() !== '')
