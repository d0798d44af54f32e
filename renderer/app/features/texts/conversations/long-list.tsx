import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { useLayoutEffect, useRef, useState, type ReactNode } from 'react'

export interface ListEntry {
  key: string
  content: ReactNode
}

const ESTIMATED_ENTRY_HEIGHT_PX = 49
const ENTRIES_BEYOND_VIEW = 5

/** A list in a scrolling box. Of thousands of entries it draws those in and near view. Another search begins at the top. */
export function LongList({ label, entries, search }: { label: string; entries: ListEntry[]; search: string }) {
  const box = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    box.current?.scrollTo({ top: 0 })
  }, [search])
  // The entry that the user works with stays wherever it moves: the keyboard's place and an open dialog would go with it.
  const [keyInUse, setKeyInUse] = useState<string>()
  const indexInUse = entries.findIndex(({ key }) => key === keyInUse)

  // oxlint-disable-next-line react/incompatible-library -- no compiler memoises this component
  const virtualizer = useVirtualizer({
    count: entries.length,
    getScrollElement: () => box.current,
    getItemKey: (index) => entries[index]!.key,
    estimateSize: () => ESTIMATED_ENTRY_HEIGHT_PX,
    overscan: ENTRIES_BEYOND_VIEW,
    rangeExtractor(range) {
      const nearView = defaultRangeExtractor(range)
      return indexInUse < 0 || nearView.includes(indexInUse) ? nearView : [...nearView, indexInUse].sort((one, other) => one - other)
    }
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
