import { useVirtualizer } from '@tanstack/react-virtual'
import dayjs from 'dayjs'
import { Suspense, useLayoutEffect, useRef, useState, type ReactNode, type RefObject } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { useEntryInUse } from '../../../base/lists/use-entry-in-use.ts'
import type { MeetingDay } from '../../meeting-records/group-meetings-by-date.ts'
import { useFreshPages, type MeetingPageQuery } from '../../meeting-records/use-infinite-meetings.ts'
import { PastRowGroup } from './past-row.tsx'

const HEADING_HEIGHT_PX = 20
const ROW_HEIGHT_PX = 52
const GAP_PX = 16
/** About a window's height, so that quick scrolling shows no holes. */
const DAYS_BEYOND_VIEW = 10

interface PastDaysProps {
  days: MeetingDay[]
  pagesOf(meetings: MeetingEntry[]): MeetingPageQuery[]
  children(meeting: MeetingEntry): ReactNode
}

/** Meetings under their days. Of a whole year it draws the days in and near view. */
export function PastDays({ days, pagesOf, children: drawRow }: PastDaysProps) {
  const list = useRef<HTMLDivElement>(null)
  const distanceFromTop = useDistanceFromTop(list)
  const { setKeyInUse, rangeExtractor } = useEntryInUse(days.map(([day]) => day))

  // oxlint-disable-next-line react/incompatible-library -- no compiler memoises this component
  const virtualizer = useVirtualizer({
    count: days.length,
    getScrollElement: () => scrollerOf(list),
    getItemKey: (index) => days[index]![0],
    // Exact, so that the list is found where it was left.
    estimateSize: (index) => HEADING_HEIGHT_PX + ROW_HEIGHT_PX * days[index]![1].length,
    gap: GAP_PX,
    overscan: DAYS_BEYOND_VIEW,
    scrollMargin: distanceFromTop,
    rangeExtractor
  })
  const drawn = virtualizer.getVirtualItems()
  useFreshPages(pagesOf(drawn.flatMap(({ index }) => days[index]![1])))

  return (
    <div ref={list} className="relative" style={{ height: virtualizer.getTotalSize() }}>
      {drawn.map(({ key, index, start }) => {
        const [day, meetings] = days[index]!
        return (
          <div
            key={key}
            ref={virtualizer.measureElement}
            data-index={index}
            className="absolute inset-x-0"
            style={{ top: start - distanceFromTop }}
            onFocus={() => setKeyInUse(day)}
          >
            <PastRowGroup heading={formatDateHeader(day)}>
              <Suspense>{meetings.map(drawRow)}</Suspense>
            </PastRowGroup>
          </div>
        )
      })}
    </div>
  )
}

/** How far below the top of the scrolling page the list begins. What stands above it comes and goes. */
function useDistanceFromTop(list: RefObject<HTMLElement | null>): number {
  const [distance, setDistance] = useState(0)
  useLayoutEffect(() => {
    const scroller = scrollerOf(list)
    if (!scroller) return
    const topOf = (element: HTMLElement) => element.getBoundingClientRect().top
    const measure = () => setDistance(Math.round(topOf(list.current!) - topOf(scroller) + scroller.scrollTop))
    measure()
    const watcher = new ResizeObserver(measure)
    watcher.observe(scroller.firstElementChild!)
    return () => watcher.disconnect()
  }, [list])
  return distance
}

function scrollerOf(list: RefObject<HTMLElement | null>): HTMLElement | null {
  return list.current?.closest('.overflow-y-auto') ?? null
}

function formatDateHeader(dayText: string): string {
  const [day, now] = [dayjs(dayText), dayjs()]
  if (day.isSame(now, 'day')) return translate('desktop:home.today', 'Today')
  if (day.isSame(now.subtract(1, 'day'), 'day')) return translate('desktop:home.yesterday', 'Yesterday')
  return day.format(day.isSame(now, 'year') ? 'ddd, MMM D' : 'MMM D, YYYY')
}
