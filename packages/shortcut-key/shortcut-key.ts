const SIGNS: Record<string, string> = { Comma: ',', Period: '.' }

/**
 * What a key counts as in a shortcut, such as "K" or ",": what it writes. On a keyboard without Latin letters it is what an English one has in
 * its place, as browsers take it, too.
 */
export function shortcutKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  if (key.length > 1) return key
  return key > '~' ? (SIGNS[code] ?? code.replace('Key', '')) : key.toUpperCase()
}
