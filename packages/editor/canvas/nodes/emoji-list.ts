import type { EmojiItem } from '@tiptap/extension-emoji'

let emojis: EmojiItem[] | undefined

/** Every emoji that a note knows. The list is large, and loads when the first emoji is shown or looked for. */
export async function loadEmojis(): Promise<EmojiItem[]> {
  // Even a module that is loaded answers only in a later task, and by then the next key may have come.
  if (emojis) return emojis
  const { gitHubEmojis } = await import('@tiptap/extension-emoji')
  return (emojis ??= gitHubEmojis.filter(({ name }) => !name.includes('regional')))
}

/** The emoji with this name or short code, once the list has loaded. */
export function findLoadedEmoji(name: string): EmojiItem | undefined {
  return emojis?.find((item) => item.name === name || item.shortcodes.includes(name))
}
