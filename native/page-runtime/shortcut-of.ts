import { shortcutKey } from '#packages/shortcut-key/shortcut-key.ts'

/** The keys of an event in the order "Control+Command+Shift+Alt+D". */
export function shortcutOf(event: KeyboardEvent): string {
  const { ctrlKey, metaKey, altKey, shiftKey } = event
  return [ctrlKey && 'Control', metaKey && 'Command', shiftKey && 'Shift', altKey && 'Alt', shortcutKey(event)].filter(Boolean).join('+')
}
