/*
 * Turns what is typed after the trigger into suggestion items. The emoji list is loaded, filtered
 * and cut, and each match carries its emoji along with the command that inserts it.
 */
import type { Editor } from '@tiptap/core'
import type { EmojiItem } from '@tiptap/extension-emoji'
import { loadEmojis } from '../../canvas/nodes/emoji-list.ts'
import { schemaHasNode } from '../../document/editor-abilities.ts'
import type { SuggestionItem } from '../suggestion/suggestion-item.ts'

const MAX_EMOJI_SUGGESTIONS = 100

/**
 * A query found anywhere inside a name, short code or tag is enough. An empty one matches
 * everything.
 */
function emojiMatchesQuery(query: string, { name, shortcodes, tags }: EmojiItem): boolean {
  const wanted = query.trim().toLowerCase()
  return [name, ...shortcodes, ...tags].some((text) => text.toLowerCase().includes(wanted))
}

const compareEmojiByName = (one: EmojiItem, other: EmojiItem) => one.name.localeCompare(other.name)

/** The first hundred emoji that match, by name. */
export function filterEmojis({ query, emojis }: { query: string; emojis: readonly EmojiItem[] }): EmojiItem[] {
  // Filtering makes a new array, so the sort leaves the caller's list in its order.
  return emojis
    .filter((emoji) => emojiMatchesQuery(query, emoji))
    .slice(0, MAX_EMOJI_SUGGESTIONS)
    .sort(compareEmojiByName)
}

export async function getEmojiSuggestionItems({ query, editor }: { query: string; editor: Editor }): Promise<SuggestionItem<EmojiItem>[]> {
  // An editor whose schema has no emoji node gets no suggestions, and the list isn't loaded for
  // it.
  const emojis = schemaHasNode('emoji', editor) ? await loadEmojis() : []
  return filterEmojis({ query, emojis }).map((emoji) => ({
    title: emoji.name,
    keywords: emoji.shortcodes,
    context: emoji,
    onSelect: ({ editor }) => editor.chain().focus().setEmoji(emoji.name).run()
  }))
}
