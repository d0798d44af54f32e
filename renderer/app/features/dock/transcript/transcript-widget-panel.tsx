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
  const [query, setQuery] = useState('')
  return (
    <div className="flex h-full flex-col border-b border-light">
      <TranscriptToolbar entries={entries} query={query} onQueryChange={setQuery} onMinimize={onMinimize} focusSearchOnFindShortcut />
      {/* It comes by itself, and the lines below stay where they are. */}
      <div className="relative z-10">
        <div className="absolute inset-x-px bg-primary">{banner}</div>
      </div>
      <TranscriptList entries={entries} isLoading={isLoading} emptyLabel={emptyLabel} searchQuery={query} />
    </div>
  )
}
