/*
 * Connects the emoji search to the general suggestion menu. SuggestionMenu watches for the trigger
 * character and asks getEmojiSuggestionItems for matches, and the render function draws them as a
 * card. Choosing an entry hands the whole item back through onSelect, so what gets inserted is
 * decided by the search module and not here.
 */
import type { EmojiItem } from '@tiptap/extension-emoji'
import { useState } from 'react'
import { EMOJI_TRIGGER } from '../../actions/emoji-trigger.tsx'
import { ButtonGroup } from '../../ui/primitives/button.tsx'
import type { SuggestionListProps } from '../suggestion/suggestion-item.ts'
import { SuggestionCard, SuggestionEntry, type SuggestionEntryProps } from '../suggestion/suggestion-list.tsx'
import { SuggestionMenu, type SuggestionMenuProps } from '../suggestion/suggestion-menu.tsx'
import { getEmojiSuggestionItems } from './emoji-search.ts'

/** The menu of emoji that ":" opens. */
export function EmojiDropdownMenu(props: Omit<SuggestionMenuProps<EmojiItem>, 'children'>) {
  // The caller's props come last and can replace any of these settings.
  return (
    <SuggestionMenu
      char={EMOJI_TRIGGER}
      pluginKey="emojiDropdownMenu"
      decorationClass="editor-emoji-decoration"
      selector="editor-emoji-dropdown-menu"
      items={getEmojiSuggestionItems}
      {...props}
    >
      {(list) => <EmojiMenuList {...list} />}
    </SuggestionMenu>
  )
}

/**
 * Items without an emoji are skipped while drawing but still counted, so index keeps matching
 * selectedIndex. If item 0 has none, the first entry drawn is number 1.
 */
function EmojiMenuList({ items, selectedIndex, onSelect }: SuggestionListProps<EmojiItem>) {
  // This also covers an empty list, which would otherwise leave an empty card on the screen.
  if (!items.some(({ context }) => context)) return null

  return (
    <SuggestionCard className="editor-emoji-card">
      <ButtonGroup>
        {items.map(
          (item, index) =>
            item.context && (
              <EmojiMenuItem key={item.title} emoji={item.context} isSelected={index === selectedIndex} onSelect={() => onSelect(item)} />
            )
        )}
      </ButtonGroup>
    </SuggestionCard>
  )
}

/** The pictures come from the network, so the character stands in until its picture is there. */
function EmojiMenuItem({ emoji: { emoji, name, fallbackImage }, ...entry }: SuggestionEntryProps & { emoji: EmojiItem }) {
  // Set only by the load event, so an emoji whose picture is missing or fails to load keeps
  // showing its character.
  const [hasPicture, setHasPicture] = useState(false)
  return (
    <SuggestionEntry {...entry}>
      <span className="editor-button-emoji" data-has-picture={hasPicture}>
        {!hasPicture && emoji}
        {fallbackImage && <img src={fallbackImage} alt={name} loading="lazy" onLoad={() => setHasPicture(true)} />}
      </span>
      <span className="editor-button-text">:{name}:</span>
    </SuggestionEntry>
  )
}
