import { useVirtualizer } from '@tanstack/react-virtual'
import { ArrowDown } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useFollowNewest, type TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'
import { IconButton } from '#packages/ui/index.ts'
import { timeMarkerIndexes } from './time-markers.ts'
import { TranscriptRow } from './transcript-row.tsx'
import { normalizeQuery } from './transcript-search.ts'

const ESTIMATED_ROW_HEIGHT_PX = 56
const ROWS_BEYOND_VIEW = 8
const END_PADDING_PX = 12

interface TranscriptColumnProps {
  entries: TranscriptDisplayEntry[]
  query: string
  readOnly: boolean
}

/** The scrolling lines. Only those in view are drawn, so that hours of talk cost as little as minutes. */
export function TranscriptColumn({ entries, query, readOnly }: TranscriptColumnProps) {
  const column = useRef<HTMLDivElement>(null)
  const [selectedKey, setSelectedKey] = useState<string | null>(null)
  const markers = useMemo(() => timeMarkerIndexes(entries), [entries])
  const isSearching = normalizeQuery(query) !== ''

  // Heights are remembered by position: a live line keeps its place when it comes back as a saved sentence.
  // oxlint-disable-next-line react/incompatible-library -- no compiler memoises this component
  const virtualizer = useVirtualizer({
    count: entries.length,
    getScrollElement: () => column.current,
    estimateSize: () => ESTIMATED_ROW_HEIGHT_PX,
    overscan: ROWS_BEYOND_VIEW,
    paddingEnd: END_PADDING_PX
  })
  const rows = virtualizer.getVirtualItems()
  const heightPx = virtualizer.getTotalSize()
  const { isAtBottom, onScroll, scrollToLatest } = useFollowNewest(column, { entries, heightPx, isPaused: isSearching })

  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={column}
        role="group"
        aria-label="Transcript"
        tabIndex={readOnly ? 0 : undefined}
        onScroll={onScroll}
        className="flex h-full flex-col overflow-y-scroll overscroll-contain pr-1.5 pl-4 [overflow-anchor:none]"
      >
        <div className="mt-auto shrink-0" style={{ paddingTop: rows[0]?.start, paddingBottom: heightPx - (rows.at(-1)?.end ?? 0) }}>
          {rows.map(({ index }) => {
            const entry = entries[index]!
            const rowKey = `${entry.source}-${entry.at}-${index}`
            return (
              <div key={index} ref={virtualizer.measureElement} data-index={index}>
                <TranscriptRow
                  entry={entry}
                  previous={entries[index - 1]}
                  hasTimeMarker={markers.has(index)}
                  query={query}
                  readOnly={readOnly}
                  isSelected={rowKey === selectedKey}
                  rowKey={rowKey}
                  onSelect={setSelectedKey}
                />
              </div>
            )
          })}
        </div>
      </div>
      {!isSearching && !isAtBottom && (
        <IconButton
          variant="secondary"
          size="md"
          icon={ArrowDown}
          aria-label="Scroll to latest"
          onClick={scrollToLatest}
          className="absolute bottom-2 left-1/2 size-7 -translate-x-1/2 rounded-full shadow-md"
        />
      )}
    </div>
  )
}
