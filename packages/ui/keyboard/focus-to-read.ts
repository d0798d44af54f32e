import { isTextField } from './is-text-field.ts'

const DIALOG = '[role="dialog"], [role="alertdialog"]'

/**
 * Gives the keyboard to a part of the page that is only read, so that it scrolls. Whatever takes it for a while, such as a menu, can give it
 * back, until somebody writes: a press on that part is no reason to leave a text.
 */
export function focusToRead(element: HTMLElement): void {
  element.tabIndex = -1
  element.focus({ preventScroll: true })
  // What is dictated would go to the text field where the caret was.
  getSelection()?.collapse(element, 0)
  const leave = () => {
    const { activeElement } = document
    if (!isTextField(activeElement) || activeElement?.closest(DIALOG)) return
    removeEventListener('pointerdown', leave, true)
    element.removeAttribute('tabindex')
  }
  addEventListener('pointerdown', leave, true)
}

/** Whether somebody writes there, or reads a text, around which they have the keyboard. */
export function isAtText(element: Element | null): element is HTMLElement {
  return element instanceof HTMLElement && (isTextField(element) || element.querySelector(':scope > [contenteditable]') !== null)
}
