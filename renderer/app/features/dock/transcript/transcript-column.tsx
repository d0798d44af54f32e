/*
 * Renders a virtualised list of transcript lines with keyboard movement, selection and a button
 * back to the newest line. The virtualizer measures the rows and says which to draw, and its total
 * height goes to useFollowNewest together with the entries. Markers, tab stop, data-index and
 * React keys are positions in the list passed in, which is already filtered. Selection goes by a
 * key built from the entry instead.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { ArrowDown } from 'lucide-react'
import { useMemo, useRef, useState, type KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { useFollowNewest, type TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'
import { IconButton } from '#packages/ui/index.ts'
import { useEntryInUse } from '../../../base/lists/use-entry-in-use.ts'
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
  const places = useMemo(() => entries.map((_, index) => String(index)), [entries])
  const { keyInUse, setKeyInUse, rangeExtractor } = useEntryInUse(places)

  // Heights are remembered by position: a live line keeps its place when it comes back as a saved sentence.
  // oxlint-disable-next-line react/incompatible-library -- no compiler memoises this component
  const virtualizer = useVirtualizer({
    count: entries.length,
    getScrollElement: () => column.current,
    estimateSize: () => ESTIMATED_ROW_HEIGHT_PX,
    overscan: ROWS_BEYOND_VIEW,
    paddingEnd: END_PADDING_PX,
    rangeExtractor
  })
  const rows = virtualizer.getVirtualItems()
  // Tab stops once in the whole transcript, and the arrow keys lead on from there.
  const placeInUse = places.indexOf(keyInUse ?? '')
  // Without a usable line in use, Tab lands on the last one in view. If there are 200 lines and 40
  // to 52 show, that is 52; while the virtualizer has no range yet, it is 199.
  const tabStop = placeInUse >= 0 ? placeInUse : (virtualizer.range?.endIndex ?? entries.length - 1)
  const heightPx = virtualizer.getTotalSize()
  const { isAtBottom, onScroll, scrollToLatest } = useFollowNewest(column, { entries, heightPx, isPaused: isSearching })

  function moveOn(event: KeyboardEvent<HTMLElement>): void {
    // At the edges the lookup finds no entry: ArrowUp from 0 asks for -1, and the key is left to
    // the browser, as it is for a read-only transcript.
    const next = { ArrowUp: tabStop - 1, ArrowDown: tabStop + 1, Home: 0, End: entries.length - 1 }[event.key]
    if (readOnly || next === undefined || !entries[next]) return
    event.preventDefault()
    // It may be far out of view, and is drawn now.
    flushSync(() => setKeyInUse(places[next]))
    // Must come after the synchronous render, or the row may not exist yet. The first button in a
    // row is its bubble, ahead of the copy button.
    column.current!.querySelector<HTMLElement>(`[data-index="${next}"] button`)?.focus()
  }

  // Read-only bubbles are disabled buttons, so the column itself takes the focus there and can be
  // scrolled by keys.
  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={column}
        role="group"
        aria-label="Transcript"
        tabIndex={readOnly ? 0 : undefined}
        onScroll={onScroll}
        onKeyDown={moveOn}
        className="flex h-full flex-col overflow-y-scroll overscroll-contain pr-1.5 pl-4 [overflow-anchor:none]"
      >
        <div className="mt-auto shrink-0" style={{ paddingTop: rows[0]?.start, paddingBottom: heightPx - (rows.at(-1)?.end ?? 0) }}>
          {rows.map(({ index, start }, place) => {
            // Rows stand in normal flow, so a margin bridges the lines left out between two of
            // them: after a row ending at 560, one starting at 1120 gets 560. The first row gets
            // 0, as its offset is the wrapper's top padding.
            const entry = entries[index]!
            // Source and time are part of the key, so a selection does not pass to a line of
            // another time that takes the same position after a search.
            const rowKey = `${entry.source}-${entry.at}-${index}`
            return (
              <div
                key={index}
                ref={virtualizer.measureElement}
                data-index={index}
                onFocus={() => setKeyInUse(places[index])}
                style={{ marginTop: start - (rows[place - 1]?.end ?? start) }}
              >
                <TranscriptRow
                  entry={entry}
                  previous={entries[index - 1]}
                  hasTimeMarker={markers.has(index)}
                  query={query}
                  readOnly={readOnly}
                  isTabStop={index === tabStop}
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
