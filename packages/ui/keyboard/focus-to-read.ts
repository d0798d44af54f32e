/**
 * Gives the keyboard to a part of the page that is only read, so that it scrolls. Only until something else takes it, which a press on that
 * part is then no reason to leave.
 */
export function focusToRead(element: HTMLElement): void {
  element.tabIndex = -1
  element.focus({ preventScroll: true })
  // What is dictated would go to the text field where the caret was.
  getSelection()?.collapse(element, 0)
  const leave = ({ target }: FocusEvent) => {
    if (target === element) return
    removeEventListener('focusin', leave)
    element.removeAttribute('tabindex')
  }
  addEventListener('focusin', leave)
}
