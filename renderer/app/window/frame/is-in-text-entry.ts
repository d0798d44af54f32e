const TEXT_ENTRY_SELECTOR = 'input, textarea, select, [contenteditable="true"], [contenteditable="plaintext-only"]'

/** Whether an event comes from where the user types. */
export function isInTextEntry({ target }: Event): boolean {
  return target instanceof Element && target.closest(TEXT_ENTRY_SELECTOR) !== null
}
