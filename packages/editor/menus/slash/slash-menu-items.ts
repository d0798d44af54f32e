import type { Editor } from '@tiptap/core'
import type { SuggestionItem } from '../suggestion/suggestion-item.ts'
import { slashMenuItemDefinitions, type SlashMenuItemKey } from './slash-menu-item-definitions.ts'

export interface SlashDropdownMenuConfig {
  /** Which entries there are, in this order. */
  enabledItems?: readonly SlashMenuItemKey[]
  showGroups?: boolean
  /** Puts entries into other groups than their own. */
  itemGroups?: Partial<Record<SlashMenuItemKey, string>>
  customItems?: readonly SuggestionItem[]
}

/** The entries of each group, the groups in the order in which they first occur. */
export function groupSlashMenuItems(items: readonly SuggestionItem[]): [group: string, items: SuggestionItem[]][] {
  const groups = new Set(items.map(({ group = '' }) => group))
  return [...groups].map((name) => [name, items.filter(({ group = '' }) => group === name)])
}

/** The entries of the "/" menu that this editor can run. */
export function getSlashMenuItems(editor: Editor, config: SlashDropdownMenuConfig = {}): SuggestionItem[] {
  const {
    enabledItems = Object.keys(slashMenuItemDefinitions) as SlashMenuItemKey[],
    showGroups = true,
    itemGroups,
    customItems = []
  } = config

  const ownItems = enabledItems.flatMap((key): SuggestionItem[] => {
    const { check, action, group, ...entry } = slashMenuItemDefinitions[key]
    return check(editor) ? [{ ...entry, group: itemGroups?.[key] ?? group, onSelect: ({ editor }) => action(editor) }] : []
  })

  const items = [...ownItems, ...customItems]
  return showGroups ? groupSlashMenuItems(items).flatMap(([, members]) => members) : items.map((item) => ({ ...item, group: '' }))
}
