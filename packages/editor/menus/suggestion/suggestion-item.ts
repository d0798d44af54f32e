import type { Editor, Range } from '@tiptap/core'
import type { ComponentType } from 'react'

/** An entry of a suggestion menu. */
export interface SuggestionItem<Context = unknown> {
  title: string
  /** Searched, like the keywords, and not shown. */
  subtext?: string
  keywords?: readonly string[]
  badge?: ComponentType<{ className?: string }>
  group?: string
  context?: Context
  /** Runs once the typed trigger and query are gone. */
  onSelect(selection: { editor: Editor; range: Range; context?: Context }): void
}

/** What a menu's list is drawn from. */
export interface SuggestionListProps<Context = unknown> {
  items: readonly SuggestionItem<Context>[]
  selectedIndex?: number
  onSelect: (item: SuggestionItem<Context>) => void
  query: string
}

/**
 * The place of the entry that was plainly asked for by its whole name, or -1.
 * A single letter or a number asks for none: ":D" is a face, ":10" a price.
 */
export function findNamedItem({ items, query }: { items: readonly SuggestionItem[]; query: string }): number {
  if (/^(.?|\d+)$/.test(query)) return -1
  const wanted = query.toLowerCase()
  return items.findIndex(({ title, keywords = [] }) => [title, ...keywords].some((name) => name.toLowerCase() === wanted))
}

/** The entries that hold the query: first a title that is the query, then titles that begin with it, then the rest in their order. */
export function rankSuggestionItems<Item extends SuggestionItem>(items: readonly Item[], query: string): readonly Item[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return items

  const rankOf = ({ title }: Item) => (title.toLowerCase() === wanted ? 0 : title.toLowerCase().startsWith(wanted) ? 1 : 2)
  return items
    .filter(({ title, subtext = '', keywords = [] }) => [title, subtext, ...keywords].some((text) => text.toLowerCase().includes(wanted)))
    .sort((one, other) => rankOf(one) - rankOf(other))
}
