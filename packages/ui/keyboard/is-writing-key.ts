/** Whether a key writes something where there is text: no shortcut, and none that only moves the caret. */
export function isWritingKey({ key, ctrlKey, altKey, metaKey }: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'altKey' | 'metaKey'>): boolean {
  if (metaKey || (ctrlKey && !altKey)) return false
  // "Process" is a key that an input method takes, "Dead" the accent of the next letter.
  return key.length === 1 || ['Process', 'Dead', 'Enter'].includes(key)
}
