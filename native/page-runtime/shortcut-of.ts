/** The keys of an event in the order "Control+Command+Shift+Alt+D". */
export function shortcutOf({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): string {
  // On a keyboard without Latin letters, the browser goes by where a key lies.
  const name = key.length > 1 ? key : key > '~' ? code.replace('Key', '') : key.toUpperCase()
  return [ctrlKey && 'Control', metaKey && 'Command', shiftKey && 'Shift', altKey && 'Alt', name].filter(Boolean).join('+')
}
