/** Gives the keyboard to a part of the page that is only read, so that it scrolls. Only until the next press: one there is no reason to leave a text. */
export function focusToRead(element: HTMLElement): void {
  element.tabIndex = -1
  element.focus({ preventScroll: true })
  // What is dictated would go to the text field where the caret was.
  getSelection()?.collapse(element, 0)
  addEventListener('pointerdown', () => element.removeAttribute('tabindex'), { capture: true, once: true })
}
