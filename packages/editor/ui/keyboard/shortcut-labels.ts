/**
 * Turns a shortcut text into the labels of its keys, with glyphs on a Mac and words elsewhere. On
 * a Mac "mod+shift+h" gives ⌘, ⇧ and H. The names here are in lower case, because the lookup
 * lowers the key first.
 */
const MAC_KEY_GLYPHS: Record<string, string> = {
  mod: '⌘',
  command: '⌘',
  meta: '⌘',
  ctrl: '⌃',
  control: '⌃',
  alt: '⌥',
  option: '⌥',
  shift: '⇧',
  backspace: 'Del',
  delete: '⌦',
  enter: '⏎',
  escape: '⎋',
  capslock: '⇪'
}

/**
 * Without a navigator, as on a server, the answer is no.
 */
export const isMacPlatform = () => typeof navigator !== 'undefined' && navigator.platform.toLowerCase().includes('mac')

export function displayShortcutKey(key: string, isMac: boolean, capitalize = true): string {
  if (isMac) return MAC_KEY_GLYPHS[key.toLowerCase()] ?? (capitalize ? key.toUpperCase() : key)
  return capitalize ? key.charAt(0).toUpperCase() + key.slice(1) : key
}

/** The keys of a shortcut text such as "mod+shift+h", as they are shown on this machine. */
export function shortcutKeyLabels({
  shortcutKeys,
  delimiter = '+',
  capitalize = true
}: {
  shortcutKeys?: string
  delimiter?: string
  capitalize?: boolean
}): string[] {
  // A missing or empty text gives no labels.
  return shortcutKeys ? shortcutKeys.split(delimiter).map((key) => displayShortcutKey(key.trim(), isMacPlatform(), capitalize)) : []
}
