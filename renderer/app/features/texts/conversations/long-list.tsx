/*
 * Draws a long list through a virtualizer: the inner list is as tall as all entries together, and
 * the few drawn ones are placed in it by their offset. Heights start as an estimate and are
 * corrected as entries are measured.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { useLayoutEffect, useRef, type ReactNode } from 'react'
import { useEntryInUse } from '../../../base/lists/use-entry-in-use.ts'

/**
 * The key has to be unique in the list and stay with its entry, as React, the measured heights and
 * the entry in use all go by it.
 */
export interface ListEntry {
  key: string
  content: ReactNode
}

const ESTIMATED_ENTRY_HEIGHT_PX = 49
const ENTRIES_BEYOND_VIEW = 5

/** A list in a scrolling box. Of thousands of entries it draws those in and near view. Another search begins at the top. */
export function LongList({ label, entries, search }: { label: string; entries: ListEntry[]; search: string }) {
  const box = useRef<HTMLDivElement>(null)
  // Runs before the browser paints, so new results aren't shown at the old scroll position first.
  useLayoutEffect(() => {
    box.current?.scrollTo({ top: 0 })
  }, [search])
  const { setKeyInUse, rangeExtractor } = useEntryInUse(entries.map(({ key }) => key))

  // oxlint-disable-next-line react/incompatible-library -- no compiler memoises this component
  const virtualizer = useVirtualizer({
    count: entries.length,
    getScrollElement: () => box.current,
    // By index, a measured height would pass to another entry when a search or a new page shifts
    // the list.
    getItemKey: (index) => entries[index]!.key,
    estimateSize: () => ESTIMATED_ENTRY_HEIGHT_PX,
    overscan: ENTRIES_BEYOND_VIEW,
    rangeExtractor
  })

  return (
    <div ref={box} tabIndex={0} className="max-h-80 overflow-y-auto rounded-control border">
      <ul aria-label={label} className="relative divide-y" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => {
          const { key, content } = entries[index]!
          return (
            <li
              key={key}
              ref={virtualizer.measureElement}
              data-index={index}
              aria-posinset={index + 1}
              aria-setsize={entries.length}
              className="absolute inset-x-0"
              style={{ top: start }}
              onFocus={() => setKeyInUse(key)}
            >
              {content}
            </li>
          )
        })}
      </ul>
    </div>
  )
}
