/*
 * Renders a search field with its results, while the caller keeps the text and does the searching:
 * typing goes out through onSearchChange and the matching items come back as props. A spinner
 * shows while loading, else the empty text or one row for each item. The only state held here is
 * which row is highlighted.
 */
import { useState, type ReactNode } from 'react'
import { Command, CommandInput, CommandItem, CommandList, Spinner } from '#packages/ui/index.ts'

interface SearchCommandProps<Item extends { id: string }> {
  search: string
  onSearchChange: (search: string) => void
  placeholder: string
  isLoading: boolean
  loadingLabel: string
  emptyText: string
  items: Item[]
  children: (item: Item) => ReactNode
  onSelect: (item: Item) => void
}

/** A search field over the records that the backend found. */
export function SearchCommand<Item extends { id: string }>({
  search,
  onSearchChange,
  placeholder,
  isLoading,
  loadingLabel,
  emptyText,
  items,
  children,
  onSelect
}: SearchCommandProps<Item>) {
  // May name a record that newer items no longer hold; the highlight then falls back to the first
  // item, or to '' without items.
  const [highlightedId, setHighlightedId] = useState('')
  // Enter takes the first record that was found, until the user goes to another.
  const { id: currentId = '' } = items.find(({ id }) => id === highlightedId) ?? items[0] ?? {}
  // Filtering by the list itself is off, since the items already are the answer to the search.
  return (
    <Command shouldFilter={false} value={currentId} onValueChange={setHighlightedId}>
      <CommandInput autoFocus value={search} onValueChange={onSearchChange} placeholder={placeholder} />
      <CommandList className="p-1">
        {isLoading ? (
          <div className="flex justify-center py-6">
            <Spinner aria-label={loadingLabel} />
          </div>
        ) : items.length === 0 ? (
          <p className="px-4 py-6 text-center text-small text-secondary">{emptyText}</p>
        ) : (
          items.map((item) => (
            <CommandItem key={item.id} value={item.id} onSelect={() => onSelect(item)}>
              {children(item)}
            </CommandItem>
          ))
        )}
      </CommandList>
    </Command>
  )
}
