/*
 * Stacks the toolbar, an optional banner and the list, and holds the query that toolbar and list
 * share. The toolbar changes the query and the list reads it. Both get the full entries, so
 * copying doesn't depend on what the list shows.
 */
import { useState, type ReactNode } from 'react'
import type { TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'
import { TranscriptList } from './transcript-list.tsx'
import { TranscriptToolbar } from './transcript-toolbar.tsx'

interface TranscriptWidgetPanelProps {
  entries: TranscriptDisplayEntry[]
  isLoading: boolean
  emptyLabel: string
  onMinimize: () => void
  banner?: ReactNode
}

/** A transcript under its toolbar. */
export function TranscriptWidgetPanel({ entries, isLoading, emptyLabel, onMinimize, banner }: TranscriptWidgetPanelProps) {
  // Lives as long as the panel: unmounting it drops the search.
  const [query, setQuery] = useState('')
  return (
    <div className="flex h-full flex-col border-b border-light">
      <TranscriptToolbar entries={entries} query={query} onQueryChange={setQuery} onMinimize={onMinimize} focusSearchOnFindShortcut />
      {banner}
      <TranscriptList entries={entries} isLoading={isLoading} emptyLabel={emptyLabel} searchQuery={query} />
    </div>
  )
}
