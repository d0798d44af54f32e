const TEXT_FIELD = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])'

/** Whether the user types there: in the target of a key, or in what has the focus. */
export function isTextField(element: EventTarget | null): boolean {
  return element instanceof Element && element.closest(TEXT_FIELD) !== null
}
