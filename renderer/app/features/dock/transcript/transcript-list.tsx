/*
 * Filters the entries by the search and chooses one of four views. The order of the checks carries
 * the meaning: matching lines win, then a search without hits, and isLoading counts only where
 * there are no entries at all, so lines already there stay visible while more load.
 */
import { LoaderCircle, SearchX } from 'lucide-react'
import { useMemo } from 'react'
import type { TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'
import { TranscriptColumn } from './transcript-column.tsx'
import { filterTranscriptEntries } from './transcript-search.ts'

const NOTICE = 'flex min-h-0 flex-1 flex-col items-center justify-center gap-1 px-4 text-center text-sm text-secondary'

interface TranscriptListProps {
  entries: TranscriptDisplayEntry[]
  isLoading?: boolean
  emptyLabel?: string
  searchQuery?: string
  /** Lines can't be selected or copied one by one. */
  readOnly?: boolean
}

/** The lines of a transcript that match the search, or why there are none. It fills the rest of a column. */
export function TranscriptList({
  entries,
  isLoading = false,
  emptyLabel = 'No transcript yet',
  searchQuery = '',
  readOnly = false
}: TranscriptListProps) {
  // Memoised so that the array keeps its identity between renders, on which the column's markers
  // and places depend.
  const matching = useMemo(() => filterTranscriptEntries(entries, searchQuery), [entries, searchQuery])
  if (matching.length > 0) return <TranscriptColumn entries={matching} query={searchQuery} readOnly={readOnly} />
  // Entries without a match mean that the search removed them.
  if (entries.length > 0) {
    return (
      <div className={NOTICE}>
        <SearchX aria-hidden className="mb-1 size-5" />
        <p className="font-medium text-primary">No matching transcript lines</p>
        <p className="text-x-small">Try a different word or phrase.</p>
      </div>
    )
  }
  if (!isLoading) return <p className={NOTICE}>{emptyLabel}</p>
  return (
    <div role="status" aria-label="Loading transcript" className={NOTICE}>
      <LoaderCircle aria-hidden className="mb-1 size-4 animate-spin" />
      Loading transcript…
    </div>
  )
}
